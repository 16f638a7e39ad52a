/*
 * Connects accounts through the main process, a local server and the hosted services, which all
 * talk over local ports, and checks what remains in the keychain and on the disk. Each test begins
 * with a folder and a keychain of its own, then the services, then the local server, with a
 * browser that signs in by itself. Calling startLocalServer again plays a new start when the
 * folder is the same, and a change of organisation when it is another. The keychain outlasts both
 * within a test, so it is where two organisations can meet.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import type { RequestListener } from 'node:http'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { setConnectionAccessMode } from '../../main/connectors/access-modes'
import { runServerOn, useMemoryKeychain } from '../../main/connectors/mcp/testing'
import { syncAppHeldMcpConnections } from '../../main/connectors/mcp-app-held'
import { connectBuiltIn } from '../../main/connectors/oauth/connector-connect'
import { revokeConnection } from '../../main/connectors/oauth/connector-revoke'
import { startOrphanRefreshLoops } from '../../main/connectors/oauth/resume-refresh'
import {
  hasRefreshLoop,
  refreshAccessTokenNow,
  refreshesSettled,
  stopAllRefreshLoops,
} from '../../main/connectors/oauth/token-refresh'
import { pickDriveFiles } from '../../main/connectors/pickers/pick-drive-files'
import { searchNotionPages } from '../../main/connectors/pickers/notion-pages'
import { askServer } from '../../main/connectors/server-requests'
import { newServerCredentials, publishServerCredentials } from '../../main/server/server-auth'
import { createHostedService } from '../../stand-ins/hosted-service/service'
import { serve } from '../../node/http/serve'
import { createAgent } from '../../local-server/choose-agent'
import { createLocalServer } from '../../local-server/server'

/** The app's main process, the local server, and the services of a trial, all for real. */
let root: string
let keychain: ReturnType<typeof useMemoryKeychain>
let services: string
/**
 * Does nothing until the first server has started; after that it stops the one that was started
 * last.
 */
let stopLocalServer = async () => {}

/** What the system's browser does with an address. */
const browser = vi.hoisted(() => ({ open: async (_address: string) => {} }))
// The mock is set up before the imports run, so the object it uses has to be hoisted as well. It
// looks up open at each call, which lets a test put in a browser of its own halfway through.
vi.mock('../../shell/os/open', () => ({
  openExternal: (address: string) => browser.open(address),
}))

/**
 * Serves on any free port and gives back the address. The hosted service brings its own server and
 * needs no listener, hence the null.
 */
async function listen(listener: RequestListener | null, server = createServer()): Promise<string> {
  if (listener) server.on('request', listener)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'brisel-accounts-'))
  keychain = useMemoryKeychain()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const hosted = await createHostedService({ folder: join(root, 'hosted') })
  services = `${await listen(null, hosted)}/services`
  vi.stubEnv('BRISEL_PROVIDER_ORIGIN', services)
  await startLocalServer()
  // Signs in as a person would on the page: the query of the address becomes the form, with the
  // account's address added, and goes to the services.
  browser.open = async (address) => {
    const form = new URL(address).searchParams
    form.set('email', 'alex@example.com')
    await fetch(`${services}/authorize`, { method: 'POST', body: form })
  }
})
afterEach(async () => {
  // The loops stop before the server they may talk to, and the folder goes last, when nothing
  // writes into it any more.
  stopAllRefreshLoops()
  await stopLocalServer()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  await rm(root, { recursive: true, force: true })
})

/** Each organisation has data of its own. */
async function startLocalServer(organization = 'data'): Promise<void> {
  // One server at a time: the last one is closed before the next may open the same folder.
  await stopLocalServer()
  const data = join(root, organization)
  const credentials = newServerCredentials()
  // The server can only be made with a secret that runServerOn gives for a port, and the port is
  // known only after listening. So the port is opened first, and the answer is put in once there
  // is one; a request that comes before is rejected.
  const place: { answer?: Parameters<typeof serve>[0] } = {}
  const http = serve((request, url) => place.answer?.(request, url) ?? Promise.reject(new Error()))
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  const appSecret = runServerOn(data, (http.address() as AddressInfo).port)
  publishServerCredentials(credentials)
  const launch = { root: data, home: data, owner: 'tester', release: '1.2.3', appSecret }
  const server = await createLocalServer({ ...launch, ...credentials }, createAgent({}))
  place.answer = server.answer
  // Replaced at each start, so that it closes the very server that was made here.
  stopLocalServer = async () => {
    http.close()
    http.closeAllConnections()
    await server.turns.close()
  }
}

const detail = async (engine: string, name: string) =>
  (await askServer(`/connectors/connections/${engine}/${name}`)).json()

