/*
 * Starts real HTTP servers on the loopback address, puts a relay in front of them, and checks what
 * the server, the hook and the asker each get. A test makes its server with serve, its relay with
 * relayTo, and sends requests built by hand through ask or a plain socket. Both helpers push their
 * way to end onto the shared cleanUp list, which runs after each test, also one that failed. The
 * relay gets its target as a function, so a test can change the server behind a relay that goes on
 * running.
 */
import { createServer, get, request as sendRequest } from 'node:http'
import type { IncomingMessage, RequestListener, Server } from 'node:http'
import { connect } from 'node:net'
import type { AddressInfo } from 'node:net'
import { afterEach, describe, expect, it } from 'vitest'
import { startRelay, TAG_COOKIE, TAG_HEADER } from './relay'
import type { Relay } from './relay'
import type { ApiRequest, RequestHook, View } from './types'

const appOrigin = 'http://app.localhost'
const appView = { id: 'main' } as View
const otherView = { id: 'tab' } as View
/**
 * A tag that isn't in this map, such as guessed, makes whoAsked answer null, and the relay then
 * treats the request as one from a stranger.
 */
const askers = new Map([
  ['app-tag', { view: appView, isMainFrame: true, isAppPage: true }],
  ['tab-tag', { view: otherView, isMainFrame: false, isAppPage: false }],
])
const letThrough: RequestHook = async ({ headers }) => ({ headers })

let cleanUp: (() => unknown)[] = []
afterEach(async () => {
  // The list is emptied before the first end runs, so one that fails isn't run again after the
  // next test.
  for (const end of cleanUp.splice(0)) await end()
  cleanUp = []
})

/**
 * Port 0 has the system pick a free port, which portOf can read once this has resolved.
 */
async function serve(listener: RequestListener, port = 0): Promise<Server> {
  const server = createServer(listener)
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))
  cleanUp.push(() => stop(server))
  return server
}

/**
 * Closing alone would wait for connections that the relay keeps alive, so these are cut as well. A
 * second stop still resolves, as close then calls back with an error that is dropped here; the
 * test that stops its own server relies on this at clean-up.
 */
const stop = (server: Server) =>
  new Promise<void>((resolve) => {
    server.close(() => resolve())
    server.closeAllConnections()
  })

const portOf = (server: Server) => (server.address() as AddressInfo).port

async function relayTo(target: () => number, hook = letThrough): Promise<Relay> {
  const relay = await startRelay({
    target,
    hostFor: (asked) => asked.replace('page.name', 'server'),
    appOrigin,
    whoAsked: (tag) => askers.get(tag) ?? null,
    identifyPage: async () => {},
    hook,
  })
  cleanUp.push(() => relay.close())
  return relay
}

/** Node's own fetch sets the origin itself, so requests of a page are made by hand. */
function ask(
  port: number,
  options: { path?: string; method?: string; headers?: Record<string, string>; body?: Buffer } = {},
): Promise<{ status: number; headers: IncomingMessage['headers']; text: string }> {
  return new Promise((resolve, reject) => {
    const { body, ...rest } = options
    // Without an agent each request has a connection of its own, so one that the relay cuts can't
    // spoil the next request.
    const asked = sendRequest({ host: '127.0.0.1', port, agent: false, ...rest }, (answer) => {
      const chunks: Buffer[] = []
      answer.on('error', reject)
      answer.on('data', (chunk: Buffer) => chunks.push(chunk))
      answer.on('end', () =>
        resolve({
          status: answer.statusCode ?? 0,
          headers: answer.headers,
          text: Buffer.concat(chunks).toString(),
        }),
      )
    })
    // A connection that the relay drops comes out as a rejection, which is how the tests tell a
    // cancelled request from an answered one.
    asked.on('error', reject)
    asked.end(body)
  })
}

const fromApp = { [TAG_HEADER]: 'app-tag', origin: appOrigin }

