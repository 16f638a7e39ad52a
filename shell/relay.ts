import { Agent, createServer, request as sendRequest } from 'node:http'
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { listenOnLoopback } from './loopback'
import type { RequestHook, View } from './types'

/**
 * Names the view and frame that a request comes from. The host page sets it on each request of its
 * views with a secret that only it and this process know; it never travels on to the server. A header
 * of our own would make the browser ask first, at each address, whether it may be sent.
 */
export const TAG_HEADER = 'content-language'

/**
 * Tells the same of the app's own page, when it asks at its own name for the server. To mark a request
 * takes the browser longer than all the rest of its way.
 */
export const TAG_COOKIE = 'app-page'

/** How the host page numbers the frame that fills a view. */
export const MAIN_FRAME = '0'

export interface Asker {
  readonly view: View
  readonly isMainFrame: boolean
  /** Whether the view shows the app's own page. Every other view is a stranger to the server. */
  readonly isAppPage: boolean
}

export interface RelayOptions {
  /** The port on which the local server listens now. */
  readonly target: () => number
  /** The server's own name for the one under which it was asked. */
  readonly hostFor: (asked: string) => string
  /** The origin of the app's own page: the only one that may read answers across origins. */
  readonly appOrigin: string
  readonly whoAsked: (tag: string) => Asker | null
  /** Gives the app's page its cookie again. */
  readonly identifyPage: () => Promise<void>
  readonly hook: RequestHook
}

export interface Relay {
  readonly port: number
  close(): Promise<void>
}

interface Admitted {
  readonly asker: Asker | null
  readonly headers: Headers
}

/** Headers that speak of one connection, not of the message, so each side has its own. */
const connectionHeaders = ['connection', 'keep-alive', 'proxy-connection', 'te', 'expect']

/** Idle connections are dropped before a usual server would drop them under a request. */
const idleMs = 2_000
const bufferBytes = 1024 * 1024

/**
 * Stands between the browser and the local server: the browser is told to connect here whenever a
 * page addresses the server. It sees each request first, may hold or cancel it, and streams the rest.
 */
export async function startRelay(options: RelayOptions): Promise<Relay> {
  const agent = new Agent({ keepAlive: true, timeout: idleMs, noDelay: true })
  const upgraded = new Set<Duplex>()

  const server = createServer(
    { highWaterMark: bufferBytes, noDelay: true },
    (request, response) => {
      void relayRequest(options, agent, request, response)
    },
  )
  // An upload or a held request may take as long as it likes.
  server.requestTimeout = 0
  server.keepAliveTimeout = 120_000
  server.on('upgrade', (request, socket, head) => {
    upgraded.add(socket)
    socket.on('close', () => upgraded.delete(socket))
    socket.on('error', () => socket.destroy())
    void relayUpgrade(options, request, socket, head)
  })
  return {
    port: await listenOnLoopback(server),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
        for (const socket of upgraded) socket.destroy()
        agent.destroy()
      }),
  }
}

async function relayRequest(
  options: RelayOptions,
  agent: Agent,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (isPreflight(request) && request.headers.origin === options.appOrigin) {
    response.writeHead(204, preflightAnswer(request.headers, options.appOrigin)).end()
    return
  }
  const admitted = await admit(options, request)
  if (response.destroyed) return
  if (admitted === 'unreadable') {
    response.writeHead(400).end()
    return
  }
  if (admitted === 'cancel') {
    dropForGood(request.socket)
    return
  }
  const readable = mayRead(admitted.asker, request.headers.origin, options.appOrigin)
  const forward = (isRetry: boolean) => {
    const onward = sendRequest({
      host: '127.0.0.1',
      port: options.target(),
      method: request.method,
      path: request.url,
      headers: Object.fromEntries(admitted.headers),
      agent,
    })
    onward.on('response', (answer) => {
      const answered = redirectedTo(request.headers.host ?? '', options.hostFor, answer.headers)
      const headers = answerHeaders(answered, readable ? options.appOrigin : null)
      response.writeHead(answer.statusCode ?? 502, answer.statusMessage, headers)
      // What has come with the headers leaves with them. The first event of a stream may be far away,
      // though, and the page must know at once that it is open.
      setImmediate(() => response.flushHeaders())
      answer.on('error', () => response.destroy())
      answer.pipe(response)
    })
    onward.on('error', () => {
      // A server may answer and hang up before it has read a whole upload: the answer still counts.
      if (response.headersSent || response.destroyed) return
      if (onward.reusedSocket && !isRetry && !hasBody(request)) forward(true)
      else if (admitted.asker) dropForGood(request.socket)
      else response.writeHead(502).end()
    })
    response.on('close', () => {
      if (response.writableFinished) request.resume()
      else onward.destroy()
    })
    if (hasBody(request)) request.pipe(onward)
    else onward.end()
  }
  forward(false)
}

async function relayUpgrade(
  options: RelayOptions,
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
): Promise<void> {
  const admitted = await admit(options, request)
  if (admitted === 'cancel' || admitted === 'unreadable' || socket.destroyed) {
    socket.destroy()
    return
  }
  const onward = sendRequest({
    host: '127.0.0.1',
    port: options.target(),
    method: request.method,
    path: request.url,
    headers: {
      ...Object.fromEntries(admitted.headers),
      connection: 'Upgrade',
      upgrade: request.headers.upgrade,
    },
  })
  onward.on('upgrade', (answer, peer, firstBytes) => {
    socket.write(rawHead(answer))
    socket.write(firstBytes)
    peer.write(head)
    peer.on('error', () => socket.destroy())
    peer.on('close', () => socket.destroy())
    socket.on('close', () => peer.destroy())
    peer.pipe(socket).pipe(peer)
  })
  onward.on('response', (answer) => {
    socket.write(rawHead(answer))
    answer.pipe(socket)
  })
  onward.on('error', () => socket.destroy())
  socket.on('close', () => onward.destroy())
  onward.end()
}