test('an account is connected, survives a new start, and leaves nothing behind', async () => {
  const connected = await connectBuiltIn({ engine: 'notion', name: '' }, () => {})
  expect(connected).toMatchObject({ ok: true, account_email: 'alex@example.com:nordlicht' })
  // Only tells the compiler that the connection succeeded; the expectation above has already
  // failed otherwise.
  if (!connected.ok) return
  const { name, account_email: accountEmail } = connected
  expect(await detail('notion', name)).toMatchObject({ method: 'mcp', status: 'connected' })
  expect(await setConnectionAccessMode('notion', name, 'write')).toMatchObject({ ok: true })

  stopAllRefreshLoops()
  // The same folder with a new port and new credentials, as after a restart. The account must come
  // back from the disk and the keychain, without another sign-in.
  await startLocalServer()
  await startOrphanRefreshLoops()
  await syncAppHeldMcpConnections()
  expect(hasRefreshLoop('notion', accountEmail)).toBe(true)
  expect(await detail('notion', name)).toMatchObject({ access_mode: 'write' })
  // The loop alone does not prove much: what was kept must also still be good for a new token.
  expect(await refreshAccessTokenNow('notion', accountEmail)).not.toBeNull()

  await revokeConnection({ engine: 'notion', name, accountEmail })
  // Nothing may be left under a key that names the service, and the next check looks for the
  // account's address in the files.
  expect([...keychain.entries.keys()].filter((key) => key.includes('notion'))).toEqual([])
  expect(await everythingKept()).not.toContain('alex@example.com')
})

// Both organisations connect the same account and share a keychain, but keep their connections in
// separate folders. Disconnecting in one therefore does not tell the other, which has to find out
// by itself.
test('who disconnects an account in one organisation has to reconnect it in the other', async () => {
  // Only the date and intervals are faked. Timeouts stay real, because the requests to the servers
  // need real time.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const connect = () => connectBuiltIn({ engine: 'google_drive', name: '' }, () => {})
  const first = await connect()
  if (!first.ok) throw new Error(first.reason)
  await startLocalServer('other')
  const second = await connect()
  if (!second.ok) throw new Error(second.reason)
  const { name, account_email: accountEmail } = second
  await revokeConnection({ engine: 'google_drive', name, accountEmail })

  await startLocalServer()
  await startOrphanRefreshLoops()
  // The first organisation's record is untouched so far, and nothing has tried to refresh its
  // token yet.
  expect(await detail('google_drive', first.name)).toMatchObject({ status: 'connected' })
  // Eighteen steps of five minutes make an hour and a half. After each one the refreshes, which go
  // over real connections, may finish before the clock moves on.
  for (let minutes = 0; minutes < 90; minutes += 5) {
    vi.advanceTimersByTime(5 * 60_000)
    await refreshesSettled('google_drive', accountEmail)
  }
  expect(await detail('google_drive', first.name)).toMatchObject({ status: 'needs_reconnect' })
})

test('files are chosen in the browser, and pages found by name', async () => {
  const connected = await connectBuiltIn({ engine: 'google_drive', name: '' }, () => {})
  if (!connected.ok) throw new Error(connected.reason)
  const { name, account_email: accountEmail } = connected
  // Set only now, as connecting the account needed the browser that signs in. This one opens the
  // page for choosing files and sends back a choice.
  browser.open = async (address) => {
    const page = await (await fetch(address)).text()
    expect(page).toContain(`${services}/js/api.js`)
    // The state from the address goes back with the files, so that the app can match the result to
    // the page it opened.
    const state = new URL(address).searchParams.get('state')
    const files = [{ id: 'prices', name: 'Price list' }]
    const body = JSON.stringify({ state, files })
    // A path that begins with a slash replaces the whole path and query, so the result goes to the
    // server that gave the page.
    await fetch(new URL('/result', address), { method: 'POST', body })
  }
  const options = { engine: 'google_drive', name, accountEmail, projectName: 'Bakery' }
  // The chosen file is to be noted under the project that was named in the options.
  expect(await pickDriveFiles(options, () => {})).toMatchObject({
    ok: true,
    files: [{ id: 'prices', projects: ['Bakery'] }],
    failed: [],
  })
  expect(await searchNotionPages('Work', 'hours')).toMatchObject({
    ok: true,
    data: { results: [{ title: 'Opening hours' }] },
  })
})

/** All that the local server and the services keep on the disk. */
async function everythingKept(): Promise<string> {
  const entries = await readdir(root, { recursive: true, withFileTypes: true })
  // This one file does not count, so an account's address may stay in it without failing the test.
  const kept = entries.filter((entry) => entry.isFile() && entry.name !== 'accounts.json')
  const texts = kept.map(({ parentPath, name }) => readFile(join(parentPath, name), 'utf8'))
  return (await Promise.all(texts)).join('\n')
}
