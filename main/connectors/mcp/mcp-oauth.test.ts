/*
 * Runs discovery, client registration and the token calls against prepared answers keyed by
 * address, then checks the results and, in several tests, which requests went out and what they
 * carried. The discovery tests mostly go through `discover`, which starts from a working pair of
 * documents and overrides single fields. The later tests skip discovery and start from
 * `LOGIN_SERVER`, an object of the shape that discovery returns. Refusals are told apart by the
 * error's code or message, so changing either in the code under test shows up here.
 */
import { expect, test } from 'vitest'
import { type JsonRecord, parseRecord } from '../../../shared/json'
import { discoverMcpAuth, parseWwwAuthenticate } from './mcp-discovery'
import {
  exchangeCode,
  givenClient,
  type McpAuthorizationServer,
  refreshTokens,
  registerClient,
  revokeToken,
} from './mcp-oauth'
import { webOf } from './testing'

const SERVER = 'https://mcp.example/api/mcp'
/**
 * The last place tried for `SERVER`. The address with `/api/mcp` appended is asked before it and
 * has no entry in `discover`, so those tests also cover moving on to the next place.
 */
const RESOURCE = 'https://mcp.example/.well-known/oauth-protected-resource'
const LOGIN = 'https://login.example/tenant'
/**
 * The well-known part goes between the host and the path of `LOGIN`, not after the path.
 */
const METADATA = 'https://login.example/.well-known/oauth-authorization-server/tenant'
const challenge = (header = 'Bearer') =>
  new Response(null, { status: 401, headers: { 'www-authenticate': header } })
/**
 * Just enough to be accepted: the matching issuer, both required endpoints and S256. The endpoints
 * for registration and revocation are optional.
 */
const metadata = {
  issuer: LOGIN,
  authorization_endpoint: `${LOGIN}/authorize`,
  token_endpoint: `${LOGIN}/token`,
  code_challenge_methods_supported: ['plain', 'S256'],
}
/** What is found with one thing changed. */
const discover = (resource: JsonRecord = {}, login: JsonRecord = {}) =>
  discoverMcpAuth(
    SERVER,
    webOf({
      [SERVER]: challenge(),
      [RESOURCE]: { resource: 'https://mcp.example', authorization_servers: [LOGIN], ...resource },
      [METADATA]: { ...metadata, ...login },
    }).fetchFn,
  )

test('a server that lets everybody in needs no login, and what is no MCP server is told', async () => {
  expect(await discoverMcpAuth(SERVER, webOf({ [SERVER]: {} }).fetchFn)).toEqual({
    needsLogin: false,
  })
  // The 302 is reported like any other status, not taken as a way to log in.
  for (const status of [404, 302, 500]) {
    await expect(discoverMcpAuth(SERVER, webOf({ [SERVER]: status }).fetchFn)).rejects.toThrow(
      `the server answered ${status} instead of an MCP response`,
    )
  }
})

test('the login server is found by the link of the challenge before any known place', async () => {
  const link = 'https://mcp.example/about'
  // Several rules at once: the parameter name is matched in any case and with blanks around the
  // equals sign, the challenge's scope beats `scopes_supported`, only the first login server
  // counts, and a null endpoint is the same as none.
  const { fetchFn, asked } = webOf({
    [SERVER]: challenge(`Bearer error="x", Resource_Metadata = "${link}", scope="read write"`),
    [link]: {
      resource: SERVER,
      authorization_servers: [LOGIN, 'https://other.example'],
      scopes_supported: ['never'],
    },
    [METADATA]: { ...metadata, revocation_endpoint: null },
  })
  expect(await discoverMcpAuth(SERVER, fetchFn)).toEqual({
    needsLogin: true,
    resource: SERVER,
    scope: 'read write',
    authorizationServer: {
      issuer: LOGIN,
      authorizationEndpoint: `${LOGIN}/authorize`,
      tokenEndpoint: `${LOGIN}/token`,
    },
  })
  // Three requests in all: once the link gives a usable document, neither well-known resource
  // address is asked.
  expect(asked.map(({ url }) => url)).toEqual([SERVER, link, METADATA])
})

test('a server that names an endless address holds nobody up', async () => {
  // The `b` at the end keeps the slashes from being trailing ones. A pattern that started anew at
  // every slash would run to the `b` each time, some 20 billion steps for 200,000 slashes. The
  // lookbehind in `pathOf` allows one start for the whole run.
  const endless = `https://login.example/a${'/'.repeat(200_000)}b`
  const start = process.cpuUsage()
  await expect(discover({ authorization_servers: [endless] })).rejects.toThrow('no metadata')
  // Microseconds, so three seconds. It is processor time, which doesn't count the time spent
  // waiting.
  expect(process.cpuUsage(start).user).toBeLessThan(3_000_000)
})