/** Asks the hook, and answers the headers with which the request may go on. */
async function admit(
  { whoAsked, identifyPage, hook, hostFor, appOrigin }: RelayOptions,
  request: IncomingMessage,
): Promise<Admitted | 'cancel' | 'unreadable'> {
  const { [TAG_HEADER]: _tag, cookie, host: asked = '', ...rest } = request.headers
  const host = hostFor(asked)
  const address = `http://${host}${request.url}`
  if (!URL.canParse(address)) return 'unreadable'
  const asker = whoAsked(tagOf(request.headers, appOrigin))
  // The browser forgets cookies when its network process ends. This call fails, the next does not.
  if (!asker && request.headers.origin === appOrigin) await identifyPage()
  const verdict = await hook({
    method: request.method ?? 'GET',
    url: new URL(address),
    view: asker?.view ?? null,
    isMainFrame: asker?.isMainFrame ?? false,
    headers: withoutConnectionHeaders({ host, cookie: otherCookies(cookie), ...rest }),
  }).catch(() => 'cancel' as const)
  return verdict === 'cancel' ? 'cancel' : { asker, headers: verdict.headers }
}

const isTag = (cookie: string) => cookie.startsWith(`${TAG_COOKIE}=`)

/** Frames in the page may send the cookie too, but no script writes the origin. */
function tagOf(
  { [TAG_HEADER]: mark, origin, cookie = '' }: IncomingHttpHeaders,
  appOrigin: string,
) {
  if (typeof mark === 'string') return mark
  const sent = origin === appOrigin ? cookie.split('; ').find(isTag) : undefined
  return sent?.slice(TAG_COOKIE.length + 1) ?? ''
}

function otherCookies(cookies = ''): string | undefined {
  const others = cookies.split('; ').filter((cookie) => !isTag(cookie))
  return others.join('; ') || undefined
}

function withoutConnectionHeaders(received: IncomingHttpHeaders): Headers {
  const headers = new Headers()
  for (const [name, value] of Object.entries(received)) {
    if (value === undefined || connectionHeaders.includes(name) || name === 'upgrade') continue
    headers.set(name, typeof value === 'string' ? value : value.join(', '))
  }
  return headers
}

const isPreflight = (request: IncomingMessage) =>
  request.method === 'OPTIONS' && request.headers['access-control-request-method'] !== undefined

const hasBody = ({ headers }: IncomingMessage) =>
  headers['transfer-encoding'] !== undefined || Number(headers['content-length'] ?? 0) > 0

/**
 * An image of the app's page is asked for without an origin, and may be read from the cache with
 * one later, so it needs the permission too.
 */
const mayRead = (asker: Asker | null, origin: string | undefined, appOrigin: string) =>
  asker !== null && asker.isAppPage && (origin === undefined || origin === appOrigin)

function preflightAnswer(asked: IncomingHttpHeaders, appOrigin: string): Record<string, string> {
  return {
    'access-control-allow-origin': appOrigin,
    'access-control-allow-credentials': 'true',
    'access-control-allow-methods': asked['access-control-request-method'] ?? '',
    'access-control-allow-headers': String(asked['access-control-request-headers'] ?? ''),
    'access-control-allow-private-network': 'true',
    // The longest that browsers accept.
    'access-control-max-age': '7200',
    vary: 'Origin',
  }
}

/** The server redirects to itself by its own name, and the browser is to stay at the one it asked. */
function redirectedTo(
  asked: string,
  hostFor: RelayOptions['hostFor'],
  { location, ...others }: IncomingHttpHeaders,
): IncomingHttpHeaders {
  if (location === undefined) return others
  return { ...others, location: location.replace(`http://${hostFor(asked)}/`, `http://${asked}/`) }
}

/** The server's headers, and for the app's page the permission to read the answer and all of them. */
function answerHeaders(
  answered: IncomingHttpHeaders,
  reader: string | null,
): Record<string, string | string[] | undefined> {
  const own = Object.fromEntries(
    Object.entries(answered).filter(([name]) => !connectionHeaders.includes(name)),
  )
  if (reader === null) return own
  return {
    ...own,
    'access-control-allow-origin': reader,
    'access-control-allow-credentials': 'true',
    'access-control-expose-headers': Object.keys(own).join(', '),
    vary: [own.vary, 'Origin'].filter(Boolean).join(', '),
  }
}

function rawHead(answer: IncomingMessage): string {
  const lines = [`HTTP/1.1 ${answer.statusCode} ${answer.statusMessage}`]
  for (let at = 0; at < answer.rawHeaders.length; at += 2)
    lines.push(`${answer.rawHeaders[at]}: ${answer.rawHeaders[at + 1]}`)
  return `${lines.join('\r\n')}\r\n\r\n`
}

/**
 * Ends a connection as if nobody had answered. A browser silently sends a request again when a
 * connection that it had used before just closes; two lengths that differ make it give up at once.
 */
function dropForGood(socket: Duplex): void {
  socket.end('HTTP/1.1 502 Gone\r\nContent-Length: 1\r\nContent-Length: 2\r\n\r\n', () =>
    socket.destroy(),
  )
}
