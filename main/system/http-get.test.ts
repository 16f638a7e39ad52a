/*
 * Tries `httpsGet` against small HTTP servers on the loopback address, the one place where plain
 * HTTP is accepted here. `serve` starts a server for each listener and notes it in a shared list,
 * which is emptied after every test. The cases cover final answers, redirects, refused hosts, both
 * time limits and a failed connection.
 */
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test } from 'vitest'
import { httpsGet } from './http-get'

const servers: Server[] = []
afterEach(() => {
  for (const server of servers.splice(0)) {
    // Several listeners never end their response, and `close` alone would leave those connections
    // open.
    server.closeAllConnections()
    server.close()
  }
})

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener)
  servers.push(server)
  // Port 0 lets the system pick a free one, which is read from `address` afterwards.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('any final status answers with its body', async () => {
  const base = await serve((request, response) => {
    response.writeHead(404, { 'X-Agent': request.headers['user-agent'] })
    // Two writes, so that the body has to be put together from its parts.
    response.write('not ')
    response.end('here')
  })
  const { statusCode, headers, body } = await httpsGet(base)
  expect([statusCode, headers['x-agent'], body.toString()]).toEqual([
    404,
    'vekkotron-updater',
    'not here',
  ])
})

/** Redirects from /5 over /4 to /0, with bodies that never end. */
const countdown =
  (last: string): RequestListener =>
  (request, response) => {
    const left = Number(request.url?.slice(1))
    if (left === 0) return void response.end('arrived')
    // With `last` given, /1 leads there and not to /0.
    const next = left === 1 && last ? last : `http://${request.headers.host}/${left - 1}`
    // Odd steps answer 301 and even ones 302, so a single run covers both.
    response.writeHead(left % 2 ? 301 : 302, { Location: next })
    // The response stays open, so a client that waited for the end of a redirect's body would
    // hang.
    response.write('endless')
  }

test('follows five redirects, not six', async () => {
  const base = await serve(countdown(''))
  expect((await httpsGet(`${base}/5`)).body.toString()).toBe('arrived')
  await expect(httpsGet(`${base}/6`)).rejects.toThrow('Too many redirects')
})

// The second address has its scheme in capitals and a host that only begins like the loopback
// address.
test.each(['http://updates.example/a', 'HTTP://127.0.0.1.example/'])(
  'plain HTTP to %s is refused, also behind a redirect',
  async (url) => {
    const refusal = `refusing plaintext http fetch from a non-loopback host: ${url}`
    await expect(httpsGet(url)).rejects.toThrow(refusal)
    // From /2 it goes to /1 and from there to the refused address, so the check must hold for
    // later hops too.
    const base = await serve(countdown(url))
    await expect(httpsGet(`${base}/2`)).rejects.toThrow(refusal)
  },
)

test('silence and endless trickling both end', async () => {
  const base = await serve((request, response) => {
    // The first byte goes out at once, so the silence falls in the middle of a body.
    response.write('a')
    if (request.url === '/silent') return
    const trickle = setInterval(() => response.write('b'), 20)
    response.on('close', () => clearInterval(trickle))
  })
  // Each of them far from the other: the machine may be silent for a while, too.
  await expect(httpsGet(`${base}/silent`, 80, 30_000)).rejects.toThrow('Request timed out')
  // A byte every 20 ms never comes near 10,000 ms of silence, so only the 300 ms for the whole
  // request can end this one.
  await expect(httpsGet(`${base}/trickle`, 10_000, 300)).rejects.toThrow(
    'Request exceeded absolute deadline',
  )
})

test('a refused connection fails with the own error of the client', async () => {
  const base = await serve(() => undefined)
  // Closing the server first leaves an address on which nobody listens any more.
  await new Promise((resolve) => servers[0]?.close(resolve))
  await expect(httpsGet(base)).rejects.toMatchObject({ code: 'ECONNREFUSED' })
})
