/*
 * Checks the guarded fetch from the refusal of an address to the limits on an answer. The refusals
 * run on stubbed look-ups and a spy in place of the request, while the later tests send real
 * requests to an origin from `serveOnInternet`, with `LOCAL_INTERNET` as the base of their
 * options. Where a test replaces one of those options, it does so after the spread, so that its
 * own value wins.
 */
import type { ServerResponse } from 'node:http'
import { request } from 'node:https'
import { expect, test, vi } from 'vitest'
import { checkPublicHttpsUrl, createGuardedFetch, type GuardedFetchOptions } from './guarded-fetch'
import { LOCAL_INTERNET, serveOnInternet } from './testing'

const PUBLIC = { address: '203.0.114.1', family: 4 }
const answering = (...addresses: readonly string[]) => ({
  lookupAll: async () =>
    addresses.map((address) => ({ address, family: address.includes(':') ? 6 : 4 })),
})

test('an address is refused before anything is sent', async () => {
  const send = vi.fn()
  const lookupAll = vi.fn(async () => [PUBLIC])
  const refusals: readonly (readonly [string, string, GuardedFetchOptions?])[] = [
    ['nonsense', 'invalid_url'],
    ['http://example.com/', 'not_https'],
    ['https://ann@example.com/', 'invalid_url'],
    ['https://:key@example.com/', 'invalid_url'],
    ['https://2130706433/', 'not_public'],
    ['https://0x7f.1/', 'not_public'],
    ['https://[::ffff:127.0.0.1]:8443/', 'not_public'],
    ['https://192.168.1.1./', 'not_public'],
    ['https://example.com/', 'not_public', answering('203.0.114.1', '10.0.0.1')],
    ['https://example.com/', 'not_public', answering('2400::1', '::ffff:10.0.0.1')],
    ['https://example.com/', 'unresolved', answering()],
    ['https://example.com/', 'unresolved', { lookupAll: () => Promise.reject(new Error('gone')) }],
  ]
  for (const [url, code, options] of refusals) {
    const given = { lookupAll, ...options }
    await expect(createGuardedFetch({ ...given, request: send })(url), url).rejects.toMatchObject({
      name: 'GuardedFetchError',
      code,
    })
    // Both entry points share the parsing and the address check, so they must agree on the code.
    await expect(checkPublicHttpsUrl(url, given), url).rejects.toMatchObject({ code })
  }
  expect(send).not.toHaveBeenCalled()
  // Rows with a look-up of their own replace this spy. That it stayed unused shows that the others
  // were refused before any name was resolved.
  expect(lookupAll).not.toHaveBeenCalled()
  expect((await checkPublicHttpsUrl('https://example.com/a', { lookupAll })).host).toBe(
    'example.com',
  )
})

test('the connection leads to the checked address, even when the name means another one now', async () => {
  const origin = await serveOnInternet('mcp', (_request, response) => response.end('here'))
  // The first answer is checked. A second look would find the address of some other machine.
  const lookupAll = vi.fn(async () => [{ address: '127.0.0.2', family: 4 }])
  lookupAll.mockResolvedValueOnce([{ address: '127.0.0.1', family: 4 }])
  const answer = await createGuardedFetch({ ...LOCAL_INTERNET, lookupAll })(origin)
  expect(await answer.text()).toBe('here')
  expect(lookupAll).toHaveBeenCalledOnce()
})

test('no proxy of the environment comes between', async () => {
  // A request that heeded one of these would go to port 9 of this machine and not reach the
  // origin.
  for (const name of ['HTTPS_PROXY', 'https_proxy', 'ALL_PROXY']) {
    vi.stubEnv(name, 'http://127.0.0.1:9')
  }
  vi.stubEnv('NODE_USE_ENV_PROXY', '1')
  const origin = await serveOnInternet('mcp', (_request, response) => response.end('here'))
  const answer = await createGuardedFetch(LOCAL_INTERNET)(origin)
  vi.unstubAllEnvs()
  expect(answer.ok).toBe(true)
})

