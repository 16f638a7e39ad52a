/*
 * Takes custom MCP servers through their whole life, from connecting to removal, over real HTTP
 * servers and with a keychain held in memory. Before a test runs, it gets a fresh folder, a fresh
 * keychain and a local server; it then serves its own MCP server, with or without a login, and
 * calls the connector functions with the shared deps. A restart of the local server keeps the
 * folder but loses the secrets, so a sync has to hand them over before the tools can be listed
 * again. One fixed id is used throughout, so a test connects a single server.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectCustomMcp } from '../../main/connectors/mcp/custom-mcp-connect'
import { syncCustomMcpConnections } from '../../main/connectors/mcp/custom-mcp-held'
import { readPart } from '../../main/connectors/mcp/custom-mcp-keychain'
import type { CustomMcpConnectDeps } from '../../main/connectors/mcp/custom-mcp-login'
import {
  disconnectCustom,
  listCustomTools,
  reconnectCustom,
  setCustomTools,
} from '../../main/connectors/mcp/custom-mcp-manage'
import { stopAllCustomRefreshLoops } from '../../main/connectors/mcp/custom-mcp-refresh'
import { checkPublicHttpsUrl, createGuardedFetch } from '../../main/connectors/mcp/guarded-fetch'
import {
  LOCAL_INTERNET,
  runServerOn,
  serveOnInternet,
  useMemoryKeychain,
} from '../../main/connectors/mcp/testing'
import { authorizeInBrowser } from '../../main/connectors/oauth/oauth-service'
import { askServer } from '../../main/connectors/server-requests'
import { newServerCredentials, publishServerCredentials } from '../../main/server/server-auth'
import { createAgent } from '../../local-server/choose-agent'
import { finish, piece, startTestProvider } from '../../local-server/models/test-provider'
import { createLocalServer } from '../../local-server/server'
import { empty } from '../../node/http/replies'
import { type Answer, serve } from '../../node/http/serve'
import {
  createEarlierLogin,
  createLoginServer,
  createNotesServer,
  createOwnLogin,
} from './tools/mcp-world'
import { signIn } from './tools/person'

/** The app's main process, the local server, an MCP server and its login server, all for real. */
const deps: CustomMcpConnectDeps = {
  fetchFn: createGuardedFetch(LOCAL_INTERNET),
  // The login flow is the app's own; signIn is passed in to do what a person would do in the
  // browser.
  authorize: (options) => authorizeInBrowser(options, signIn),
  // ID is declared further down, which works because the function reads it when a connection is
  // made and not while this module loads.
  newId: () => ID,
  checkAuthorizeUrl: (url) => checkPublicHttpsUrl(url, LOCAL_INTERNET),
}
/**
 * Comes to cm- and 32 hex digits. The search for leftovers on the disk looks for the same cm-
 * prefix.
 */
const ID = `cm-${'0123456789abcdef'.repeat(2)}`

let root: string
/**
 * Does nothing at first, so startLocalServer can call it without asking whether a server runs.
 * After a test it still holds the last stop function, which the next start then calls a second
 * time, so stopping has to bear being repeated.
 */
let stopLocalServer = async () => {}
let keychain: ReturnType<typeof useMemoryKeychain>
beforeEach(async () => {
  // The folder has to be there before the start, since the local server gets it as its root.
  root = await mkdtemp(join(tmpdir(), 'brisel-mcp-'))
  keychain = useMemoryKeychain()
  await startLocalServer()
})
afterEach(async () => {
  // What could still use the folder is stopped first, and the folder goes last.
  stopAllCustomRefreshLoops()
  await stopLocalServer()
  vi.restoreAllMocks()
  await rm(root, { recursive: true, force: true })
})

/** As after each start of the app: a server that has its files, and no secret yet. */
async function startLocalServer(): Promise<void> {
  // For a restart within a test, the old server is closed before a new one opens the same folder.
  await stopLocalServer()
  // The port has to be known before the local server can be made, so HTTP listens first and looks
  // up the answer function with each request. Until that is filled in, a request gets the empty
  // reply.
  const local: { answer?: Answer } = {}
  const http = serve(async (...request) => local.answer?.(...request) ?? empty)
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  const credentials = newServerCredentials()
  const appSecret = runServerOn(root, (http.address() as AddressInfo).port)
  // The same credentials are published here and put into the launch data below. A new set for one
  // side alone would leave the two with different secrets.
  publishServerCredentials(credentials)
  const launch = { root, home: root, owner: 'tester', release: '1.2.3', appSecret, ...credentials }
  const server = await createLocalServer(launch, createAgent({}), undefined, LOCAL_INTERNET)
  local.answer = server.answer
  // close() takes no new connections but leaves open ones alone, so those are ended as well. The
  // wait is for the turns, which may still have work under way.
  stopLocalServer = async () => {
    http.close()
    http.closeAllConnections()
    await server.turns.close()
  }
}

