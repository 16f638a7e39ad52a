/*
 * Runs refresh loops, the connection lock and the hand-over after a server start against a memory
 * keychain, a pretend local server and a login server that rotates refresh tokens. Time is faked,
 * so tests move the clock and then look at `local.held` for what the server was given, at the
 * keychain for what was stored, and at `notices` for what the person was told. Failures are
 * injected through `login.state.next`, `local.state.refuse` and `keychain.state.reach`. Loops live
 * in module state, so they are stopped after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../../shared/json'
import * as ipc from '../../system/ipc'
import { syncCustomMcpConnections, writeToolSwitch } from './custom-mcp-held'
import { listConnectionIds, readPart, writePart } from './custom-mcp-keychain'
import {
  startRefreshLoop,
  stopAllCustomRefreshLoops,
  stopRefreshLoop,
  withConnectionLock,
} from './custom-mcp-refresh'
import type { GuardedRequest } from './guarded-fetch'
import { pretendServer, runServerOn, useMemoryKeychain, webOf } from './testing'

/**
 * Holds the very character that separates the fields of account names and loop keys.
 */
const ROOT = '/a|b'
const ID = `cm-${'1'.repeat(32)}`
const TOKEN_URL = 'https://login.example/token'
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const SETTINGS = {
  serverUrl: 'https://mcp.example/',
  label: 'Notes',
  resource: 'https://mcp.example/',
  authorizationServer: {
    issuer: 'https://login.example',
    authorizationEndpoint: 'https://login.example/authorize',
    tokenEndpoint: TOKEN_URL,
    revocationEndpoint: 'https://login.example/revoke',
  },
  clientId: 'me',
  authMethod: 'none',
}
/**
 * The login part of `SETTINGS` under the names that the local server uses.
 */
const LOGIN_FIELDS = {
  resource: 'https://mcp.example/',
  authorization_endpoint: 'https://login.example/authorize',
  token_endpoint: TOKEN_URL,
  revocation_endpoint: 'https://login.example/revoke',
  client_id: 'me',
}

let keychain: ReturnType<typeof useMemoryKeychain>
let local: ReturnType<typeof pretendServer>
let notices: unknown[]