test('a request arrives as it was given, and a redirect comes back unfollowed', async () => {
  const seen: unknown[] = []
  const origin = await serveOnInternet('mcp', async (asked, response) => {
    const body = (await asked.toArray()).join('')
    const { host, 'content-length': length, 'x-a': own } = asked.headers
    seen.push([asked.method, asked.url, host, length, own, body])
    response
      .writeHead(302, { location: 'https://10.0.0.1/', 'x-many': ['one', 'two'] })
      .end('moved')
  })
  const answer = await createGuardedFetch(LOCAL_INTERNET)(`${origin}/a?b=1#c`, {
    method: 'POST',
    headers: { 'X-A': 'yes', Host: 'other.example.com' },
    body: 'größe',
  })
  // The fragment is not sent, and the URL's host replaces the caller's `Host`. The length counts
  // bytes: "größe" has five letters, but ö and ß take two bytes each, which makes 7.
  expect(seen).toEqual([['POST', '/a?b=1', new URL(origin).host, '7', 'yes', 'größe']])
  expect([answer.status, answer.ok, await answer.text()]).toEqual([302, false, 'moved'])
  expect(answer.headers.get('Location')).toBe('https://10.0.0.1/')
  expect(answer.headers.get('x-many')).toBe('one, two')
})

test('what a server may answer has limits', async () => {
  // `/full` is exactly the default limit and `/more` one byte over it. `/torn` promises ten bytes
  // and breaks off after one. `/stall` sends its headers and a byte but never ends, so the time
  // limit has to cover the body, too.
  const says: Readonly<Record<string, (response: ServerResponse) => void>> = {
    '/full': (response) => response.end(Buffer.alloc(1024 * 1024)),
    '/more': (response) => response.end(Buffer.alloc(1024 * 1024 + 1)),
    '/empty': (response) => response.writeHead(204).end(),
    '/600': (response) => response.writeHead(600).end(),
    '/stall': (response) => response.writeHead(200).write('a'),
    '/torn': (response) => {
      response.writeHead(200, { 'content-length': '10' }).write('a', () => response.destroy())
    },
    '/not-http': (response) => response.socket?.end('SSH-2.0\r\n'),
  }
  const origin = await serveOnInternet('mcp', ({ url = '' }, response) => says[url]?.(response))
  const get = (path: string) =>
    createGuardedFetch({ ...LOCAL_INTERNET, timeoutMs: 1500 })(`${origin}${path}`)

  expect((await (await get('/full')).arrayBuffer()).byteLength).toBe(1024 * 1024)
  // `Response` throws when a 204 is given a body, even an empty one, so this passes only because
  // null is handed over.
  expect((await get('/empty')).status).toBe(204)
  await expect(get('/more')).rejects.toMatchObject({ code: 'too_large' })
  // `Response` takes statuses from 200 to 599, and its RangeError becomes `bad_response`.
  await expect(get('/600')).rejects.toMatchObject({ code: 'bad_response' })
  await expect(get('/torn')).rejects.toMatchObject({ code: 'network' })
  await expect(get('/not-http')).rejects.toMatchObject({ code: 'network' })
  await expect(get('/stall')).rejects.toMatchObject({ code: 'timeout' })
})

test('a certificate for another name, or from nobody, does not count', async () => {
  const origin = await serveOnInternet('mcp', (_request, response) => response.end())
  // Only the name changes and the port stays, so the certificate's name is what fails to match.
  const elsewhere = origin.replace('mcp.example.com', 'example.net')
  await expect(createGuardedFetch(LOCAL_INTERNET)(elsewhere)).rejects.toMatchObject({
    code: 'network',
  })
  // Node's own `request` takes the place of the one for tests, so the issuer of the test
  // certificate is unknown to it.
  await expect(createGuardedFetch({ ...LOCAL_INTERNET, request })(origin)).rejects.toMatchObject({
    code: 'network',
  })
})

test('where nothing answers, a configured proxy explains it', async () => {
  const origin = await serveOnInternet('mcp', (asked) => asked.socket.destroy())
  const fail = (proxyConfigured?: () => Promise<boolean>) =>
    createGuardedFetch({ ...LOCAL_INTERNET, ...(proxyConfigured ? { proxyConfigured } : {}) })(
      origin,
    )
  await expect(fail(async () => true)).rejects.toMatchObject({ code: 'proxy_network' })
  // No check, a check that says no and a check that fails all leave the plain `network` error: a
  // proxy is blamed only on a clear yes.
  for (const test of [undefined, async () => false, () => Promise.reject(new Error('no idea'))]) {
    await expect(fail(test)).rejects.toMatchObject({ code: 'network' })
  }
})
