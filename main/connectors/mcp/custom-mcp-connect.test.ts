/*
 * Takes a custom MCP connection from the form that a person fills in to its removal, with nothing
 * real behind it. Each test gets a fresh in-memory keychain and a pretend local server, while
 * `worldOf` builds the web, its login server and a browser login that succeeds at once. Tests make
 * one of these fail or change at a chosen moment, then look at the result, the keychain, the held
 * records and the revoked tokens.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cancelCustomMcpConnects, connectCustomMcp } from './custom-mcp-connect'
import { readPart } from './custom-mcp-keychain'
import type { CustomMcpConnectDeps } from './custom-mcp-login'
import { disconnectCustom, reconnectCustom, setCustomTools } from './custom-mcp-manage'
import { stopAllCustomRefreshLoops } from './custom-mcp-refresh'
import { parseConnectRequest } from './custom-mcp-requests'
import { pretendServer, runServerOn, useMemoryKeychain, webOf } from './testing'

const ROOT = '/store'
const ID = `cm-${'e'.repeat(32)}`
const URL_ = 'https://mcp.example/'
const FORM = { label: ' Notes ', url: URL_, clientId: 'me', confirmedLoginHosts: ['mcp.example'] }

let keychain: ReturnType<typeof useMemoryKeychain>
let local: ReturnType<typeof pretendServer>
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  keychain = useMemoryKeychain()
  local = pretendServer()
  runServerOn(ROOT)
})
afterEach(() => {
  stopAllCustomRefreshLoops()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** A server that logs people in itself. `during` happens while the browser is open. */
function worldOf(during = () => {}, issuer = 'https://mcp.example') {
  const revoked: (string | null)[] = []
  const { fetchFn, asked } = webOf({
    [URL_]: new Response(null, { status: 401 }),
    'https://mcp.example/.well-known/oauth-protected-resource': {
      resource: URL_,
      authorization_servers: [issuer],
      scopes_supported: ['notes'],
    },
    [`${issuer}/.well-known/oauth-authorization-server`]: {
      issuer,
      authorization_endpoint: 'https://mcp.example/authorize',
      token_endpoint: 'https://mcp.example/token',
      revocation_endpoint: 'https://mcp.example/revoke',
      code_challenge_methods_supported: ['S256'],
      scopes_supported: ['notes', 'offline_access'],
    },
    'https://mcp.example/token': { access_token: 'a', refresh_token: 'r', expires_in: 3600 },
    'https://mcp.example/revoke': ({ body }) => {
      revoked.push(new URLSearchParams(body).get('token'))
      return 200
    },
  })
  const deps: CustomMcpConnectDeps = {
    fetchFn,
    newId: () => ID,
    checkAuthorizeUrl: async (url) => new URL(url),
    authorize: vi.fn(async () => {
      // A connect has noted its attempt number, store root and server generation by now, so a
      // change made here is first seen by the checks that follow the browser.
      during()
      return { ok: true, code: 'c', codeVerifier: 'v', redirectUri: 'http://127.0.0.1/' } as const
    }),
  }
  return { deps, asked, revoked }
}

test('a request is only taken as it should be', () => {
  const ask = (more: object) => parseConnectRequest({ label: 'a', url: URL_, ...more })
  const fields = 'The client fields are not valid.'
  const hosts = 'The confirmed login hosts are not valid.'
  // The address has 20 characters and is padded with spaces to 2049, so the limit counts the text
  // before it is trimmed.
  const refusals: readonly (readonly [object, string])[] = [
    [{ label: ' ' }, 'The label must be 1 to 128 characters.'],
    [{ label: 'a'.repeat(129) }, 'The label must be 1 to 128 characters.'],
    [{ url: ' ' }, 'A server URL is required.'],
    [{ url: URL_.padEnd(2049) }, 'A server URL is required.'],
    [{ clientId: 1 }, fields],
    [{ clientId: 'a', clientSecret: 'a'.repeat(513) }, fields],
    [{ clientSecret: 's' }, 'A client secret needs a client ID.'],
    [{ confirmedLoginHosts: ['a', 'b', 'c', 'd', 'e'] }, hosts],
    [{ confirmedLoginHosts: [''] }, hosts],
  ]
  for (const [more, reason] of refusals) expect(ask(more)).toBe(reason)
  expect(parseConnectRequest(null)).toBe('A label and a URL are required.')
  const plain = { label: 'a'.repeat(128), url: URL_ }
  // The label is 130 characters long here and passes, since its two outer spaces go before it is
  // measured. An empty client ID and a null secret count as left out.
  expect(ask({ label: ` ${plain.label} `, clientId: '', clientSecret: null })).toEqual(plain)
})