describe('the relay', () => {
  it('tells the hook who asks, and sends on what the hook answers without the tag', async () => {
    const seen: ApiRequest[] = []
    // The server sends back the headers it got, so the text of an answer shows what the relay let
    // through.
    const server = await serve((request, response) => response.end(JSON.stringify(request.headers)))
    const relay = await relayTo(
      () => portOf(server),
      async (request) => {
        seen.push(request)
        const headers = new Headers(request.headers)
        if (request.view === appView) headers.set('authorization', 'Bearer secret')
        return { headers }
      },
    )

    const own = await ask(relay.port, { path: '/a?b=1', headers: { ...fromApp, 'x-mine': 'yes' } })
    const tab = await ask(relay.port, { headers: { [TAG_HEADER]: 'tab-tag' } })
    const stranger = await ask(relay.port, { headers: { [TAG_HEADER]: 'guessed' } })

    expect(JSON.parse(own.text)).toMatchObject({ authorization: 'Bearer secret', 'x-mine': 'yes' })
    for (const answer of [own, tab, stranger]) expect(answer.text).not.toContain(TAG_HEADER)
    expect(tab.text + stranger.text).not.toContain('secret')
    // The requests were awaited one by one, so the hook saw them in this order. The unknown tag
    // gives no view and counts as no main frame.
    expect(seen.map(({ view, isMainFrame }) => [view, isMainFrame])).toEqual([
      [appView, true],
      [otherView, false],
      [null, false],
    ])
    // The hook's address is built from the Host header, which Node fills with the address and port
    // of the relay.
    expect(seen[0]?.url.href).toBe(`http://127.0.0.1:${relay.port}/a?b=1`)
  })

  it('knows the page by its cookie from its own origin, and keeps the cookie from the server', async () => {
    const server = await serve((request, response) => {
      // The server knows itself as server:201 and redirects there; the relay has to turn that back
      // into page.name:201, the name that was asked.
      response.setHeader('location', `http://${request.headers.host}/next`)
      response.end(request.headers.cookie)
    })
    const views: ApiRequest['view'][] = []
    const relay = await relayTo(
      () => portOf(server),
      async ({ view, headers }) => {
        views.push(view)
        return { headers }
      },
    )
    const cookie = `theme=dark; ${TAG_COOKIE}=app-tag; lang=en`
    // The cookie counts only with the app's exact origin. A wrong tag, the opaque origin null, the
    // server's own name and a missing origin all leave the view unknown, yet the cookie is taken
    // out in each case.
    const cases: readonly [Record<string, string>, View | null][] = [
      [{ cookie, origin: appOrigin }, appView],
      [{ cookie: `${TAG_COOKIE}=guessed; theme=dark; lang=en`, origin: appOrigin }, null],
      [{ cookie, origin: 'null' }, null],
      [{ cookie, origin: 'http://server:80' }, null],
      [{ cookie }, null],
    ]
    for (const [headers, view] of cases) {
      const answer = await ask(relay.port, { headers: { ...headers, host: 'page.name:201' } })
      expect(answer.text).toBe('theme=dark; lang=en')
      expect(answer.headers.location).toBe('http://page.name:201/next')
      expect(answer.headers['access-control-allow-credentials']).toBe(view ? 'true' : undefined)
      expect(views.pop(), JSON.stringify(headers)).toBe(view)
    }
  })

  it("lets the app's page alone read answers across origins", async () => {
    const server = await serve((request, response) => {
      response.writeHead(409, { 'X-Verdile-Error-Code': 'identity', 'Retry-After': '3' })
      response.end(request.method)
    })
    const relay = await relayTo(() => portOf(server))
    // Reading takes both the tag of an app page and an origin that is the app's or absent. The
    // fourth case has the right origin but the tag of another view, and the fifth has no tag at
    // all.
    const cases: readonly [Record<string, string>, string | undefined][] = [
      [fromApp, appOrigin],
      [{ [TAG_HEADER]: 'app-tag' }, appOrigin],
      [{ [TAG_HEADER]: 'app-tag', origin: 'null' }, undefined],
      [{ [TAG_HEADER]: 'tab-tag', origin: appOrigin }, undefined],
      [{ origin: appOrigin }, undefined],
      [{ origin: 'http://example.org' }, undefined],
    ]
    for (const [headers, allowed] of cases) {
      const answer = await ask(relay.port, { headers })
      expect(answer.headers['access-control-allow-origin'], JSON.stringify(headers)).toBe(allowed)
    }
    const exposed = (await ask(relay.port, { headers: fromApp })).headers
    // The names are in lower case because Node lowers those of received headers, and the relay
    // makes its list from them.
    expect(exposed['access-control-expose-headers']).toContain('x-verdile-error-code')
    expect(exposed['access-control-expose-headers']).toContain('retry-after')

    const preflight = {
      'access-control-request-method': 'PATCH',
      'access-control-request-headers': 'content-type,x-any',
    }
    // A preflight carries no tag, so the relay goes by the origin and answers by itself. The
    // server would have said 409, so 204 shows that it wasn't asked.
    const own = await ask(relay.port, {
      method: 'OPTIONS',
      headers: { ...preflight, origin: appOrigin },
    })
    expect(own).toMatchObject({
      status: 204,
      headers: {
        'access-control-allow-origin': appOrigin,
        'access-control-allow-credentials': 'true',
        'access-control-allow-methods': 'PATCH',
        'access-control-allow-headers': 'content-type,x-any',
      },
    })
    const other = await ask(relay.port, {
      method: 'OPTIONS',
      headers: { ...preflight, origin: 'http://example.org' },
    })
    expect(other).toMatchObject({ status: 409, text: 'OPTIONS' })
    expect(other.headers['access-control-allow-origin']).toBeUndefined()
  })

  it('holds one request without delaying another, and drops a cancelled one', async () => {
    const server = await serve((request, response) => response.end(request.url))
    let release = () => {}
    // The function given to a promise runs at once, so release is the real one before any request
    // is sent.
    const held = new Promise<void>((resolve) => (release = resolve))
    const relay = await relayTo(
      () => portOf(server),
      async ({ url, headers }) => {
        if (url.pathname === '/held') await held
        if (url.pathname === '/broken') throw new Error('a fault in the hook')
        return url.pathname === '/cancelled' ? 'cancel' : { headers }
      },
    )
    const order: string[] = []
    // Not awaited here: this request must still hang in the hook while the next one goes through.
    const first = ask(relay.port, { path: '/held' }).then(({ text }) => order.push(text))
    await ask(relay.port, { path: '/free' }).then(({ text }) => order.push(text))
    release()
    await first
    expect(order).toEqual(['/free', '/held'])
    // The relay answers with two lengths that contradict each other, which Node's parser refuses.
    await expect(ask(relay.port, { path: '/cancelled' })).rejects.toThrow()
    // A hook that throws counts as one that cancels, so a fault in it lets nothing through.
    await expect(ask(relay.port, { path: '/broken' })).rejects.toThrow()
  })

  it('passes each event of a stream at once, and ends the stream with its reader', async () => {
    let closed = () => {}
    const ended = new Promise<void>((resolve) => (closed = resolve))
    let send: (text: string) => void = () => {}
    const server = await serve((_, response) => {
      response.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders()
      send = (text) => response.write(text)
      response.on('close', closed)
    })
    const relay = await relayTo(() => portOf(server))
    // No event was sent yet: the headers must arrive all the same.
    const answer = await new Promise<IncomingMessage>((resolve) => {
      // Resolves as soon as the headers are in, with the body still open.
      get({ host: '127.0.0.1', port: relay.port, agent: false }, resolve)
    })
    for (const event of ['data: 1\n\n', 'data: 2\n\n']) {
      // The listener is set before the event is sent, and each event is awaited before the next,
      // so that two can't arrive as one piece.
      const arrived = new Promise<string>((resolve) => answer.once('data', (d) => resolve(`${d}`)))
      send(event)
      expect(await arrived).toBe(event)
    }
    // Cutting an answer short can raise an error on it, which would fail the run if nobody
    // listened.
    answer.on('error', () => {})
    answer.destroy()
    // Resolves only if the relay drops its own request to the server once the reader is gone;
    // otherwise the test runs out of time.
    await ended
  })

  it('carries an upload whole, and the answer of a server that refuses it early', async () => {
    const server = await serve((request, response) => {
      // Answers without reading the body, so the relay gets an answer while it may still be
      // sending.
      if (request.url === '/refused') {
        response.writeHead(413).end('too large')
        return
      }
      let bytes = 0
      request.on('data', (chunk: Buffer) => (bytes += chunk.length))
      request.on('end', () => response.end(String(bytes)))
    })
    const relay = await relayTo(() => portOf(server))
    // Far more than the relay's buffer of 1 MiB, so the body has to flow through piece by piece.
    const body = Buffer.alloc(20_000_000, 1)
    const headers = { 'content-length': String(body.length) }
    const upload = { method: 'POST', headers, body }
    expect((await ask(relay.port, upload)).text).toBe('20000000')
    expect(await ask(relay.port, { ...upload, path: '/refused' })).toMatchObject({
      status: 413,
      text: 'too large',
    })
  })

  it('answers at once while the server is away, and finds it again where it comes back', async () => {
    let server = await serve((_, response) => response.end('first'))
    const relay = await relayTo(() => portOf(server))
    expect((await ask(relay.port)).text).toBe('first')
    const port = portOf(server)
    await stop(server)
    // A stopped server has no address, and portOf would fail on it. This object keeps naming the
    // old port, where nobody listens now.
    server = { address: () => ({ port }) } as unknown as Server
    expect((await ask(relay.port)).status).toBe(502)
    // To a page, a server that is away looks like one, so that its event streams reconnect.
    await expect(ask(relay.port, { headers: fromApp })).rejects.toThrow()
    // The new server may have another port. The relay asks for the target at each request, so it
    // needs no restart.
    server = await serve((_, response) => response.end('second'))
    expect((await ask(relay.port)).text).toBe('second')
  })

  it('passes upgraded connections both ways', async () => {
    // Reached only if the relay loses the upgrade headers, which it strips from the request and
    // then sets anew.
    const server = await serve((_, response) => response.writeHead(426).end('no socket here'))
    server.on('upgrade', (request, socket) => {
      socket.write(`HTTP/1.1 101 Switching Protocols\r\nUpgrade: ${request.headers.upgrade}\r\n`)
      // The greeting comes right behind the head, so it may reach the relay together with it and
      // must not get lost.
      socket.write('Connection: Upgrade\r\n\r\nhello ')
      socket.on('data', (data) => socket.end(data.toString().toUpperCase()))
    })
    const relay = await relayTo(() => portOf(server))
    const socket = connect(relay.port, '127.0.0.1')
    socket.write(
      'GET /live HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n',
    )
    let received = ''
    for await (const chunk of socket) {
      received += String(chunk)
      // True just once: after the reply the text ends with PING. The server then ends the
      // connection, which ends this loop.
      if (received.endsWith('hello ')) socket.write('ping')
    }
    expect(received).toMatch(/^HTTP\/1\.1 101 [^]*Upgrade: websocket[^]*\r\n\r\nhello PING$/)
  })
})
