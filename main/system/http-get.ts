import { get as plainGet, type IncomingHttpHeaders, type IncomingMessage } from 'node:http'
import { get as secureGet } from 'node:https'
import { isLoopbackUrl, proxyAgentFor } from '../../node/proxy'

export interface HttpAnswer {
  readonly statusCode: number
  readonly headers: IncomingHttpHeaders
  readonly body: Buffer
}

const MAX_REDIRECTS = 5

/**
 * Fetches what the updaters need: over HTTPS, or from this machine. `timeoutMs` bounds silence,
 * `absoluteTimeoutMs` the whole, so that an answer which trickles in ends as well.
 */
export async function httpsGet(
  url: string,
  timeoutMs = 10_000,
  absoluteTimeoutMs = timeoutMs,
): Promise<HttpAnswer> {
  const stop = new AbortController()
  const late = new Error('Request exceeded absolute deadline')
  const deadline = setTimeout(() => stop.abort(late), absoluteTimeoutMs).unref()
  try {
    const response = await httpsOpen(url, timeoutMs, stop)
    const chunks: Buffer[] = []
    for await (const chunk of response) chunks.push(chunk)
    const { statusCode = 0, headers } = response
    return { statusCode, headers, body: Buffer.concat(chunks) }
  } catch (error) {
    throw stop.signal.aborted ? stop.signal.reason : error
  } finally {
    clearTimeout(deadline)
  }
}

/** For what is too large to hold. `stop` ends it at any time, and says why after a silence of `timeoutMs`. */
export async function httpsOpen(
  url: string,
  timeoutMs: number,
  stop: AbortController,
): Promise<IncomingMessage> {
  const send = (target: string) =>
    openResponse(target, timeoutMs, stop.signal, () => stop.abort(new Error('Request timed out')))
  let response = await send(url)
  for (let redirects = 1; redirectOf(response) !== null; redirects += 1) {
    const target = redirectOf(response) ?? ''
    response.destroy()
    if (redirects > MAX_REDIRECTS) throw new Error('Too many redirects')
    response = await send(target)
  }
  return response
}

function redirectOf({ statusCode, headers }: IncomingMessage): string | null {
  return statusCode === 301 || statusCode === 302 ? (headers.location ?? null) : null
}

async function openResponse(
  url: string,
  timeout: number,
  signal: AbortSignal,
  onSilence: () => void,
): Promise<IncomingMessage> {
  const isPlain = /^http:/i.test(url)
  if (isPlain && !isLoopbackUrl(url)) {
    throw new Error(`refusing plaintext http fetch from a non-loopback host: ${url}`)
  }
  const agent = await proxyAgentFor(url)
  const headers = { 'User-Agent': 'vekkotron-updater' }
  return new Promise((resolve, reject) => {
    ;(isPlain ? plainGet : secureGet)(url, { agent, headers, timeout, signal }, resolve)
      .on('timeout', onSilence)
      .on('error', reject)
  })
}