test('a server that publishes nothing logs people in itself', async () => {
  const { fetchFn, asked } = webOf({ [SERVER]: challenge() })
  expect(await discoverMcpAuth(SERVER, fetchFn)).toEqual({
    needsLogin: true,
    resource: SERVER,
    authorizationServer: {
      issuer: 'https://mcp.example',
      authorizationEndpoint: 'https://mcp.example/authorize',
      tokenEndpoint: 'https://mcp.example/token',
      registrationEndpoint: 'https://mcp.example/register',
    },
  })
  // The order is part of what is checked. `SERVER` itself is unchanged by the replacement, as it
  // has no well-known part. The issuer here is a bare origin, so two metadata addresses are asked
  // instead of three.
  expect(asked.map(({ url }) => url.replace('https://mcp.example/.well-known', ''))).toEqual([
    SERVER,
    '/oauth-protected-resource/api/mcp',
    '/oauth-protected-resource',
    '/oauth-authorization-server',
    '/openid-configuration',
  ])
})

test('a token can only be asked for the server itself or what lies above it', async () => {
  const covering = ['https://mcp.example/', 'https://MCP.example:443/api', SERVER]
  for (const resource of covering) {
    expect(await discover({ resource })).toMatchObject({ resource: new URL(resource).href })
  }
  // Parsing adds a slash to this one, yet it must come back exactly as the server wrote it.
  const bare = 'https://mcp.example'
  expect(await discover({ resource: bare })).toMatchObject({ resource: bare })
  // Near misses count most here: `/ap` shares letters with `/api` but is no folder above it,
  // `/api/mcp/` lies below the server, and a lone `?` or `#` is refused although it carries
  // nothing.
  const foreign = [
    'nonsense',
    'https://mcp.example/ap',
    `${SERVER}/`,
    `${SERVER}?a=1`,
    'https://mcp.example/?',
    'https://mcp.example/#',
    'https://ann@mcp.example/',
    'https://mcp.example:8443/',
    'http://mcp.example/',
    'https://bank.example/',
  ]
  for (const resource of foreign) {
    await expect(discover({ resource }), resource).rejects.toMatchObject({
      code: 'resource_mismatch',
    })
  }
})

test('a login server must be the one that was named, and safe', async () => {
  // Each row holds the expected code, the change to the resource document and the change to the
  // login server's metadata. A value of `undefined` overrides the working one, so the field counts
  // as missing. The empty registration endpoint is refused, because only null or a missing field
  // means that there is none.
  const refusals: readonly (readonly [code: string, resource: JsonRecord, login?: JsonRecord])[] = [
    ['invalid_response', { authorization_servers: [] }],
    ['invalid_response', { authorization_servers: ['nonsense'] }],
    ['invalid_response', { authorization_servers: ['https://silent.example'] }],
    ['insecure_endpoint', { authorization_servers: ['http://login.example'] }],
    ['issuer_mismatch', {}, { issuer: `${LOGIN}/` }],
    ['no_pkce', {}, { code_challenge_methods_supported: ['plain'] }],
    ['no_pkce', {}, { code_challenge_methods_supported: undefined }],
    ['invalid_response', {}, { token_endpoint: undefined }],
    ['invalid_response', {}, { registration_endpoint: '' }],
    ['invalid_response', {}, { token_endpoint: `${LOGIN}/token#` }],
    ['insecure_endpoint', {}, { revocation_endpoint: 'http://login.example/revoke' }],
  ]
  for (const [code, resource, login] of refusals) {
    await expect(
      discover(resource, login),
      JSON.stringify([resource, login]),
    ).rejects.toMatchObject({ code })
  }
})

test('a challenge is read as far as it can be understood', () => {
  expect(parseWwwAuthenticate('')).toEqual({})
  // The empty scope is dropped, and the link is lost because its quote is never closed.
  expect(parseWwwAuthenticate('Bearer scope="", resource_metadata="https:')).toEqual({})
  // `Basic x` has no equals sign and is passed over, the escaped quotes are unwrapped, and the
  // second scope comes too late.
  expect(parseWwwAuthenticate(String.raw`Basic x, SCOPE="a \"b\" c",scope=late`)).toEqual({
    scope: 'a "b" c',
  })
  // A bare value ends at a blank or comma only, so the equals sign inside the address belongs to
  // it.
  expect(parseWwwAuthenticate('Bearer scope=read, resource_metadata=https://a/b?c=d')).toEqual({
    scope: 'read',
    resource_metadata: 'https://a/b?c=d',
  })
})

