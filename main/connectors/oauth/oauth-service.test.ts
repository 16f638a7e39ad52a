import { createHash } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import type { OAuthConnectOptions } from '../../../shared/ipc-records'
import { listenOnLoopback } from './loopback'
import { authorizeInBrowser, cancelCurrentOAuth, oauthConnect } from './oauth-service'

let provider: string
let answer: { readonly status: number; readonly body: string }
let exchanged: { readonly form: URLSearchParams; readonly headers: IncomingMessage['headers'] }

beforeAll(async () => {
  const server = createServer(async (request, response) => {
    exchanged = { form: new URLSearchParams(await text(request)), headers: request.headers }
    response.writeHead(answer.status).end(answer.body)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  provider = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return () => server.close()
})

const options = (more: Partial<OAuthConnectOptions> = {}): OAuthConnectOptions => ({
  authUrl: `${provider}/auth?client_id=old&kept=1`,
  tokenUrl: `${provider}/token`,
  clientId: 'app',
  scopes: ['a', 'b'],
  ...more,
})

/** A browser that comes back with these parameters; an empty "state" is filled in. */
const comesBack =
  (...visits: readonly Readonly<Record<string, string>>[]) =>
  async (address: string) => {
    const asked = new URL(address).searchParams
    for (const visit of visits) {
      const target = new URL(asked.get('redirect_uri') ?? '')
      for (const [name, value] of Object.entries(visit)) {
        target.searchParams.set(name, value || (asked.get(name) ?? ''))
      }
      await fetch(target)
    }
  }

test('a code comes back to this machine alone, and is exchanged with its proof', async () => {
  const body = { access_token: 't', expires_in: 60, id_token: 'id', workspace_id: 'w' }
  answer = { status: 200, body: JSON.stringify(body) }
  let asked = new URLSearchParams()
  const result = await oauthConnect(options({ scopeSeparator: ',' }), async (address) => {
    asked = new URL(address).searchParams
    const { origin } = new URL(asked.get('redirect_uri') ?? '')
    // No address at all.
    await fetch(`${origin}//`)
    const error = { error: 'denied', state: 'of another' }
    await comesBack({ code: 'stray' }, error, { code: 'c', state: '' })(address)
  })
  expect(result).toEqual({
    ok: true,
    access_token: 't',
    expires_in: 60,
    extra: { workspace_id: 'w' },
  })
  expect([...asked.keys()]).toContain('kept')
  expect(Object.fromEntries(asked)).toMatchObject({ client_id: 'app', scope: 'a,b' })
  const { form } = exchanged
  const proof = createHash('sha256').update(form.get('code_verifier') ?? '')
  expect(proof.digest('base64url')).toBe(asked.get('code_challenge'))
  expect(form.get('code')).toBe('c')
  expect(form.get('redirect_uri')).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/callback$/)
})

test.each([
  [500, 'busy', 'Token exchange failed (500): busy'],
  [200, '{"ok":false,"error":"denied"}', 'Token exchange failed: denied'],
  [200, '{}', 'Token exchange response did not include an access token.'],
])('an exchange that is answered %i %s', async (status, body, reason) => {
  answer = { status, body }
  const result = await oauthConnect(options(), comesBack({ code: 'c', state: '' }))
  expect(result).toEqual({ ok: false, reason })
})

test('the provider says why it refuses, and whoever may be another only in the words of the protocol', async () => {
  const denied = { error: 'server_error', error_description: '<Not you>' }
  expect(await oauthConnect(options(), comesBack({ ...denied, state: '' }))).toEqual({
    ok: false,
    reason: 'Provider returned error: server_error — <Not you>',
  })
  const without = (error: string) =>
    oauthConnect(options(), comesBack({ ...denied, error })).then(({ ok, ...rest }) => [ok, rest])
  const refused = (why: string) => [false, { reason: `Provider returned error: ${why}` }]
  expect(await without('invalid_scope')).toEqual(refused('invalid_scope'))
  expect(await without('call 0900 1234')).toEqual(refused('access_denied'))
})

test('a code of another login server than the one that was asked goes nowhere', async () => {
  const comeFrom = (iss: string, issuer = 'https://login.example') =>
    authorizeInBrowser({ ...options(), issuer }, comesBack({ code: 'c', state: '', iss }))
  expect(await comeFrom('https://bank.example')).toEqual({
    ok: false,
    reason: 'the authorization server names a different issuer',
  })
  expect(await comeFrom('https://login.example/')).toMatchObject({ ok: true, code: 'c' })
  const tenant = 'https://login.example/tenant'
  expect(await comeFrom(tenant, tenant)).toMatchObject({ ok: true })
  expect(await comeFrom(`${tenant}/`, tenant)).toMatchObject({ ok: false })
})

test.each([
  ['http://example.com/auth', 'OAuth authorize URL must use https.'],
  ['file:///etc/passwd', 'OAuth authorize URL must use https.'],
  ['https://example.com/auth#', 'OAuth authorize URL must not have a fragment.'],
])('%s is never opened, and disturbs nobody', async (authUrl, reason) => {
  const waiting = oauthConnect(options(), async () => {})
  expect(await oauthConnect(options({ authUrl }))).toEqual({ ok: false, reason })
  cancelCurrentOAuth()
  expect(await waiting).toEqual({ ok: false, reason: 'cancelled' })
})

test('a second sign-in takes the place of the first', async () => {
  answer = { status: 200, body: '{"access_token":"t"}' }
  const { port: redirectPort } = await listenOnLoopback(0, () => {}).then((free) => {
    free.close()
    return free
  })
  const start = (open: (address: string) => Promise<void>) =>
    oauthConnect(options({ redirectPort }), open)
  let isOpen = () => {}
  const opened = new Promise<void>((resolve) => {
    isOpen = resolve
  })
  const abandoned = start(async () => isOpen())
  await opened
  const hasty = start(async () => {})
  const last = start(comesBack({ code: 'c', state: '' }))
  expect([await abandoned, await hasty]).toEqual(
    Array.from({ length: 2 }, () => ({ ok: false, reason: 'cancelled' })),
  )
  expect(await last).toMatchObject({ ok: true })
  // The page that ends a sign-in is still served.
  expect(await start(comesBack({ code: 'c', state: '' }))).toMatchObject({ ok: true })
})

test('a wait ends, and a port that is taken is named', async () => {
  const late = await oauthConnect(options({ callbackTimeoutMs: 20 }), async () => {})
  expect(late).toMatchObject({ ok: false, reason: expect.stringContaining('OAuth timed out') })
  const taken = createServer()
  await new Promise<void>((resolve) => taken.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void taken.close())
  const redirectPort = (taken.address() as AddressInfo).port
  expect(await oauthConnect(options({ redirectPort }), async () => {})).toMatchObject({
    reason: expect.stringMatching(`^Port ${redirectPort} .* already in use`),
  })
})