/** Serves an address that has to be known before what it serves can be made. */
async function serveLater(name: string) {
  // The listener is looked up per request, so the caller can set it after the address is known,
  // but has to do so before anything calls that address.
  const place: { listener?: Parameters<typeof serveOnInternet>[1] } = {}
  const origin = await serveOnInternet(name, (...exchange) => place.listener?.(...exchange))
  return { origin, place }
}

/**
 * Each of the two servers needs the address of the other: the login server is made for the MCP
 * url, and the MCP server names the login origin as its issuer. Hence both addresses come first
 * and both listeners last.
 */
async function notesWithLogin() {
  const [mcp, login] = [await serveLater('notes'), await serveLater('login')]
  const url = `${mcp.origin}/mcp`
  const provider = createLoginServer(login.origin, url)
  const server = createNotesServer(url, { issuer: login.origin, ...provider })
  login.place.listener = provider.listener
  mcp.place.listener = server.listener
  return { url, loginHosts: [new URL(login.origin).host], provider }
}

test('a server with a login is connected, used, started anew, and removed without a trace', async () => {
  const { url, loginHosts, provider } = await notesWithLogin()
  const form = { label: 'My notes', url }
  const askFirst = { ok: false, code: 'confirm_login_hosts', loginHosts }
  // Without confirmed hosts the connector stops and names the login host. The empty keychain shows
  // that nothing was stored by merely asking.
  expect(await connectCustomMcp(form, deps)).toEqual(askFirst)
  expect(keychain.entries.size).toBe(0)
  expect(await connectCustomMcp({ ...form, confirmedLoginHosts: loginHosts }, deps)).toEqual({
    ok: true,
    id: ID,
    label: 'My notes',
    serverUrl: url,
    toolsOn: 1,
    toolsUnavailable: false,
  })
  // Of the two tools just the reading one starts switched on, which is the 1 in toolsOn above.
  expect(await toolsThatAreOn()).toEqual(['read_notes'])
  // The name given twice is kept once: three names go in, and slice(1) leaves add_note and
  // read_notes as the expected answer.
  const tools = ['add_note', 'add_note', 'read_notes']
  expect(await setCustomTools({ id: ID, tools })).toEqual({ ok: true, tools: tools.slice(1) })

  // Read before the restart, because the sync is expected to exchange this token for a new one.
  const first = await refreshToken()
  await startLocalServer()
  expect(await listCustomTools({ id: ID })).toMatchObject({ code: 'not_handed_over' })
  await syncCustomMcpConnections(root, () => true, deps.fetchFn)
  // The choice of tools has outlived the restart. The order is now that of the listing, not the
  // one in which they were chosen.
  expect(await toolsThatAreOn()).toEqual(['read_notes', 'add_note'])
  const second = await refreshToken()
  // The login server has dropped the token from before the restart and knows the one in the
  // keychain, so the renewed token was really stored.
  expect([
    await provider.knowsRefreshToken(first),
    await provider.knowsRefreshToken(second),
  ]).toEqual([false, true])

  // Hosts confirmed at the first connection don't count for a new login; they have to be confirmed
  // again.
  expect(await reconnectCustom({ id: ID }, deps)).toEqual(askFirst)
  const again = { id: ID, confirmedLoginHosts: loginHosts }
  expect(await reconnectCustom(again, deps)).toEqual({ ok: true })
  expect(await toolsThatAreOn()).toEqual(['read_notes', 'add_note'])

  // Has to be read before disconnecting, which empties the keychain. Afterwards there would be
  // nothing left to ask the login server about.
  const last = await refreshToken()
  expect(await disconnectCustom({ id: ID }, deps)).toEqual({ ok: true, revoked: true })
  expect(await provider.knowsRefreshToken(last)).toBe(false)
  expect(keychain.entries.size).toBe(0)
  expect(await everythingKept()).not.toMatch(/My notes|cm-|example\.com/)
  expect(await listCustomTools({ id: ID })).toMatchObject({ code: 'custom_connection_missing' })
})

