import { lookup } from 'node:dns/promises'
import type { ClientRequest, IncomingMessage } from 'node:http'
import { Agent, request as httpsRequest, type RequestOptions } from 'node:https'
import type { LookupFunction } from 'node:net'
import { USER_AGENT } from '../../../shared/product-name'
import { isIpLiteralHost, isPublicAddress, withoutBrackets } from './public-address'

/**
 * Fetches from servers that a person typed, or that such a server named: over HTTPS, on the public
 * internet, and nowhere else. It connects to the very addresses that it checked, so a name that
 * changes its mind between the check and the connection gains nothing.
 */
const MESSAGES = {
  not_https: 'the address must use https',
  unresolved: 'that host name does not resolve',
  network: 'the connection failed',
  proxy_network: 'this network only allows connections through a proxy',
  timeout: 'the server did not answer in time',
  too_large: 'the server sent more than the allowed size',
  bad_response: 'the server sent a response that is not valid HTTP',
} as const

export type GuardedFetchCode = keyof typeof MESSAGES | 'invalid_url' | 'not_public'

/** Names no address, so it may be logged and shown. */
export class GuardedFetchError extends Error {
  override readonly name = 'GuardedFetchError'
  constructor(
    readonly code: GuardedFetchCode,
    message: string,
  ) {
    super(message)
  }
}

const fault = (code: keyof typeof MESSAGES) => new GuardedFetchError(code, MESSAGES[code])

export interface Address {
  readonly address: string
  readonly family: number
}

export interface GuardedFetchOptions {
  /** Every address of a name, of both families. */
  readonly lookupAll?: (host: string) => Promise<readonly Address[]>
  readonly isAllowedAddress?: (address: string) => boolean
  readonly request?: (options: RequestOptions) => ClientRequest
  readonly maxBytes?: number
  readonly timeoutMs?: number
  /** Whether the system would reach the address through a proxy: only for telling why it failed. */
  readonly proxyConfigured?: (url: URL) => Promise<boolean>
}

export interface GuardedRequest {
  readonly method?: string
  readonly headers?: Readonly<Record<string, string>> | Headers
  readonly body?: string
}

export type GuardedFetch = (url: string | URL, request?: GuardedRequest) => Promise<Response>

const DEFAULT_MAX_BYTES = 1024 * 1024
const DEFAULT_TIMEOUT_MS = 15_000

export function createGuardedFetch(options: GuardedFetchOptions = {}): GuardedFetch {
  return async (input, request = {}) => {
    const url = parseUrl(input)
    const addresses = await checkedAddresses(url, options)
    try {
      return await send(url, addresses, request, options)
    } catch (error) {
      const isBlocked = error instanceof GuardedFetchError && error.code === 'network'
      const needsProxy =
        isBlocked && ((await options.proxyConfigured?.(url).catch(() => false)) ?? false)
      throw needsProxy ? fault('proxy_network') : error
    }
  }
}

/** The same checks for an address that the browser opens. Sends nothing. */
export async function checkPublicHttpsUrl(
  input: string | URL,
  options: Pick<GuardedFetchOptions, 'lookupAll' | 'isAllowedAddress'> = {},
): Promise<URL> {
  const url = parseUrl(input)
  await checkedAddresses(url, options)
  return url
}

function parseUrl(input: string | URL): URL {
  const invalid = (message: string) => new GuardedFetchError('invalid_url', message)
  if (!URL.canParse(String(input))) throw invalid('that is not a valid address')
  const url = new URL(input)
  if (url.protocol !== 'https:') throw fault('not_https')
  if (url.username !== '' || url.password !== '') {
    throw invalid('the address must not carry a user or password')
  }
  if (url.hostname === '') throw invalid('the address has no host')
  return url
}