beforeEach(async () => {
  // A fixed start lets expected times be written out, such as one hour later in the hand-over
  // test.
  vi.useFakeTimers({ now: Date.parse('2030-01-01') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  notices = []
  vi.spyOn(ipc, 'push').mockImplementation((...[, notice]) => {
    notices.push(notice)
  })
  keychain = useMemoryKeychain()
  local = pretendServer()
  runServerOn(ROOT)
  await connection(ID, { refresh: 'r0' })
})
afterEach(() => {
  // Stopped while the fake timers are still in place, since they are what `clearTimeout` must
  // reach.
  stopAllCustomRefreshLoops()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function connection(id: string, parts: Readonly<Record<string, string>>, login = true) {
  const { serverUrl, label } = SETTINGS
  // The server knows the connection but holds nothing for it yet. Without this entry it would
  // count as missing.
  local.held.set(id, {})
  const settings = JSON.stringify(login ? SETTINGS : { serverUrl, label })
  // `parts` comes last, so a test can replace the settings or tools given here.
  for (const [part, value] of Object.entries({ settings, tools: '["read"]', ...parts })) {
    await writePart(ROOT, id, part as 'settings', value)
  }
}

/** Hands out a new refresh token each time, and ends the login when an old one comes again. */
function rotatingLogin(lifetime = 3600) {
  // `asked` counts refused requests too. A status from `next` is answered in place of a token,
  // while null lets the request through.
  const state = { asked: 0, revoked: '', isEnded: false, next: (): number | null => null }
  let current = 'r0'
  const formOf = ({ body }: GuardedRequest) => new URLSearchParams(body)
  const { fetchFn } = webOf({
    [TOKEN_URL]: (request) => {
      state.asked += 1
      const refused = state.next()
      // Comes before the token is compared or replaced, so a refused request leaves the current
      // refresh token valid.
      if (refused !== null) return refused
      if (formOf(request).get('refresh_token') !== current) state.isEnded = true
      if (state.isEnded) return Response.json({ error: 'invalid_grant' }, { status: 400 })
      current = `r${state.asked}`
      return { access_token: `a${state.asked}`, refresh_token: current, expires_in: lifetime }
    },
    'https://login.example/revoke': (request) => {
      state.revoked = formOf(request).get('token') ?? ''
      return 200
    },
  })
  return { state, fetchFn }
}

/** How long it took until the login server was asked once more. */
async function timeOfNext({ state }: ReturnType<typeof rotatingLogin>): Promise<number> {
  const [before, start] = [state.asked, Date.now()]
  // The clock moves in steps of five seconds, so a wait is measured only to a multiple of that.
  while (state.asked === before) await vi.advanceTimersByTimeAsync(5000)
  return Date.now() - start
}

test('a token is refreshed a little before it ends, and at the latest after a day', async () => {
  const login = rotatingLogin()
  const firstAfter = async (expiresAt: number | undefined) => {
    startRefreshLoop(ROOT, ID, expiresAt, login.fetchFn)
    return timeOfNext(login)
  }
  // One hour less the lead of five minutes.
  expect(await firstAfter(Date.now() + HOUR)).toBe(55 * MINUTE)
  expect(local.held.get(ID)).toEqual({
    access_token: 'a1',
    expires_at: new Date(Date.now() + HOUR).toISOString(),
  })
  expect(await readPart(ROOT, ID, 'refresh')).toBe('r1')
  // Two minutes less the lead is already past, so the shortest delay of 30 seconds applies. An
  // unknown end gives half an hour, and a year is cut to one day.
  expect(await firstAfter(Date.now() + 2 * MINUTE)).toBe(30_000)
  expect(await firstAfter(undefined)).toBe(30 * MINUTE)
  expect(await firstAfter(Date.now() + 365 * 24 * HOUR)).toBe(24 * HOUR)
})

test('failures are tried again ever later, until the login is refused for good', async () => {
  const login = rotatingLogin()
  login.state.next = () => 503
  startRefreshLoop(ROOT, ID, Date.now(), login.fetchFn)
  const waits: number[] = []
  for (let count = 0; count < 5; count += 1) waits.push(await timeOfNext(login))
  // The first wait is the shortest delay for a token that ends now. The others follow the retry
  // list, whose last step repeats.
  expect(waits).toEqual([30_000, MINUTE, 5 * MINUTE, 15 * MINUTE, 15 * MINUTE])

  login.state.next = () => null
  await timeOfNext(login)
  login.state.next = () => 503
  await timeOfNext(login)
  // The success in between set the count of failures back to zero, so the list starts over at one
  // minute.
  expect(await timeOfNext(login)).toBe(MINUTE)
  expect(notices).toEqual([])

  login.state.next = () => 401
  await timeOfNext(login)
  await vi.advanceTimersByTimeAsync(24 * HOUR)
  // Five failures, one success, two more failures and the final 401. The day that passes
  // afterwards adds no request.
  expect(login.state.asked).toBe(9)
  expect(notices).toEqual([{ engine: 'Notes', name: ID, accountEmail: '', permanent: true }])
})

test('a loop ends with its server, its stop, or its connection', async () => {
  const login = rotatingLogin()
  const start = () => startRefreshLoop(ROOT, ID, Date.now(), login.fetchFn)
  start()
  // The same store, but another run of the server: the loop belongs to the earlier run and must
  // not ask for a token.
  runServerOn(ROOT)
  await vi.advanceTimersByTimeAsync(HOUR)
  start()
  runServerOn('/another')
  await vi.advanceTimersByTimeAsync(HOUR)
  runServerOn(ROOT)
  start()
  stopRefreshLoop(ROOT, ID)
  await vi.advanceTimersByTimeAsync(HOUR)
  expect(login.state.asked).toBe(0)

  start()
  // The token is refreshed first, hence one request. Only handing it over shows that the
  // connection is gone, and then its keychain entries are cleared.
  local.held.delete(ID)
  await vi.advanceTimersByTimeAsync(HOUR)
  expect(login.state.asked).toBe(1)
  expect(keychain.entries.size).toBe(0)
})

test('tasks of one connection take turns, and a failed one holds nobody up', async () => {
  const order: string[] = []
  const step = (name: string, ms: number) => async () => {
    await new Promise((resolve) => setTimeout(resolve, ms))
    order.push(name)
    if (name === 'first') throw new Error(name)
  }
  const first = withConnectionLock(ROOT, ID, step('first', 100))
  const second = withConnectionLock(ROOT, ID, step('second', 10))
  const other = withConnectionLock(ROOT, 'other', step('other', 1))
  // Attached before the clock moves, so the rejection already has a handler when it comes.
  const failed = expect(first).rejects.toThrow('first')
  await vi.advanceTimersByTimeAsync(200)
  await Promise.all([failed, second, other])
  // 'other' has a lock of its own and ends after 1 ms. 'second' is quicker than 'first' but begins
  // only at 100 ms, and ends at 110.
  expect(order).toEqual(['other', 'first', 'second'])
})

// --- After a start of the server -------------------------------------------------------------

const sync = (fetchFn = rotatingLogin().fetchFn) =>
  syncCustomMcpConnections(ROOT, () => true, fetchFn)

test('a new server is handed everything, each connection by its own means', async () => {
  const [open, kept, expired, broken] = ['2', '3', '4', '5'].map(
    (digit) => `cm-${digit.repeat(32)}`,
  )
  if (!open || !kept || !expired || !broken) throw new Error('four ids')
  // In turn: no login at all, an access token without an end, one that ends at this very moment,
  // and a tool list with a number in it, for which nothing is handed over.
  await connection(open, {}, false)
  await connection(kept, { access: '{"accessToken":"k","expiresAt":null}' })
  await connection(expired, { access: `{"accessToken":"k","expiresAt":${Date.now()}}` })
  await connection(broken, { tools: '["read",1]' })
  await sync()
  const common = { server_url: 'https://mcp.example/', label: 'Notes', allowed_tools: ['read'] }
  expect(Object.fromEntries(local.held)).toEqual({
    [ID]: {
      ...common,
      ...LOGIN_FIELDS,
      access_token: 'a1',
      expires_at: '2030-01-01T01:00:00.000Z',
    },
    [open]: common,
    [kept]: { ...common, ...LOGIN_FIELDS, access_token: 'k' },
    // So the server asks for a new login.
    [expired]: { ...common, ...LOGIN_FIELDS, access_token: '' },
    [broken]: {},
  })
  expect(notices).toMatchObject([{ name: expired }])
})

test('only a connection that the server surely lost is cleared away, and logged out', async () => {
  const login = rotatingLogin()
  const [lost, skipped] = [`cm-${'6'.repeat(32)}`, `cm-${'7'.repeat(32)}`]
  await connection(lost, { refresh: 'old' })
  await connection(skipped, { refresh: 'r' })
  local.held.delete(lost)
  // The list leaves out `skipped`, although the server still holds it. Missing from the list is
  // therefore not enough to clear a connection; `lost` is missing from both.
  local.state.refuse = (_method, path) =>
    path === '' ? Response.json([{ engine: 'custom_mcp', name: ID }]) : null
  await sync(login.fetchFn)
  expect(await listConnectionIds(ROOT)).toEqual([ID, skipped])
  expect(login.state.revoked).toBe('old')
})

test('a server that stumbles is tried again, and costs nobody a login', async () => {
  let isDown = true
  local.state.refuse = () => (isDown ? new Response(null, { status: 500 }) : null)
  const before = keychain.entries.size
  await sync()
  await vi.advanceTimersByTimeAsync(5000)
  expect(local.held.get(ID)).toEqual({})
  isDown = false
  // Up again after 5 seconds, yet nothing is handed over by second 19. The attempt that succeeds
  // comes at second 20.
  await vi.advanceTimersByTimeAsync(14_000)
  expect(local.held.get(ID)).toEqual({})
  await vi.advanceTimersByTimeAsync(1000)
  expect(local.held.get(ID)).toMatchObject({ access_token: 'a1' })
  expect(keychain.entries.size).toBe(before)
})

test('tools that are switched during a hand-over keep their new state', async () => {
  const login = rotatingLogin()
  const switches: Promise<void>[] = []
  login.state.next = () => {
    // Switches the tools in the middle of the token request, after the hand-over has begun.
    switches.push(writeToolSwitch(ROOT, ID, ['write']))
    return null
  }
  await sync(login.fetchFn)
  await Promise.all(switches)
  expect(local.held.get(ID)).toMatchObject({ access_token: 'a1' })
  // The old list must not be handed over, since the keychain holds the new one by then.
  expect(local.held.get(ID)).not.toHaveProperty('allowed_tools')
  expect(await readPart(ROOT, ID, 'tools')).toBe('["write"]')
})

test('through a thousand hours of trouble no refresh token is lost or used twice', async () => {
  let seed = 7
  const chance = (share: number) => {
    // A fixed seed makes each run meet the same troubles. The product stays below 2^53, so the
    // arithmetic is exact; the first value is 337897 / 2147483647, about 0.00016.
    seed = (seed * 48_271) % 2_147_483_647
    return seed / 2_147_483_647 < share
  }
  // Tokens of two hours are renewed after 115 minutes, which makes about 521 refreshes in 1000
  // hours.
  const login = rotatingLogin(2 * 3600)
  login.state.next = () => (chance(0.1) ? 503 : null)
  keychain.state.reach = () => {
    if (chance(0.01)) throw new Error('locked')
  }
  local.state.refuse = () => (chance(0.1) ? new Response(null, { status: 500 }) : null)
  let run = {}
  const start = () => {
    runServerOn(ROOT)
    // A new object marks each start, so a hand-over from an earlier start finds that its run is
    // over.
    const mine = (run = {})
    void syncCustomMcpConnections(ROOT, () => run === mine, login.fetchFn)
  }
  start()
  let withoutToken = 0
  for (let hour = 0; hour < 1000; hour += 1) {
    if (chance(0.05)) start()
    await vi.advanceTimersByTimeAsync(HOUR)
    const { expires_at: end } = local.held.get(ID) as JsonRecord & { readonly expires_at?: string }
    // Counts the hours at whose end the server holds no token that is still valid.
    if (end === undefined || Date.parse(end) <= Date.now()) withoutToken += 1
  }
  // One reused or outdated refresh token would have set this for good.
  expect(login.state.isEnded).toBe(false)
  expect(notices).toEqual([])
  expect(login.state.asked).toBeGreaterThan(500)
  expect(withoutToken).toBeLessThan(10)
})