test('nothing leaves the app before it can keep what it gets', async () => {
  const { deps, asked } = worldOf()
  runServerOn(null)
  expect(await connectCustomMcp(FORM, deps)).toMatchObject({ code: 'unavailable' })
  runServerOn(ROOT)
  keychain.state.reach = () => {
    throw new Error('locked')
  }
  expect(await connectCustomMcp(FORM, deps)).toEqual({
    ok: false,
    code: 'keychain_unavailable',
    reason: 'the keychain could not be read',
  })
  keychain.state.reach = () => {}
  // The capital letters alone would pass, as `URL` makes them small. It is the other path in the
  // server's answer that does not fit what was typed.
  const moved = { ...FORM, url: 'https://MCP.example' }
  local.state.refuse = () => Response.json({ url: 'https://mcp.example/other' })
  expect(await connectCustomMcp(moved, deps)).toMatchObject({ code: 'invalid_url' })
  const detail = { error: 'refused_address', message: 'Not there.' }
  local.state.refuse = () => Response.json({ detail }, { status: 422 })
  expect(await connectCustomMcp(FORM, deps)).toEqual({
    ok: false,
    code: 'refused_address',
    reason: 'Not there.',
  })
  expect(asked).toEqual([])
})

test('a login that comes too late is given back, and nothing is kept of it', async () => {
  // In the second case the store root stays '/store', so only the server's generation can show the
  // restart.
  const late: readonly (readonly [() => void, string])[] = [
    [cancelCustomMcpConnects, 'The connection was cancelled.'],
    [
      () => runServerOn(ROOT),
      'The app switched accounts or restarted its server during the login.',
    ],
    [
      () => runServerOn('/other'),
      'The app switched accounts or restarted its server during the login.',
    ],
  ]
  for (const [during, reason] of late) {
    runServerOn(ROOT)
    const { deps, revoked } = worldOf(during)
    expect(await connectCustomMcp(FORM, deps)).toMatchObject({ ok: false, reason })
    expect(revoked).toEqual(['r'])
  }
  expect([keychain.entries.size, local.held.size]).toEqual([0, 0])

  const { deps } = worldOf()
  // The call runs up to its first `await` before it returns, so it has its attempt number when the
  // cancel comes. In the other order the cancel would miss it.
  const cancelled = connectCustomMcp(FORM, deps)
  cancelCustomMcpConnects()
  expect(await cancelled).toMatchObject({ code: 'login_failed' })
  expect(deps.authorize).not.toHaveBeenCalled()
})

test('a connection is made whole or not at all', async () => {
  let writes = 0
  keychain.state.reach = (what) => {
    if (what === 'write') writes += 1
    // From the fourth write on, `reach` throws whatever it is called for, not just for writes. So
    // the record has to go even where `undo` cannot clear the keychain.
    if (writes > 3) throw new Error('full')
  }
  const { deps, revoked } = worldOf()
  const failing = connectCustomMcp(FORM, deps)
  expect(await failing).toMatchObject({ code: 'keychain_unavailable' })
  expect([revoked, local.held.size]).toEqual([['r'], 0])
})