test('a model gets the tools that are switched on, and the answers of the server', async () => {
  const { origin, place } = await serveLater('notes')
  const server = createNotesServer(`${origin}/mcp`, null)
  place.listener = server.listener
  await connectCustomMcp({ label: 'My Notizen ☕', url: `${origin}/mcp` }, deps)
  // The list replaces the earlier choice, so read_notes is switched off by being left out.
  await setCustomTools({ id: ID, tools: ['add_note'] })

  // Three scripted replies, used up in order: the tool call, the words after its result, and the
  // answer to the second question.
  const model = await startTestProvider([
    [
      piece({
        tool_calls: [
          {
            index: 0,
            id: 'call-1',
            function: { name: 'My_Notizen_add_note', arguments: '{"text":"Call the mill"}' },
          },
        ],
      }),
      ...finish('tool_calls'),
    ],
    [piece({ content: 'Noted.' }), ...finish('stop')],
    [piece({ content: 'I cannot.' }), ...finish('stop')],
  ])
  const values = {
    openai_base_url: model.url,
    openai_compatible_api_key: 'secret',
    planning_provider: 'openai_compatible',
    planning_model: 'test-model',
  }
  // The settings have to point to the test provider before the first question is asked.
  await askServer('/settings/', { method: 'PUT', body: { values } })
  const ask = async (more: object = {}) => {
    const body = { input: 'Remind me to call the mill', stream: true, ...more }
    return (await askServer('/responses', { method: 'POST', body })).text()
  }
  expect(await ask()).toContain('Noted.')
  // Buy flour was there from the start; the second note came through the tool call.
  expect(server.notes).toEqual(['Buy flour', 'Call the mill'])
  // The first request carries the offered tools, the second the result of the call. The label's
  // space has become an underscore and its cup sign is gone, which gives My_Notizen_add_note.
  const [first, second] = model.seen.map(({ body }) => JSON.stringify(body))
  expect(first).toContain('My_Notizen_add_note')
  expect(first).not.toContain('read_notes')
  expect(second).toContain('Added: Call the mill')

  // Holds for this one question: the connection is named by its id, and the third request to the
  // model offers no tool of it.
  const switchedOff = { disabled_connections: [{ engine: 'custom_mcp', name: ID }] }
  expect(await ask(switchedOff)).toContain('I cannot.')
  expect(JSON.stringify(model.seen[2]?.body)).not.toContain('My_Notizen_add_note')
})

test('a server that lets everybody in is connected at once', async () => {
  const { origin, place } = await serveLater('notes')
  const server = createNotesServer(`${origin}/mcp`, null, true)
  place.listener = server.listener
  expect(await connectCustomMcp({ label: 'Open', url: `${origin}/mcp` }, deps)).toMatchObject({
    ok: true,
    toolsOn: 1,
  })
  // The first look, and the session in which the tools are used.
  expect(server.sessions.size).toBe(2)
  // The server forgets its sessions while the app still holds one, so the next listing works only
  // if a new session is opened.
  server.sessions.clear()
  expect(await toolsThatAreOn()).toEqual(['read_notes'])
  // There was no login, so there is no token to revoke, and the answer says so.
  expect(await disconnectCustom({ id: ID }, deps)).toEqual({ ok: true, revoked: false })
  // The session may end a little after the answer, so the count is asked for until it is zero.
  await expect.poll(() => server.sessions.size).toBe(0)
})

test('a server that is its own login server, and gives one token for good, is served as well', async () => {
  const { origin, place } = await serveLater('notes')
  const login = createOwnLogin(origin)
  place.listener = createNotesServer(`${origin}/mcp`, login).listener
  // Even a server that is its own login server has its host confirmed.
  const confirmedLoginHosts = [new URL(origin).host]
  const form = { label: 'Own', url: `${origin}/mcp`, confirmedLoginHosts }
  expect(await connectCustomMcp(form, deps)).toMatchObject({ ok: true, toolsOn: 1 })
  expect(await refreshToken()).toBe('')
  await startLocalServer()
  // The restart took the access token from the local server, and the sync has to bring it back
  // without a refresh.
  await syncCustomMcpConnections(root, () => true, deps.fetchFn)
  expect(await toolsThatAreOn()).toEqual(['read_notes'])
  // Once the login no longer accepts the token, nothing can renew it, and the listing reports the
  // rejection.
  login.forget()
  expect(await listCustomTools({ id: ID })).toMatchObject({ code: 'token_rejected' })
})

test('a login server that writes a slash more, and reads a secret in the body alone, is taken', async () => {
  const { origin, place } = await serveLater('notes')
  place.listener = createNotesServer(`${origin}/mcp`, createEarlierLogin(origin)).listener
  const confirmedLoginHosts = [new URL(origin).host]
  const form = { label: 'Earlier', url: `${origin}/mcp`, confirmedLoginHosts }
  expect(await connectCustomMcp(form, deps)).toMatchObject({ ok: true, toolsOn: 1 })
  // Logs in a second time, so this kind of login server is tried for a new connection and for an
  // existing one.
  expect(await reconnectCustom({ id: ID, confirmedLoginHosts }, deps)).toEqual({ ok: true })
  expect(await toolsThatAreOn()).toEqual(['read_notes'])
})

const refreshToken = async () => (await readPart(root, ID, 'refresh')) ?? ''

const toolsThatAreOn = async () => {
  const answer = await listCustomTools({ id: ID })
  // Fails with the server's reason, since an empty list would look as if no tool were switched on.
  if (!answer.ok) throw new Error(answer.reason)
  return answer.tools.filter(({ allowed }) => allowed).map(({ name }) => name)
}

/** All that the local server keeps on the disk. */
async function everythingKept(): Promise<string> {
  // Goes through subfolders too and reads each file as text, whatever its kind. The line break
  // between files keeps the end of one and the start of the next from forming a match.
  const entries = await readdir(root, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile())
  const texts = files.map(({ parentPath, name }) => readFile(join(parentPath, name), 'utf8'))
  return (await Promise.all(texts)).join('\n')
}
