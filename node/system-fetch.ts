import type { RequestInit as ProxiedRequest } from 'undici'
import { isLoopbackUrl, proxyFor } from './proxy'

/** Asks as the person's browser does: by way of their proxy, where they have one. */
export async function systemFetch(
  url: string,
  request: RequestInit = {},
  findProxy: (url: string) => Promise<string | null> = proxyFor,
): Promise<Response> {
  const proxy = await findProxy(url)
  if (proxy === null) return fetch(url, request)
  // Only its own client can use this agent; the runtime's has none.
  const { fetch: fetchBy, ProxyAgent } = await import('undici')
  const dispatcher = new ProxyAgent(proxy)
  const answer = fetchBy(url, { ...(request as ProxiedRequest), dispatcher })
  // Ends its connections once the answer was read.
  answer.finally(() => dispatcher.close()).catch(() => {})
  return (await answer) as unknown as Response
}

/** Whether a secret may go there. */
export const isSafeForSecrets = (url: string): boolean =>
  URL.canParse(url) && (new URL(url).protocol === 'https:' || isLoopbackUrl(url))

/**
 * For requests that carry a secret. An answer that points elsewhere is handed on as it is: the
 * secret stays where it was meant to go.
 */
export async function fetchWithSecret(url: string, request: RequestInit): Promise<Response> {
  if (!isSafeForSecrets(url)) throw new Error('A secret is only sent over https.')
  return systemFetch(url, { ...request, redirect: 'manual' })
}
