import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OAuthRefreshError } from '../../../shared/ipc-records'
import type { JsonRecord } from '../../../shared/json'
import type { AskServer } from '../server-requests'
import { openGrants } from './grants'
import { refreshRequest } from './refresh-request'
import { oauthConnect } from './oauth-service'
import { startOrphanRefreshLoops } from './resume-refresh'
import { browse, CLIENT, startIdentityServer } from './testing'
import {
  hasRefreshLoop,
  refreshAccessTokenNow,
  refreshAfterSleep,
  type RefreshedConnection,
  refreshesSettled,
  type RefreshWorld,
  revokedConnections,
  startRefreshLoop,
  stopAllRefreshLoops,
} from './token-refresh'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const ANN = 'ann@example.com'
const PATH = '/connectors/connections/notion/Work'

// Only the clock and the intervals are faked. The loops tick when a test advances time, while
// sockets, promises and setTimeout go on by themselves.
beforeEach(() => {
  // What the network needs to wait for stays real.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
// The loops and the set of revoked accounts belong to the module and would leak into the next
// test. The loops stop first, while the faked clearInterval that knows their timers is still in
// place.
afterEach(() => {
  stopAllRefreshLoops()
  revokedConnections.clear()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** All that surrounds the loops, each part of which can fail. */
function surroundings(tokenUrl: string) {
  // Stands for the connection as the server stores it. A delivery is merged into this object, so a
  // test sees an access token or a status here only if it arrived.
  const fields: Record<string, unknown> = { account_email: ANN, expires_at: '' }
  const keychain = new Map<string, string>()
  const notices: OAuthRefreshError[] = []
  // The closures below read this at each call, so a test can change a condition in the middle of a
  // running loop.
  const state = {
    store: '/data/ann' as string | null,
    deliveryStatus: 200,
    isKeychainLocked: false,
    /** What stands between the app and the service. */
    send: (url: string, request: RequestInit): Promise<Response> => fetch(url, request),
  }
  const ask: AskServer = async (path, { method = 'GET', body } = {}) => {
    if (path.endsWith('/credentials')) {
      return Response.json({ client_id: CLIENT.clientId, client_secret: CLIENT.clientSecret })
    }
    if (path.startsWith('/connectors/specs')) {
      return Response.json({ form: { methods: [{ id: 'mcp', oauth: { token_url: tokenUrl } }] } })
    }
    if (path === PATH) return Response.json({ method: 'mcp', fields })
    if (method === 'GET') return Response.json([{ engine: 'notion', name: 'Work' }])
    // A PATCH falls through to here. Only status 200 stores the body; a 404, which the loop
    // accepts as done, leaves the fields untouched.
    if (state.deliveryStatus === 200) Object.assign(fields, body)
    return new Response(null, { status: state.deliveryStatus })
  }
  // Each call opens new grants over the same map, so what was stored outlives them, as it does
  // when the app restarts.
  const openKeychain = () =>
    openGrants({
      get: async (_, account) => {
        if (state.isKeychainLocked) throw new Error('locked')
        return keychain.get(account) ?? null
      },
      set: async (_, account, token) => {
        if (state.isKeychainLocked) throw new Error('locked')
        keychain.set(account, token)
      },
      remove: async (_, account) => void keychain.delete(account),
    })
  const world: RefreshWorld = {
    ask,
    servedStore: () => state.store,
    grants: openKeychain(),
    // Looks up `state.send` at the time of the request. Passing the function itself would pin the
    // first one, and later replacements would have no effect.
    send: (url, request) => state.send(url, request),
    notify: (notice) => notices.push(notice),
  }
  return { fields, keychain, notices, state, world, openKeychain }
}

const settled = () => refreshesSettled('notion', ANN)

/** The app's own timers run, and everything that they began comes to its end. */
async function pass(ms: number): Promise<void> {
  // Moves in steps of one tick at most: 12 minutes become 5, 5 and 2. In a single jump, ticks
  // would pile up in the queue and each would read the clock as it stands at the end.
  for (let left = ms; left > 0; left -= 5 * MINUTE) {
    vi.advanceTimersByTime(Math.min(left, 5 * MINUTE))
    await settled()
  }
}

test('through ten days of trouble no refresh token is lost or used twice', async () => {
  const identity = await startIdentityServer()
  const tokenUrl = `${identity.origin}/token`
  const around = surroundings(tokenUrl)
  const { fields, keychain, state, notices } = around
  let { world } = around

  // Gets a real grant from the identity server, then puts both halves where the app would: the
  // refresh token into the keychain, the access token and its expiry into the connection. It reads
  // `world` when called, since a restart replaces it.
  async function signIn(): Promise<void> {
    const options = { authUrl: `${identity.origin}/auth`, tokenUrl, ...CLIENT }
    const scopes = ['openid', 'email', 'offline_access']
    const extraAuthParams = { prompt: 'consent' }
    const tokens = await oauthConnect({ ...options, scopes, extraAuthParams }, browse)
    if (!tokens.ok) throw new Error(tokens.reason)
    await world.grants.replace('notion', ANN, tokens.refresh_token ?? null)
    fields['access_token'] = tokens.access_token
    fields['expires_at'] = new Date(Date.now() + HOUR).toISOString()
  }
  const resume = () =>
    startOrphanRefreshLoops({
      ask: world.ask,
      servedStore: world.servedStore,
      grants: world.grants,
      start: (connection) => startRefreshLoop(connection, world),
    })
  // Asks the identity server itself whether it takes the access token, so a wrong expiry on the
  // app's side can't hide a dead token.
  const works = async () =>
    (
      await fetch(`${identity.origin}/me`, {
        headers: { Authorization: `Bearer ${String(fields['access_token'])}` },
      })
    ).status === 200

  // Each trouble puts back what it changed before it returns, because the pause that follows must
  // be enough for the loops to recover.
  const troubles: readonly (() => Promise<void>)[] = [
    /** The server is away, and for a while another account's stands in its place. */
    async () => {
      // With no store, or with one other than the loop began with, a renewal gives up before it
      // reads the grant. Nothing is redeemed, and it doesn't count as a failure.
      state.store = null
      await pass(HOUR)
      state.store = '/data/ben'
      await pass(HOUR)
      state.store = '/data/ann'
    },
    /** The network is away. */
    async () => {
      const { send } = state
      state.send = () => Promise.reject(new TypeError('fetch failed'))
      await pass(HOUR)
      state.send = send
    },
    /** The server takes no tokens, though it runs. */
    async () => {
      // The service has already handed out new tokens when the delivery fails. The successor is in
      // the keychain by then, and the loop's expiry stays as it was, so the next tick redeems that
      // successor.
      state.deliveryStatus = 500
      await pass(HOUR)
      state.deliveryStatus = 200
    },
    async () => {
      state.isKeychainLocked = true
      await pass(2 * HOUR)
      state.isKeychainLocked = false
      await pass(HOUR)
    },
    /** The machine sleeps: time passes, timers don't. */
    async () => {
      // Moving the system time fires no interval. The next tick then finds a clock nine hours on,
      // far past the expiry.
      vi.setSystemTime(Date.now() + 9 * HOUR)
      refreshAfterSleep()
    },
    /** Everybody wants a token at once, and the service takes its time. */
    async () => {
      const { send } = state
      // The delay comes after the service has answered: the old token is spent there while the app
      // doesn't know it yet. A second renewal that didn't wait would send the same token again.
      state.send = async (url, request) => {
        const answer = await send(url, request)
        await new Promise((resolve) => setTimeout(resolve, 20))
        return answer
      }
      // Both are asked for before either is awaited. The queue runs them in turn, so the second
      // reads the grant that the first one stored, and both get a token.
      const both = [refreshAccessTokenNow('notion', ANN), refreshAccessTokenNow('notion', ANN)]
      await pass(HOUR)
      expect(await Promise.all(both)).not.toContain(null)
      state.send = send
    },
    /** The app ends and starts again. */
    async () => {
      stopAllRefreshLoops()
      // Stopping a loop doesn't stop a renewal under way. It has to store its successor before the
      // new grants read the keychain, or they would start with a spent token.
      await settled()
      world = { ...world, grants: around.openKeychain() }
      await resume()
    },
    /** The person signs in again while a token is being renewed. */
    async () => {
      // Left running on purpose. Should its answer come after the grant was replaced, `take` drops
      // it, and the connection keeps the tokens of the new sign-in.
      const renewal = refreshAccessTokenNow('notion', ANN)
      await signIn()
      await renewal
      stopAllRefreshLoops()
      await resume()
    },
  ]

  await signIn()
  await resume()
  // Each trouble meets each pause.
  for (let round = 0; round < troubles.length * 5; round += 1) {
    // Eight troubles and five pauses share no factor, so forty rounds meet each pair once. Round
    // 8, for example, is the first trouble again, now with a pause of four hours.
    await troubles[round % troubles.length]?.()
    await pass((1 + (round % 5)) * HOUR)
    expect(await works(), `round ${round}`).toBe(true)
  }
  expect(identity.refusals).toEqual([])
  expect(keychain.size).toBe(1)
  // Passing notices are expected here, since some outages last longer than three failures. A
  // permanent one would mean that a grant was lost.
  expect(notices.filter(({ permanent }) => permanent)).toEqual([])
  expect(hasRefreshLoop('notion', ANN)).toBe(true)
})

/** A loop whose token runs out now, and a service that says what the test wants. */
async function loopWith(
  answer: () => Response | Promise<Response>,
  { refreshTokenOptional = false, token = 'old' } = {},
) {
  const around = surroundings('https://service.test/token')
  const { state, world, keychain } = around
  // An empty token leaves the keychain without an entry, and the loop then takes the path for a
  // missing grant.
  if (token) keychain.set(ANN, token)
  const asked = vi.fn()
  state.send = async (_, request) => {
    // Noted before the answer is made, so a request whose answer throws is counted as well.
    asked(request.body instanceof URLSearchParams && request.body.get('refresh_token'))
    return answer()
  }
  const connection = { engine: 'notion', name: 'Work', accountEmail: ANN, refreshTokenOptional }
  // An expiry of now lies within the 30-minute window, so the tick that `startRefreshLoop` makes
  // at once already renews. That renewal may still be running when this function returns.
  const expiresAt = new Date().toISOString()
  startRefreshLoop({ ...connection, expiresAt, tokenUrl: 'https://service.test/token' }, world)
  return { ...around, asked }
}

// The third case comes with status 200: the refusal is only in the body.
test.each([
  [401, {}],
  [400, { error: 'invalid_grant' }],
  [200, { ok: false, error: 'token_revoked' }],
])('a grant that ended (%i %j) asks for a new sign-in', async (status, body) => {
  const { fields, notices } = await loopWith(() => Response.json(body, { status }))
  await settled()
  // The status is delivered before the notice goes out and the loop stops. Had the delivery
  // failed, the loop would live on and try again.
  expect(fields['status']).toBe('needs_reconnect')
  const notice = { engine: 'notion', name: 'Work', accountEmail: ANN, permanent: true }
  expect(notices).toEqual([notice])
  expect(hasRefreshLoop('notion', ANN)).toBe(false)
})

test('a run of failures is told once, and the next run again', async () => {
  let isWell = false
  // A lifetime of 60 seconds is shorter than the window, so each later tick is due again and the
  // second run of failures can begin at once.
  const tokens = { access_token: 'new', refresh_token: 'next', expires_in: 60 }
  const { notices, asked, fields, keychain } = await loopWith(() =>
    isWell ? Response.json(tokens) : new Response('busy', { status: 503 }),
  )
  // The attempts at 0, 5 and 10 minutes make three failures and bring the notice. Those up to
  // minute 30 add none, as the loop remembers that it has told.
  await pass(30 * MINUTE)
  expect(notices).toMatchObject([{ permanent: false }])
  isWell = true
  await pass(5 * MINUTE)
  expect([fields['access_token'], keychain.get(ANN)]).toEqual(['new', 'next'])
  isWell = false
  // The success in between set the count back to zero, so three more failures are needed for the
  // second notice.
  await pass(30 * MINUTE)
  expect(notices).toHaveLength(2)
  expect(asked).toHaveBeenLastCalledWith('next')
})

test('a token that cannot be delivered is renewed again, and the person hears of it', async () => {
  const renewed = () => Response.json({ access_token: 'new' })
  const { state, notices, asked } = await loopWith(renewed)
  state.deliveryStatus = 500
  // Each failed delivery leaves the old expiry, so the token is renewed at 0, 5 and 10 minutes,
  // and the third failure is told.
  await pass(10 * MINUTE)
  expect(notices).toHaveLength(1)
  // The connection was deleted meanwhile: that is no failure.
  state.deliveryStatus = 404
  // At minute 15 the 404 counts as delivered and the expiry moves to minute 75. The window opens
  // 30 minutes earlier, at 45: no request up to minute 40, one at 45.
  await pass(5 * MINUTE)
  const before = asked.mock.calls.length
  // Without a lifetime in the answer, a token counts for an hour.
  await pass(25 * MINUTE)
  expect(asked).toHaveBeenCalledTimes(before)
  await pass(5 * MINUTE)
  expect(asked).toHaveBeenCalledTimes(before + 1)
})

test('a token that was renewed by a clock that was ahead is renewed again in time', async () => {
  const { asked } = await loopWith(() => Response.json({ access_token: 'new', expires_in: 3600 }))
  await settled()
  // The expiry now seems ten hours away, and by that alone the next renewal would come nine and a
  // half hours later. The loop sees that the clock shows less than when the expiry was noted, and
  // renews at the next tick.
  vi.setSystemTime(Date.now() - 9 * HOUR)
  await pass(5 * MINUTE)
  expect(asked).toHaveBeenCalledTimes(2)
  await pass(25 * MINUTE)
  expect(asked).toHaveBeenCalledTimes(2)
  await pass(5 * MINUTE)
  expect(asked).toHaveBeenCalledTimes(3)
})

test('a request without an answer is sent again at once', async () => {
  const answer = vi.fn(() => Response.json({ access_token: 'new' }))
  answer.mockImplementationOnce(() => {
    throw new TypeError('fetch failed')
  })
  const { asked, fields, notices } = await loopWith(answer)
  await settled()
  // Both requests carry the same token and belong to one renewal: no time was advanced between
  // them, so no second tick took part.
  expect(asked.mock.calls).toEqual([['old'], ['old']])
  expect([fields['access_token'], notices]).toEqual(['new', []])
})

test.each(['disconnect', 'new sign-in'])(
  'a renewal that ends after a %s changes nothing',
  async (event) => {
    let answer: (response: Response) => void = () => {}
    const answered = new Promise<Response>((resolve) => {
      answer = resolve
    })
    const { asked, fields, keychain, world } = await loopWith(() => answered)
    // The request must be out before the grant changes, else the renewal would start from the new
    // state and nothing would be late.
    await vi.waitFor(() => expect(asked).toHaveBeenCalled())
    const isGone = event === 'disconnect'
    if (isGone) revokedConnections.add(`notion:${ANN}`)
    // Goes past the queue on purpose. Through `betweenRefreshes` it would wait for the very
    // renewal that the test holds open.
    await world.grants.replace('notion', ANN, isGone ? null : 'of the new one')
    answer(Response.json({ access_token: 'late', refresh_token: 'late' }))
    await settled()
    expect(keychain.get(ANN)).toBe(isGone ? undefined : 'of the new one')
    expect(fields).not.toHaveProperty('access_token')
  },
)

test('a service that gave no refresh token lasts as long as its first token', async () => {
  const options = { refreshTokenOptional: true, token: '' }
  const { asked, fields, notices } = await loopWith(() => new Response(), options)
  // A keychain can read as empty for a while, and several may ask at once.
  for (const _ of [1, 2, 3]) expect(await refreshAccessTokenNow('notion', ANN)).toBeNull()
  await pass(5 * MINUTE)
  expect(fields).not.toHaveProperty('status')
  // The ticks at 5 and 10 minutes are the second and third miss, and the third ends the connection
  // without a request to the service.
  await pass(5 * MINUTE)
  expect(fields['status']).toBe('needs_reconnect')
  expect([asked.mock.calls, notices.length]).toEqual([[], 1])
})

test('who disconnected an account in one organisation has to reconnect it in the other', async () => {
  const { fields, notices, state, world } = surroundings('https://service.test/token')
  const enter = async () => {
    stopAllRefreshLoops()
    fields['expires_at'] = new Date(Date.now() + HOUR).toISOString()
    const start = (connection: RefreshedConnection) => startRefreshLoop(connection, world)
    await startOrphanRefreshLoops({ ...world, start })
  }
  // A keychain that cannot be read may still hold the login.
  state.isKeychainLocked = true
  await enter()
  // The window opens at minute 30, and the reads at 30, 35 and 40 fail. That makes the passing
  // notice; a read that throws doesn't count as a missing token, so the connection isn't ended.
  await pass(2 * HOUR)
  expect(fields).not.toHaveProperty('status')
  expect(notices).toMatchObject([{ permanent: false }])

  state.isKeychainLocked = false
  await enter()
  // From minute 30 on the ticks find no grant, but before the expiry that isn't counted: the
  // access token still works.
  await pass(HOUR - 5 * MINUTE)
  expect(fields).not.toHaveProperty('status')
  // The misses at 60, 65 and 70 minutes are the three that end the connection.
  await pass(20 * MINUTE)
  expect(fields['status']).toBe('needs_reconnect')
  expect(notices.slice(1)).toMatchObject([{ permanent: true }])
})

test('the client shows itself as the service wants it', () => {
  const renewal = { tokenUrl: '', refreshToken: 'r', client: { clientId: 'a', clientSecret: '' } }
  const sent = (more: object) => {
    const { headers, body } = refreshRequest({ ...renewal, ...more })
    return [headers.Authorization, Object.fromEntries(body)]
  }
  const grant = { grant_type: 'refresh_token', refresh_token: 'r' }
  expect(sent({})).toEqual([undefined, { ...grant, client_id: 'a' }])
  const client = { clientId: 'a', clientSecret: 'b' }
  expect(sent({ client })).toEqual([undefined, { ...grant, client_id: 'a', client_secret: 'b' }])
  // With `basic`, id and secret move into the header together, and the body keeps only the grant.
  expect(sent({ client, tokenAuthStyle: 'basic' })).toEqual([`Basic ${btoa('a:b')}`, grant])
})

// The first record changes the stored connection, with `method` taken out of it, and the second
// changes the sign-in block of its spec. Each case after the first breaks one condition.
test.each<[string, JsonRecord, JsonRecord, boolean]>([
  ['is well', {}, { engine: 'notion' }, true],
  ['has its own sign-in', { method: 'api_key' }, {}, false],
  ['waits for a new sign-in', { status: 'needs_reconnect' }, {}, false],
  ['has no account', { account_email: '' }, {}, false],
  ['never renews', {}, { supports_refresh: false }, false],
])(
  'after a start, a connection that %s',
  async (_, { method = 'mcp', ...more }, block, isResumed) => {
    const fields = { account_email: ANN, expires_at: new Date().toISOString(), ...more }
    const { world, keychain } = surroundings('')
    // With a token present, a connection that isn't resumed was turned down for the reason its
    // case names.
    keychain.set(ANN, 'token')
    const oauth = { token_url: 'https://service.test/token', ...block }
    // A spy in place of the real start: the test is about which connections are chosen, and no
    // loop or timer comes into being.
    const start = vi.fn()
    await startOrphanRefreshLoops({
      servedStore: world.servedStore,
      grants: world.grants,
      start,
      ask: async (path) => {
        if (path.includes('specs')) {
          return Response.json({ form: { methods: [{ id: 'mcp', oauth }] } })
        }
        return Response.json(
          path === PATH ? { method, fields } : [{ engine: 'notion', name: 'Work' }],
        )
      },
    })
    expect(start).toHaveBeenCalledTimes(isResumed ? 1 : 0)
  },
)
