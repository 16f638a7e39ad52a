import { isHostedName } from './hosted-services'

/** People type addresses without a scheme; only host and port are read, so any will do. */
function parseEndpoint(address: string): URL | null {
  const text = address.trim()
  const url = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `http://${text}`
  return URL.canParse(url) && new URL(url).hostname !== '' ? new URL(url) : null
}

/**
 * Whether a model endpoint is the hosted service. Its own deployments are known by the stored address;
 * host and port must agree, since a local model server often shares the machine.
 */
export function isQuorlBaseUrl(baseUrl: string, quorlUrl = ''): boolean {
  const base = parseEndpoint(baseUrl)
  if (!base) return false
  const hosted = parseEndpoint(quorlUrl)
  if (hosted && hosted.hostname === base.hostname && hosted.port === base.port) return true
  return isHostedName(base.hostname)
}

/** Without an address of its own, that kind of provider is the hosted one, unless a key says other. */
export const quorlServesOpenAiCompatible = ({
  baseUrl = '',
  quorlUrl = '',
  openAiApiKey = '',
}: {
  readonly baseUrl?: string
  readonly quorlUrl?: string
  readonly openAiApiKey?: string
}): boolean => (baseUrl.trim() === '' ? openAiApiKey === '' : isQuorlBaseUrl(baseUrl, quorlUrl))

/** Names an endpoint by its host, and its port where it has one. */
export const endpointHost = (baseUrl: string): string => parseEndpoint(baseUrl)?.host ?? ''

/** Stored addresses may name the version; callers add it themselves. */
export const quorlApiRoot = (stored: string): string =>
  stored.trim().replace(/\/+$/, '').replace(/\/v1$/, '')
