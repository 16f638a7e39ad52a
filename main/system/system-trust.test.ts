import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import tls from 'node:tls'
import { promisify } from 'node:util'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { httpsGet } from './http-get'
import { environmentOfTrust, trustSystemCertificates } from './system-trust'

// An authority that only this test knows, with its key. It is trusted nowhere.
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgo1k9HZatcbWXi9FZ
BIEyNba/huXj6bfhPY74olP9UvqhRANCAAS2tCpGCAb7GNVSPYd2bjP4t6wmd0Hg
gcm5J1jFhNG7EqZmoX4BYPixx4AGoQtBo3LlWnZbRQP9vhNXelz1TjTX
-----END PRIVATE KEY-----
`
const cert = `-----BEGIN CERTIFICATE-----
MIIBfTCCASOgAwIBAgIUPyt3co3tfnqyjEABTJXr79erS9cwCgYIKoZIzj0EAwIw
GzEZMBcGA1UEAwwQQnJpc2VsIHRlc3Qgcm9vdDAgFw0yMDAxMDEwMDAwMDBaGA8y
MTIwMDEwMTAwMDAwMFowGzEZMBcGA1UEAwwQQnJpc2VsIHRlc3Qgcm9vdDBZMBMG
ByqGSM49AgEGCCqGSM49AwEHA0IABLa0KkYIBvsY1VI9h3ZuM/i3rCZ3QeCBybkn
WMWE0bsSpmahfgFg+LHHgAahC0GjcuVadltFA/2+E1d6XPVONNejQzBBMA8GA1Ud
EQQIMAaHBH8AAAEwDwYDVR0TAQH/BAUwAwEB/zAdBgNVHQ4EFgQUMWUGowaTl+ZR
ttVdkhFfTlesCBowCgYIKoZIzj0EAwIDSAAwRQIhAKeCSGlvqb9FGgYS0nkTHyS5
aaVmhWNytcShHLYDW1KMAiBDhCTvtCq4yJd0VVcWcENIx1qzwt+p/1mwmWnBleB9
Zw==
-----END CERTIFICATE-----
`

/** Its own for each test: clients remember whom they have trusted. */
async function startServer(): Promise<string> {
  const server = createServer({ key, cert }, (_request, response) => response.end('hello'))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `https://127.0.0.1:${(server.address() as AddressInfo).port}/`
}

const create = tls.createSecureContext
afterEach(() => void (tls.createSecureContext = create))

test('what the system trusts is trusted by every client of this process', async () => {
  const url = await startServer()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const untrusted = { code: 'DEPTH_ZERO_SELF_SIGNED_CERT' }

  await trustSystemCertificates({ rootCertificates: async () => tls.rootCertificates })
  await expect(httpsGet(url)).rejects.toMatchObject(untrusted)

  await trustSystemCertificates({ rootCertificates: () => Promise.reject(new Error('no store')) })
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining('system_trust_store_not_added'),
  )
  await expect(httpsGet(url)).rejects.toMatchObject(untrusted)

  await trustSystemCertificates({ rootCertificates: async () => [cert] })
  expect((await httpsGet(url)).body.toString()).toBe('hello')
  expect(await (await fetch(url)).text()).toBe('hello')
})

test('whom the person named is still trusted beside the system’s', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-trust-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true, force: true })
  })
  writeFileSync(join(folder, 'own.pem'), `Ours\n${cert}`)
  vi.stubEnv('NODE_EXTRA_CA_CERTS', join(folder, 'own.pem'))
  await trustSystemCertificates({ rootCertificates: async () => tls.rootCertificates })
  expect((await httpsGet(await startServer())).body.toString()).toBe('hello')
})

test('the local server is told whom the system trusts beyond what every runtime does', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-trust-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  vi.stubEnv('NODE_EXTRA_CA_CERTS', '')
  const file = join(folder, 'authorities.pem')
  expect(environmentOfTrust(file)).toEqual({})
  await trustSystemCertificates({ rootCertificates: async () => [cert] }, file)
  const env = { ...process.env, ...environmentOfTrust(file) }
  const ask = `fetch('${await startServer()}').then((answer) => answer.text()).then(console.log)`
  expect((await promisify(execFile)(process.execPath, ['-e', ask], { env })).stdout).toBe('hello\n')
  // A list that could not be read takes nobody's trust away, as one without them does.
  tls.createSecureContext = create
  await trustSystemCertificates({ rootCertificates: async () => [] }, file)
  expect(environmentOfTrust(file)).toEqual({ NODE_EXTRA_CA_CERTS: file })
  expect((await httpsGet(await startServer())).body.toString()).toBe('hello')
  await trustSystemCertificates({ rootCertificates: async () => tls.rootCertificates }, file)
  expect(environmentOfTrust(file)).toEqual({})
  vi.unstubAllEnvs()
})