/** Where the host may be reached. One address that is not allowed refuses them all. */
async function checkedAddresses(
  { hostname }: URL,
  { lookupAll = systemLookup, isAllowedAddress = isPublicAddress }: GuardedFetchOptions,
): Promise<readonly Address[]> {
  const refusal = (what: string) =>
    new GuardedFetchError('not_public', `that ${what} is not on the public internet`)
  if (isIpLiteralHost(hostname)) {
    const address = withoutBrackets(hostname)
    if (!isAllowedAddress(address)) throw refusal('address')
    return [{ address, family: address.includes(':') ? 6 : 4 }]
  }
  const found = await lookupAll(hostname).catch(() => [])
  if (found.length === 0) throw fault('unresolved')
  if (!found.every(({ address }) => isAllowedAddress(address))) throw refusal('host')
  return found
}

const systemLookup = (host: string): Promise<readonly Address[]> =>
  lookup(host, { all: true, verbatim: true })

/** Stands in for the name look-up of the connection itself. */
const answering =
  (addresses: readonly Address[]): LookupFunction =>
  (_host, { all }, callback) => {
    const [first] = addresses
    if (all) callback(null, [...addresses])
    else callback(null, first?.address ?? '', first?.family)
  }

function send(
  url: URL,
  addresses: readonly Address[],
  request: GuardedRequest,
  { request: ask = httpsRequest, maxBytes = DEFAULT_MAX_BYTES, ...options }: GuardedFetchOptions,
): Promise<Response> {
  return new Promise((resolve, reject) => {
    const asked = ask(connectionTo(url, addresses, request))
    const fail = (error: unknown) => {
      clearTimeout(timer)
      reject(error)
      asked.destroy()
    }
    const timer = setTimeout(() => fail(fault('timeout')), options.timeoutMs ?? DEFAULT_TIMEOUT_MS)
    // Stays, so that what a torn connection still says is heard by somebody.
    asked.on('error', () => fail(fault('network')))
    asked.on('response', (response) => {
      readBody(response, maxBytes)
        .then((body) => responseOf(response, body))
        .then((answer) => {
          clearTimeout(timer)
          resolve(answer)
        }, fail)
    })
    asked.end(request.body)
  })
}

function connectionTo(
  url: URL,
  addresses: readonly Address[],
  { method = 'GET', headers: given, body }: GuardedRequest,
): RequestOptions {
  const headers = new Headers(given)
  headers.set('host', url.host)
  if (!headers.has('user-agent')) headers.set('user-agent', USER_AGENT)
  if (body !== undefined && !headers.has('content-length')) {
    headers.set('content-length', String(Buffer.byteLength(body)))
  }
  return {
    method,
    headers: Object.fromEntries(headers),
    hostname: withoutBrackets(url.hostname),
    port: url.port || 443,
    path: url.pathname + url.search,
    // One connection for one request: nothing is shared with another host, and no proxy comes between.
    agent: new Agent({ keepAlive: false, maxCachedSessions: 0 }),
    lookup: answering(addresses),
    servername: isIpLiteralHost(url.hostname) ? '' : url.hostname,
  }
}

async function readBody(response: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  try {
    for await (const chunk of response as AsyncIterable<Buffer>) {
      size += chunk.length
      if (size > maxBytes) throw fault('too_large')
      chunks.push(chunk)
    }
  } catch (error) {
    throw error instanceof GuardedFetchError ? error : fault('network')
  }
  return Buffer.concat(chunks)
}

const NO_BODY_STATUSES = [204, 205, 304]

function responseOf(response: IncomingMessage, body: Buffer): Response {
  const { statusCode: status = 0, statusMessage: statusText, rawHeaders } = response
  try {
    const headers = new Headers()
    for (let at = 0; at + 1 < rawHeaders.length; at += 2) {
      headers.append(rawHeaders[at] ?? '', rawHeaders[at + 1] ?? '')
    }
    return new Response(NO_BODY_STATUSES.includes(status) ? null : new Uint8Array(body), {
      status,
      statusText,
      headers,
    })
  } catch {
    throw fault('bad_response')
  }
}
