/*
 * Sends the app's own requests, and what an install starts, through a proxy named in the
 * environment. Before each test a small CONNECT proxy begins on this machine, notes the host name
 * it is asked for in the shared `asked` list, and tunnels to the same port on 127.0.0.1. The tests
 * then compare `asked` with the names they expect, which shows that the requests took the proxy.
 */
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import tls from 'node:tls'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { exchangeRefreshToken } from '../account/hosted/identity-server'
import { cert, serveOnInternet } from '../connectors/mcp/testing'
import { runSteps } from '../server/install/run'
import { resolvePypiInstallTarget } from '../server/install/latest-release'
import { httpRequest } from '../system/http-request'
import { trustSystemCertificates } from '../system/system-trust'

/** The names that were asked for. Whatever they are, the proxy leads to this machine. */
let asked: (string | undefined)[] = []
/**
 * Kept before any test runs, so that afterEach can undo what the setup may have put in its place.
 */
const createContext = tls.createSecureContext

beforeEach(async () => {
  asked = []
  const proxy = createServer()
  proxy.on('connect', ({ url }, socket) => {
    asked.push(url?.split(':')[0])
    const onwards = connect(Number(url?.split(':')[1]), '127.0.0.1')
    onwards.on('connect', () => {
      // The client begins TLS only after this answer, so it has to go out before the two sockets
      // are joined.
      socket.write('HTTP/1.1 200 OK\r\n\r\n')
      onwards.pipe(socket).pipe(onwards)
    })
    // A port where nothing listens is told to the client as a failed CONNECT, and does not leave
    // it waiting.
    onwards.on('error', () => socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n'))
    socket.on('error', () => onwards.destroy())
  })
  // Port 0 lets the system choose a free one, so the address is known only once the proxy listens.
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void proxy.close())
  vi.stubEnv('https_proxy', `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`)
  // Covers a value from the machine that runs the tests, whose exceptions could lead requests past
  // the proxy.
  vi.stubEnv('no_proxy', '')
  await trustSystemCertificates({ rootCertificates: async () => [cert] })
})
afterEach(() => {
  vi.unstubAllEnvs()
  tls.createSecureContext = createContext
})

test('an install finds its release and a key is tried by way of the system’s proxy', async () => {
  const index = await serveOnInternet('packages', (_, response) =>
    response.end('{"info":{"version":"1.2"}}'),
  )
  // Points the install at the local index, whose answer holds only the field that the version is
  // taken from.
  vi.stubEnv('BRISEL_PACKAGE_INDEX', index)
  expect(await resolvePypiInstallTarget()).toEqual({ version: '1.2' })

  const model = await serveOnInternet('model', (request, response) => request.pipe(response))
  const answer = await httpRequest(model, { method: 'POST', body: 'ping' })
  expect(answer).toEqual({ status: 200, body: 'ping' })
  // One entry for each request, in the order they were made: neither went around the proxy or
  // asked it twice.
  expect(asked).toEqual(['packages.example.com', 'model.example.com'])
})

test('a sign-in takes it, too, and is told from one that was refused when it leads nowhere', async () => {
  expect(await exchangeRefreshToken('token')).toMatchObject({ kind: 'unreachable' })
  expect(asked).toEqual([expect.stringMatching(/^auth\./)])
})

test.skipIf(process.platform === 'win32')('what an install starts is told of it', async () => {
  const push = vi.fn()
  const say = ['-c', 'echo "$HTTPS_PROXY $NO_PROXY"']
  vi.stubEnv('no_proxy', '*.local,a.test')
  await runSteps(
    [
      {
        id: 'say',
        label: 'Say',
        run: async (run) => ((await run.command('sh', say)).code === 0 ? 'done' : 'warning'),
      },
    ],
    { push },
    () => false,
  )
  const seen = `${process.env['https_proxy']} localhost,127.0.0.1,.local,a.test\n`
  expect(push).toHaveBeenCalledWith('install:log', seen)
})
