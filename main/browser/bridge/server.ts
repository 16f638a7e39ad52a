/*
 * Answers HTTP requests on a loopback port that the system picks, and hands those it accepts to
 * the routes. The socket listens first and the services come later through serve; until then a
 * connection is dropped without an answer. A request passes the checks on its caller before its
 * body is read. The route's answer is then written as JSON or as a JPEG, and a failure is turned
 * into a BridgeError and written the same way, unless the headers are already out.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { BRIDGE_TOKEN_PATTERN, BridgeError, bridgeUrl } from '../../../shared/browser/contract'
import { isSameSecret } from '../../../node/same-secret'
import { diagnostic } from '../../../shared/diagnostics'
import { readBody } from './body'
import { route, type Answer, type BridgeServices } from './routes'

/**
 * Both limits are in milliseconds and concern what the caller sends: its headers, then the whole
 * request. The time a route takes to answer doesn't count.
 */
const HEADERS_MS = 10_000
const REQUEST_MS = 120_000

export interface BridgeDependencies extends BridgeServices {
  /** The key that holds now. */
  readonly token: () => string
}
export interface Bridge {
  readonly port: number
  readonly url: string
  /** Begins to answer. */
  serve(services: BridgeDependencies): void
  close(): Promise<void>
}

/**
 * Lets the agent's program on this machine use the browser, and nobody else: no page of a browser least. It
 * listens before there is anything to serve, since the browser is started with its port closed to pages.
 */
export async function startBridge(): Promise<Bridge> {
  let services: BridgeDependencies | null = null
  const limits = { headersTimeout: HEADERS_MS, requestTimeout: REQUEST_MS }
  const server = createServer(limits, (request, response) => {
    const { localPort: port = 0 } = request.socket
    if (!services) return void response.destroy()
    // handle answers a route's failure itself. What still rejects, such as a throw from token(),
    // ends here instead of as an unhandled rejection.
    handle(services, port, request, response).catch((error: unknown) => {
      diagnostic('main.browser-bridge', 'ERROR', 'browser_bridge_route_failed', error)
      response.destroy()
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    // Port 0 asks for any free port, which address() tells below. The loopback address keeps other
    // machines from connecting.
    server.listen(0, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo
  return {
    port,
    url: bridgeUrl(port),
    serve: (given) => void (services = given),
    close: () =>
      new Promise((resolve) => {
        // close takes no new connections but waits for the open ones, so those are cut right
        // after; otherwise one kept alive could hold up the promise.
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

async function handle(
  services: BridgeDependencies,
  port: number,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  // The key is asked for anew with each request, so a changed one holds from the next request on.
  const refusal = refuseCaller(request, port, services.token())
  if (refusal) {
    const event = `browser_bridge_refused_${refusal.code}`
    diagnostic('main.browser-bridge', 'WARNING', event, { status: refusal.status })
    // The unread body is let run off, so that the connection is free for another request.
    request.resume()
    return writeError(response, refusal)
  }
  try {
    const target = request.url ?? '/'
    const answer = await route(services, request.method ?? 'GET', target, () => readBody(request))
    write(response, answer)
  } catch (error) {
    // A status that has been sent can't be changed, so a late failure cuts the connection instead.
    if (response.headersSent) response.destroy()
    else writeError(response, asBridgeError(error))
  }
}

/** Why somebody may not call, or null. Browsers say in each request that they are one. */
function refuseCaller(
  { headers }: IncomingMessage,
  port: number,
  token: string,
): BridgeError | null {
  if (headers.host !== `127.0.0.1:${port}`) return new BridgeError('forbidden', 'wrong host')
  if (Object.keys(headers).some((name) => name === 'origin' || name.startsWith('sec-fetch-')))
    return new BridgeError('forbidden', 'requests from a web page are refused')
  const [, given] = /^Bearer (.*)$/.exec(headers.authorization ?? '') ?? []
  return given !== undefined && isKey(given, token)
    ? null
    : new BridgeError('unauthorized', 'missing or invalid credential')
}

/**
 * The pattern tests our own key, not the given one: a key without the expected form admits nobody,
 * not even a caller who sends the same text.
 */
const isKey = (given: string, token: string): boolean =>
  BRIDGE_TOKEN_PATTERN.test(token) && isSameSecret(given, token)

function asBridgeError(error: unknown): BridgeError {
  if (error instanceof BridgeError) return error
  diagnostic('main.browser-bridge', 'ERROR', 'browser_bridge_route_failed', error)
  return new BridgeError('internal', 'the browser failed to answer')
}

function writeError(response: ServerResponse, error: BridgeError): void {
  // What is left of a body that nobody reads would be taken for the next request.
  if (error.code === 'too_large') response.setHeader('connection', 'close')
  write(response, { status: error.status, json: error.body() })
}

function write(response: ServerResponse, answer: Answer): void {
  const [type, body] =
    'jpeg' in answer
      ? (['image/jpeg', answer.jpeg] as const)
      : (['application/json; charset=utf-8', Buffer.from(JSON.stringify(answer.json))] as const)
  if ('jpeg' in answer) {
    response.setHeader('x-image-width', answer.width)
    response.setHeader('x-image-height', answer.height)
  }
  // The length is counted in bytes of the Buffer, not in characters: an "ö" counts as two.
  response.writeHead('jpeg' in answer ? 200 : answer.status, {
    'content-type': type,
    'content-length': body.length,
    'cache-control': 'no-store',
  })
  response.end(body)
}
