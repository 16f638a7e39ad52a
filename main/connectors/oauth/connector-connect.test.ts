import { expect, test, vi } from 'vitest'
import { asText, type JsonRecord } from '../../../shared/json'
import type { AskServer } from '../server-requests'
import { connectBuiltIn, type ConnectWorld, filterExtraFields } from './connector-connect'
import { revokeConnection } from './connector-revoke'
import { openGrants } from './grants'
import { fetchAccountIdentity } from './oauth-identity'
import { oauthConnect } from './oauth-service'
import { hasRefreshLoop, stopAllRefreshLoops } from './token-refresh'
import { browse, CLIENT, startIdentityServer } from './testing'

/** The local server, as far as these routes go. */
function pretendServer(oauth: JsonRecord, method: 'browser_oauth_builtin' | 'mcp') {
  const saved = new Map<string, JsonRecord>()
  const state = { saveStatus: 200 }
  const ask: AskServer = async (path, { method: verb = 'GET', body = {} } = {}) => {
    if (path.endsWith('/credentials')) {
      return Response.json({ client_id: CLIENT.clientId, client_secret: CLIENT.clientSecret })
    }
    if (path.startsWith('/connectors/specs/')) {
      const fields = [{ name: 'developer_token' }]
      return Response.json({
        form: { methods: [{ id: 'api_key' }, { id: method, oauth, fields }] },
      })
    }
    if (path.endsWith('/save')) {
      if (state.saveStatus === 0) throw new Error('gone')
      if (state.saveStatus !== 200) return new Response(null, { status: state.saveStatus })
      const record = body as JsonRecord
      saved.set('Work', record)
      return Response.json({ ...record, name: 'Work' })
    }
    if (verb === 'DELETE') saved.clear()
    return Response.json({})
  }
  return { ask, saved, state }
}

async function trial(more: JsonRecord = {}, method: 'browser_oauth_builtin' | 'mcp' = 'mcp') {
  const identity = await startIdentityServer()
  const { origin } = identity
  const server = pretendServer(
    {
      auth_url: `${origin}/auth`,
      token_url: `${origin}/token`,
      revoke_url: `${origin}/token/revocation`,
      scopes: ['openid', 'email', 'offline_access'],
      extra_auth_params: { prompt: 'consent' },
      ...more,
    },
    method,
  )
  const keychain = new Map<string, string>()
  const grants = openGrants({
    get: async (engine, account) => keychain.get(`${engine}:${account}`) ?? null,
    set: async (engine, account, token) => void keychain.set(`${engine}:${account}`, token),
    remove: async (engine, account) => void keychain.delete(`${engine}:${account}`),
  })
  const world: ConnectWorld = {
    ask: server.ask,
    refusalOfServer: () => null,
    servedStore: () => '/data/ann',
    signIn: (options) => oauthConnect(options, browse),
    // Google's question, put to the server of this test.
    identify: (engine, token, extra) =>
      fetchAccountIdentity(engine, token, extra, {
        ask: server.ask,
        send: (url, request) => fetch(url.replace(/^.*userinfo/, `${origin}/me`), request),
      }),
    grants,
    startLoop: vi.fn(),
    handOver: vi.fn(async () => {}),
  }
  const focus = vi.fn()
  const connect = (name = '') =>
    connectBuiltIn({ engine: 'gmail', name, extraFields: { developer_token: 'd' } }, focus, world)
  return { identity, server, keychain, grants, world, focus, connect }
}

const ANN = 'gmail:ann@example.com'

test('an account is connected without a secret of it reaching the page, and disconnected', async () => {
  const { connect, keychain, server, world, focus, identity, grants } = await trial()
  expect(await connect()).toEqual({ ok: true, name: 'Work', account_email: 'ann@example.com' })
  const refreshToken = keychain.get(ANN) ?? ''
  expect(refreshToken).not.toBe('')
  const record = server.saved.get('Work')
  expect(record).toMatchObject({
    connector_id: 'gmail',
    method: 'mcp',
    replace_existing: false,
    values: {
      developer_token: 'd',
      account_email: 'ann@example.com',
      auth_type: 'oauth',
      expires_at: expect.stringMatching(/Z$/),
    },
  })
  expect(JSON.stringify(record)).not.toContain(refreshToken)
  expect(world.startLoop).toHaveBeenCalledOnce()
  expect(world.handOver).toHaveBeenCalledOnce()
  expect(focus).toHaveBeenCalledOnce()

  const connection = { engine: 'gmail', name: 'Work', accountEmail: 'ann@example.com' }
  const send = (url: string, request: RequestInit) => {
    const body = new URLSearchParams(asText(request.body))
    // This identity server wants to know whose token it is.
    body.set('client_id', CLIENT.clientId)
    body.set('client_secret', CLIENT.clientSecret)
    return fetch(url, { ...request, body })
  }
  const outside = { ask: server.ask, send, grants, forgetAccessMode: async () => {} }
  expect(await revokeConnection(connection, outside)).toEqual({ ok: true })
  expect([keychain.size, server.saved.size]).toEqual([0, 0])
  // The grant itself has ended, and not only our knowledge of it.
  const tokenUrl = `${identity.origin}/token`
  const again = await fetch(tokenUrl, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'refresh_token',
      refresh_token: refreshToken,
      client_id: CLIENT.clientId,
      client_secret: CLIENT.clientSecret,
    }),
  })
  expect(await again.json()).toMatchObject({ error: 'invalid_grant' })
})