/**
 * Lists no authentication methods, so a client with a secret falls back to `client_secret_basic`.
 * It doesn't offer offline access either, so registering without a scope takes a single attempt.
 */
const LOGIN_SERVER: McpAuthorizationServer = {
  issuer: LOGIN,
  authorizationEndpoint: `${LOGIN}/authorize`,
  tokenEndpoint: `${LOGIN}/token`,
  registrationEndpoint: `${LOGIN}/register`,
  revocationEndpoint: `${LOGIN}/revoke`,
}

test('the app registers as a client, and takes what it is told to be', async () => {
  const register = (answer: JsonRecord | number, server = LOGIN_SERVER) =>
    registerClient(server, 'http://127.0.0.1/', webOf({ [`${LOGIN}/register`]: answer }).fetchFn)
  const id = { client_id: 'me' }
  const post = 'client_secret_post'
  // Without a secret the method is `none`, whatever the answer claims.
  expect(await register({ ...id, token_endpoint_auth_method: post })).toEqual({
    clientId: 'me',
    authMethod: 'none',
  })
  const withSecret = { ...id, client_secret: 's' }
  expect(await register({ ...withSecret, token_endpoint_auth_method: post })).toMatchObject({
    authMethod: post,
  })
  expect(await register(withSecret)).toMatchObject({ authMethod: 'client_secret_basic' })
  // The 500 fails on its status. The others pass that check and fail for want of a usable client
  // ID.
  for (const answer of [500, 200, {}, { client_id: '' }]) {
    await expect(register(answer)).rejects.toMatchObject({ code: 'registration_failed' })
  }
  const { registrationEndpoint: _, ...closed } = LOGIN_SERVER
  await expect(register(id, closed)).rejects.toMatchObject({ code: 'needs_client_id' })

  expect(givenClient('me')).toEqual({ clientId: 'me', authMethod: 'none' })
  expect(givenClient('me', 's', LOGIN_SERVER).authMethod).toBe('client_secret_basic')
  // The secret goes into the body only if the server lists `client_secret_post` and not
  // `client_secret_basic`.
  const takingPost = { ...LOGIN_SERVER, tokenEndpointAuthMethods: ['none', post] }
  expect(givenClient('me', 's', takingPost).authMethod).toBe(post)
})

test('a client proves itself the way it was told to', async () => {
  const { fetchFn, asked } = webOf({ [`${LOGIN}/revoke`]: 200 })
  const token = { token: 't&t', hint: 'refresh_token' } as const
  // The blanks and the colon show the encoding: a raw colon in the secret would look like the one
  // that separates it from the ID.
  const secret = { clientId: 'a b', clientSecret: 'c:d e' }
  await revokeToken(LOGIN_SERVER, { ...secret, authMethod: 'client_secret_basic' }, token, fetchFn)
  await revokeToken(LOGIN_SERVER, { ...secret, authMethod: 'client_secret_post' }, token, fetchFn)
  await revokeToken(LOGIN_SERVER, { clientId: 'a b', authMethod: 'none' }, token, fetchFn)
  const plain = 'token=t%26t&token_type_hint=refresh_token'
  // In the order of the calls above. The first body names no client, since the header does that.
  expect(asked.map(({ request }) => request.body)).toEqual([
    plain,
    `${plain}&client_id=a+b&client_secret=c%3Ad+e`,
    `${plain}&client_id=a+b`,
  ])
  const [basic, ...others] = asked.map(({ request }) => new Headers(request.headers))
  expect(basic?.get('authorization')).toBe(`Basic ${btoa('a+b:c%3Ad+e')}`)
  expect(others.some((headers) => headers.has('authorization'))).toBe(false)
  // The body is null because a `Response` with status 204 can't be built with one.
  const answered = (status: number) =>
    revokeToken(
      LOGIN_SERVER,
      givenClient('me'),
      token,
      webOf({ [`${LOGIN}/revoke`]: new Response(null, { status }) }).fetchFn,
    )
  // Only a 200 counts as confirmed, so even a 204 gives false.
  expect([await answered(200), await answered(204)]).toEqual([true, false])
})

