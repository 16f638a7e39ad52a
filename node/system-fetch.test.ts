/*
 * Checks which way a request takes, where a secret may go, and how proxy settings are read from
 * the environment and from text in the forms of macOS and Windows. The network tests run real
 * servers on loopback and close them when the test ends. Where the outcome hangs on a proxy, the
 * lookup is mostly passed in as a function, so that the settings of the machine have no say.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  isCovered,
  proxyFor,
  readMacSettings,
  readProxySettings,
  readWindowsSettings,
} from './proxy'
import { fetchWithSecret, isSafeForSecrets, systemFetch } from './system-fetch'

async function listen(server: ReturnType<typeof createServer>): Promise<string> {
  // Port 0 lets the system pick a free port, so the servers of one test cannot collide.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    // `close()` alone takes no new connections but lets those in use go on.
    server.closeAllConnections()
    server.close()
  })
  return `127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('a request goes by way of the proxy, which leads on to the server', async () => {
  const target = await listen(createServer((request, response) => request.pipe(response)))
  const asked = vi.fn()
  const proxy = createServer()
  // Node hands a CONNECT request to this event, with the bare `host:port` as its url. The name
  // asked for is only noted: the tunnel leads to `target` whatever it says, so `service.test` need
  // not resolve.
  proxy.on('connect', (request, socket) => {
    asked(request.url)
    const [host = '', port] = target.split(':')
    // The 200 waits until the onward connection stands, because the client sends its request
    // through the tunnel as soon as it reads it.
    const onwards = connect(Number(port), host, () => socket.write('HTTP/1.1 200 OK\r\n\r\n'))
    onwards.pipe(socket).pipe(onwards)
  })
  const address = `http://${await listen(proxy)}`
  const body = new URLSearchParams({ grant_type: 'code' })
  const request = { method: 'POST', body }
  const answer = await systemFetch('http://service.test/token', request, async () => address)
  expect([answer.status, await answer.text()]).toEqual([200, 'grant_type=code'])
  expect(asked.mock.calls).toEqual([['service.test:80']])
})

// The fourth address only begins like a loopback one, and its host is a foreign name. The last
// does not parse, which has to give false and not throw.
test.each([
  ['https://a.example/x', true],
  ['http://127.0.0.1:9/x', true],
  ['http://a.example/x', false],
  ['http://127.0.0.1.a.example/x', false],
  ['no address', false],
])('a secret may go to %s: %s', (url, isSafe) => expect(isSafeForSecrets(url)).toBe(isSafe))

test('a secret does not follow an answer to another address', async () => {
  // A 307 keeps method and body, so a client that followed it would post the secret to `other`.
  const elsewhere = vi.fn()
  const other = await listen(createServer((_, response) => response.end(elsewhere())))
  const first = await listen(
    createServer((_, response) => response.writeHead(307, { Location: `http://${other}/` }).end()),
  )
  const answer = await fetchWithSecret(`http://${first}/`, { method: 'POST', body: 'secret' })
  expect(answer.status).toBe(307)
  expect(elsewhere).not.toHaveBeenCalled()
  await expect(fetchWithSecret('http://a.example/', {})).rejects.toThrow('https')
})

// The tested address names no port, so `:443` fits as the default of https. `ample.com` ends the
// host's text, but not at a dot.
test.each([
  ['api.example.com', true],
  ['.example.com', true],
  ['example.com:443', true],
  ['example.com:8080', false],
  ['ample.com', false],
  ['*.example.com', true],
  ['api.*', true],
  ['<local>', false],
  ['', false],
  ['*', true],
])('the exception "%s" covers api.example.com: %s', (pattern, covered) => {
  expect(isCovered(new URL('https://api.example.com/'), pattern)).toBe(covered)
})

test.skipIf(process.platform !== 'linux')(
  'the system is asked once for what is fetched in a row',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'brisel-proxy-'))
    onTestFinished(async () => {
      vi.unstubAllEnvs()
      await rm(folder, { recursive: true })
    })
    const says = `#!/bin/sh\necho >> ${folder}/asked\necho "'none'"`
    await writeFile(join(folder, 'gsettings'), says, { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    for (const name of ['https_proxy', 'HTTPS_PROXY', 'all_proxy', 'ALL_PROXY'])
      vi.stubEnv(name, '')
    for (const name of ['a', 'b', 'c']) expect(await proxyFor(`https://${name}.test/`)).toBeNull()
    expect(await readFile(join(folder, 'asked'), 'utf8')).toBe('\n')
  },
)

test('what the environment and the systems say of a proxy', async () => {
  const env = { HTTPS_PROXY: 'http://proxy:3128', no_proxy: 'a.test, b.test' }
  const settings = await readProxySettings('https', env)
  expect(settings).toEqual({ proxy: 'http://proxy:3128', direct: ['a.test', 'b.test'] })
  expect(await proxyFor('https://b.test/', async () => settings)).toBeNull()
  expect(await proxyFor('https://c.test/', async () => settings)).toBe('http://proxy:3128')
  // No exception lists localhost here, yet it goes without the proxy.
  expect(await proxyFor('http://localhost:1/', async () => settings)).toBeNull()

  const mac = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  HTTPSEnable : 1
  HTTPSPort : 8080
  HTTPSProxy : proxy.corp
  HTTPEnable : 0
}`
  expect(readMacSettings(mac, 'https')).toEqual({
    proxy: 'proxy.corp:8080',
    direct: ['*.local', '169.254/16'],
  })
  expect(readMacSettings(mac, 'http').proxy).toBeNull()

  // One server per scheme, parted by semicolons: https has to pick `b:2` and leave `a:1`.
  const windows = `
    ProxyEnable    REG_DWORD    0x1
    ProxyServer    REG_SZ    http=a:1;https=b:2
    ProxyOverride    REG_SZ    10.*;<local>`
  expect(readWindowsSettings(windows, 'https')).toEqual({
    proxy: 'b:2',
    direct: ['10.*', '<local>'],
  })
  expect(readWindowsSettings('ProxyEnable REG_DWORD 0x0', 'https').proxy).toBeNull()
})
