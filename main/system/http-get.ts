import { get as plainGet, type IncomingHttpHeaders, type IncomingMessage } from 'node:http'
import { get as secureGet } from 'node:https'
import { isLoopbackUrl, proxyAgentFor } from './proxy'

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
  const fail = (message: string) => stop.abort(new Error(message))
  const deadline = setTimeout(fail, absoluteTimeoutMs, 'Request exceeded absolute deadline').unref()
  const send = (target: string) =>
    openResponse(target, timeoutMs, stop.signal, () => fail('Request timed out'))
  try {
    let response = await send(url)
    for (let redirects = 1; redirectOf(response) !== null; redirects += 1) {
      const target = redirectOf(response) ?? ''
      response.destroy()
      if (redirects > MAX_REDIRECTS) throw new Error('Too many redirects')
      response = await send(target)
    }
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