// The columns are the title, the server's answer to a request body, the scopes asked for in order,
// and whether the right is held at the end. Each 400 leads to a smaller request: `notes
// offline_access`, then `notes`, then no scope at all. In the second row the first request
// succeeds, but the scope in the answer outweighs the one asked for.
test.each([
  ['takes all names', () => ({}), ['notes offline_access'], true],
  [
    'gives less than was asked for',
    () => ({ scope: 'notes' }),
    ['notes offline_access'],
    undefined,
  ],
  [
    'does not take this name',
    (asked: string) => (asked.includes('offline') ? 400 : {}),
    ['notes offline_access', 'notes'],
    undefined,
  ],
  [
    'takes no names',
    (asked: string) => (asked.includes('scope') ? 400 : {}),
    ['notes offline_access', 'notes', undefined],
    undefined,
  ],
])('registers to stay logged in at a server that %s', async (_, answerTo, named, isGiven) => {
  const { fetchFn, asked } = webOf({
    [`${LOGIN}/register`]({ body = '' }) {
      const answer = answerTo(body)
      return typeof answer === 'number' ? answer : { client_id: 'me', ...answer }
    },
  })
  // This flag is what adds `offline_access` to the first attempt.
  const server = { ...LOGIN_SERVER, offersOfflineAccess: true } as const
  const client = await registerClient(server, 'http://127.0.0.1/', fetchFn, 'notes')
  expect(client.hasOfflineAccess).toBe(isGiven)
  expect(asked.map(({ request }) => parseRecord(request.body ?? '')?.scope)).toEqual(named)
})

test('tokens are read with care, and a refusal is told from a bad moment', async () => {
  const NOW = 1_000_000
  const refresh = (answer: JsonRecord | Response) =>
    refreshTokens(
      LOGIN_SERVER,
      givenClient('me'),
      { refreshToken: 'r', resource: SERVER },
      webOf({ [`${LOGIN}/token`]: answer }).fetchFn,
      () => NOW,
    )
  const lifetime = async (expires_in: unknown) =>
    (await refresh({ access_token: 'a', expires_in })).expiresAt
  // Seconds become milliseconds on top of the fixed clock: 60 gives 1,060,000. A string of digits
  // is read as a number.
  expect([await lifetime(60), await lifetime('3600')]).toEqual([NOW + 60_000, NOW + 3_600_000])
  // A billion seconds is cut to 365 days, which is 31,536,000 seconds.
  expect(await lifetime(1e9)).toBe(NOW + 365 * 86_400_000)
  // The long string has thirteen digits, one more than is read, so it gives no expiry at all
  // instead of the capped one.
  for (const none of [0, -1, '1h', '1234567890123', null, undefined]) {
    expect(await lifetime(none)).toBeUndefined()
  }
  // The token type is compared without regard to case, and an empty refresh token is left out.
  expect(await refresh({ access_token: 'a', token_type: 'BEARER', refresh_token: '' })).toEqual({
    accessToken: 'a',
  })
  for (const bad of [{}, { access_token: 'a', token_type: 'mac' }, { access_token: 1 }]) {
    await expect(refresh(bad)).rejects.toMatchObject({ code: 'token_failed' })
  }

  // Status, error word, expected code and expected message. A 401 refuses the grant whatever the
  // word, while a 400 needs one of the known words for it. With a 503 even `invalid_grant` stays
  // `token_failed`, so the grant isn't given up. An unknown text never reaches the message.
  const refusals: readonly (readonly [number, string, string, string])[] = [
    [400, 'invalid_grant', 'grant_refused', 'the token endpoint answered 400: invalid_grant'],
    [400, 'see https://evil', 'token_failed', 'the token endpoint answered 400'],
    [400, 'invalid_scope', 'token_failed', 'the token endpoint answered 400: invalid_scope'],
    [401, '', 'grant_refused', 'the token endpoint answered 401'],
    [200, 'bad_refresh_token', 'grant_refused', 'the token endpoint refused the refresh token'],
    [503, 'invalid_grant', 'token_failed', 'the token endpoint answered 503: invalid_grant'],
  ]
  for (const [status, error, code, message] of refusals) {
    await expect(refresh(Response.json({ error }, { status }))).rejects.toMatchObject({
      code,
      message,
    })
  }
})

test('a code is exchanged for the tokens of one resource', async () => {
  const { fetchFn, asked } = webOf({ [`${LOGIN}/token`]: { access_token: 'a', scope: 'read' } })
  const grant = { code: 'c', codeVerifier: 'v', redirectUri: 'http://127.0.0.1/', resource: SERVER }
  expect(await exchangeCode(LOGIN_SERVER, givenClient('me'), grant, fetchFn)).toEqual({
    accessToken: 'a',
    scope: 'read',
  })
  // Compares the exact text, so the order counts too: the grant's parameters come first, and
  // `client_id` is added last because this client has no secret to put into a header.
  expect(asked[0]?.request.body).toBe(
    `grant_type=authorization_code&code=c&redirect_uri=http%3A%2F%2F127.0.0.1%2F&code_verifier=v&resource=${encodeURIComponent(SERVER)}&client_id=me`,
  )
})