const connect = async (deps: CustomMcpConnectDeps) => {
  // Two of the four go on. 'write' is not marked read-only and the third name is one character too
  // long, while 128 emoji pass though they take 256 UTF-16 units, so names are not measured by
  // `length`.
  const tools = [
    { name: 'read', read_only: true },
    { name: '😀'.repeat(128), read_only: true },
    { name: 'a'.repeat(129), read_only: true },
    { name: 'write' },
  ]
  local.state.tools = tools
  expect(await connectCustomMcp(FORM, deps)).toMatchObject({ ok: true, label: 'Notes', toolsOn: 2 })
}
const allowed = () => readPart(ROOT, ID, 'tools')

test('the tools that a server takes and those that are kept stay the same', async () => {
  await connect(worldOf().deps)
  // `Array.from` calls `String` with undefined for each place, so the last list is 501 times the
  // same short name. It is refused for its length before duplicates are dropped.
  for (const tools of [undefined, [''], ['a'.repeat(129)], Array.from({ length: 501 }, String)]) {
    expect(await setCustomTools({ id: ID, tools })).toMatchObject({ code: 'invalid_request' })
  }
  expect(await setCustomTools({ id: ID, tools: ['write', 'write'] })).toEqual({
    ok: true,
    tools: ['write'],
  })
  local.state.refuse = () => new Response(null, { status: 500 })
  expect(await setCustomTools({ id: ID, tools: [] })).toMatchObject({ code: 'server_error' })
  // The refused switch to no tools must leave the earlier choice here, or the next start would
  // hand the server a list that it never took.
  expect(await allowed()).toBe('["write"]')
  // The server still answers 500, so this code shows that the id is checked before the server is
  // asked.
  expect(await setCustomTools({ id: 'cm-1', tools: [] })).toMatchObject({ code: 'invalid_request' })
})

test('tools that cannot be listed stay off, and the connection stands', async () => {
  local.state.refuse = (_method, path) =>
    path.endsWith('/tools') ? new Response(null, { status: 502 }) : null
  expect(await connectCustomMcp(FORM, worldOf().deps)).toMatchObject({
    ok: true,
    toolsOn: 0,
    toolsUnavailable: true,
  })
  // This is the empty list that `store` wrote; the listing failed before a switch could replace
  // it.
  expect(await allowed()).toBe('[]')
})

test('a new login is only for the connection and the login server that were there', async () => {
  await connect(worldOf().deps)
  const again = { id: ID, confirmedLoginHosts: ['mcp.example'] }
  const elsewhere = worldOf(() => {}, 'https://thief.example')
  expect(await reconnectCustom(again, elsewhere.deps)).toMatchObject({
    code: 'login_server_changed',
  })
  // The record vanishes while the browser is open, so the new login has nowhere to go and is
  // revoked.
  const removed = worldOf(() => local.held.clear())
  expect(await reconnectCustom(again, removed.deps)).toMatchObject({
    code: 'custom_connection_missing',
  })
  expect(removed.revoked).toEqual(['r'])
})

test('a client that was not registered to stay logged in does not ask for it', async () => {
  const { deps } = worldOf()
  await connect(deps)
  await reconnectCustom({ id: ID, confirmedLoginHosts: ['mcp.example'] }, deps)
  // One entry for the first login and one for the second. The server offers offline_access, yet
  // neither asks for it, as the client ID came from the form.
  const asked = vi.mocked(deps.authorize).mock.calls.map(([{ scopes }]) => scopes)
  expect(asked).toEqual([['notes'], ['notes']])
})

test('a locked keychain keeps the whole connection, which can be removed later', async () => {
  const { deps } = worldOf()
  await connect(deps)
  keychain.state.reach = (what) => {
    if (what === 'remove') throw new Error('locked')
  }
  expect(await disconnectCustom({ id: ID }, deps)).toMatchObject({ code: 'keychain_unavailable' })
  // The record stays as long as the keychain still holds parts of the connection.
  expect(local.held.size).toBe(1)
  keychain.state.reach = () => {}
  // Now it is the other way round: the record is gone and the keychain still full. Removal counts
  // that as success and clears the rest.
  local.held.clear()
  expect(await disconnectCustom({ id: ID }, deps)).toEqual({ ok: true, revoked: true })
  expect(keychain.entries.size).toBe(0)
})