test.each([
  [409, 'Failed to save connection (409).'],
  [0, 'The backend is not running.'],
])('a save that ends with %i leaves things as they were', async (saveStatus, reason) => {
  const { connect, keychain, server, world } = await trial()
  server.state.saveStatus = saveStatus
  expect(await connect()).toEqual({ ok: false, reason })
  expect(keychain.size).toBe(0)
  keychain.set(ANN, 'of the working connection')
  expect(await connect('Work')).toEqual({ ok: false, reason })
  expect(keychain.get(ANN)).toBe('of the working connection')
  expect(world.startLoop).not.toHaveBeenCalled()
})

test('a service that never renews gets no loop, and leaves no old token', async () => {
  const { connect, keychain, world } = await trial(
    { supports_refresh: false, scopes: ['openid', 'email'] },
    'browser_oauth_builtin',
  )
  keychain.set(ANN, 'old')
  const signIn: ConnectWorld['signIn'] = async (options) => {
    const result = await world.signIn(options)
    return result.ok ? { ...result, refresh_token: undefined } : result
  }
  const options = { engine: 'gmail', name: 'Work' }
  const connected = await connectBuiltIn(options, () => {}, { ...world, signIn })
  expect(connected).toMatchObject({ ok: true })
  expect(keychain.size).toBe(0)
  expect(world.startLoop).not.toHaveBeenCalled()
  expect(world.handOver).not.toHaveBeenCalled()

  const refreshing = await trial()
  const spent = { ...refreshing.world, signIn }
  expect(await connectBuiltIn(options, () => {}, spent)).toEqual({
    ok: false,
    reason: 'OAuth flow did not return tokens.',
  })
  expect(await connect()).toMatchObject({ ok: true })
})

test.each([
  ['an account that has left meanwhile', '/data/ben', 'cancelled'],
  ['a server that has ended meanwhile', null, 'The backend is not running.'],
])('nothing is connected for %s', async (_who, storeLater, reason) => {
  const { world, keychain } = await trial()
  const servedStore = vi.fn(() => storeLater).mockReturnValueOnce('/data/ann')
  const answer = connectBuiltIn({ engine: 'gmail', name: '' }, () => {}, { ...world, servedStore })
  expect(await answer).toEqual({ ok: false, reason })
  expect(keychain.size).toBe(0)
})

const refusing =
  (path: string, response: () => Response): AskServer =>
  async (asked) =>
    asked.includes(path) ? response() : Response.json({})

test.each<[string, AskServer, object]>([
  [
    'nobody',
    refusing('x', () => new Response()),
    {
      reason: 'No OAuth credentials configured for "nobody".',
      code: 'oauth_credentials_missing',
    },
  ],
  [
    'gmail',
    refusing('credentials', () => Response.json({ detail: 'Ask us' }, { status: 422 })),
    {
      reason: 'Ask us',
      code: 'oauth_credentials_missing',
    },
  ],
  [
    'gmail',
    refusing('credentials', () => new Response(null, { status: 500 })),
    {
      reason: 'OAuth credentials not configured for "gmail".',
    },
  ],
  [
    'gmail',
    () => Promise.reject(new Error('gone')),
    {
      reason: 'Could not fetch OAuth credentials for "gmail".',
    },
  ],
  [
    'gmail',
    refusing('specs', () => new Response(null, { status: 404 })),
    {
      reason: 'Could not load connector spec for "gmail".',
    },
  ],
  [
    'gmail',
    refusing('x', () => new Response()),
    {
      reason: 'Connector spec for "gmail" is missing OAuth configuration.',
    },
  ],
])('%s cannot be connected', async (engine, ask, answer) => {
  const { world } = await trial()
  const outside = { ...world, ask }
  expect(await connectBuiltIn({ engine, name: '' }, () => {}, outside)).toEqual({
    ok: false,
    ...answer,
  })
})

test('only what the form asked for travels along', () => {
  const method = { fieldNames: ['token', 'empty'] }
  const fields = { token: 't', empty: '', _picked_files: '[]' }
  expect(filterExtraFields(fields, method)).toEqual({ token: 't' })
  expect(filterExtraFields(['t'], method)).toEqual({})
  stopAllRefreshLoops()
  expect(hasRefreshLoop('gmail', 'ann@example.com')).toBe(false)
})
