/*
 * Tests the hosted service over real HTTP: signing in with a code and its proof, renewing and
 * ending sessions, organisations and their look, and faults made on request. start gives each test
 * a server of its own, codeFrom and signIn walk through the sign-in as an app would, and read
 * turns answers into records to compare. The verifier and the request are shared by the tests,
 * while servers and codes are not.
 */
import { createHash, randomBytes } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { asText, isRecord, type JsonRecord } from '../../shared/json'
import { organizationId } from './accounts'
import { createHostedService } from './service'

const CONNECT = '/auth/realms/tasmery/protocol/openid-connect'
const BACK = 'http://127.0.0.1:40123/callback'

/**
 * Port 0 lets the system choose a free port, so servers don't collide. A folder is passed where a
 * second service has to find what the first one stored.
 */
async function start(folder: string | null = null) {
  const server = await createHostedService({ folder })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    // fetch may keep connections open, which would hold up the closing of the server.
    server.closeAllConnections()
    server.close()
  })
  const { port } = server.address() as AddressInfo
  const url = `http://127.0.0.1:${port}`
  // Redirects aren't followed, since the tests read the code from the Location header and start
  // nothing at BACK.
  const post = (path: string, form: Record<string, string>) =>
    fetch(url + path, { method: 'POST', body: new URLSearchParams(form), redirect: 'manual' })
  const token = (form: Record<string, string>) =>
    post(`${CONNECT}/token`, { client_id: 'vekko-desktop', ...form })
  return { url, post, token }
}

/**
 * The proof of the PKCE flow: the request carries the SHA-256 of this value, and the token call
 * later shows the value itself.
 */
const verifier = randomBytes(32).toString('base64url')
const request = {
  client_id: 'vekko-desktop',
  response_type: 'code',
  redirect_uri: BACK,
  state: 'of-the-app',
  code_challenge: createHash('sha256').update(verifier).digest('base64url'),
  code_challenge_method: 'S256',
}
type Service = Awaited<ReturnType<typeof start>>

/**
 * Chooses an account as the form would and takes the code out of the redirect, checking on the way
 * that the app's address and its state come back unchanged.
 */
async function codeFrom({ post }: Service, account = 'mira') {
  const answer = await post(`${CONNECT}/auth`, { ...request, account })
  const target = new URL(answer.headers.get('location') ?? '')
  expect(target.href.startsWith(`${BACK}?`)).toBe(true)
  expect(target.searchParams.get('state')).toBe('of-the-app')
  return target.searchParams.get('code') ?? ''
}

async function signIn(service: Service, account?: string): Promise<JsonRecord> {
  const code = await codeFrom(service, account)
  const grant = { grant_type: 'authorization_code', code, redirect_uri: BACK }
  return read(await service.token({ ...grant, code_verifier: verifier }))
}

/**
 * An answer that isn't a record, such as a list, is wrapped under list, so callers can treat both
 * alike.
 */
async function read(response: Response): Promise<JsonRecord> {
  const value: unknown = await response.json()
  return isRecord(value) ? value : { list: value }
}

test('a code is worth nothing without its proof, and nothing twice', async () => {
  const service = await start()
  const grant = { grant_type: 'authorization_code', redirect_uri: BACK, code_verifier: verifier }
  const stolen = await codeFrom(service)
  // The wrong proof uses the code up: the right proof that follows is refused as well.
  const guess = { ...grant, code: stolen, code_verifier: 'guess' }
  expect((await service.token(guess)).status).toBe(400)
  expect((await service.token({ ...grant, code: stolen })).status).toBe(400)

  // A new code shows the other half: it works once, and the same call fails the second time.
  const code = await codeFrom(service)
  expect((await service.token({ ...grant, code })).status).toBe(200)
  expect((await service.token({ ...grant, code })).status).toBe(400)
})

test('nobody is sent to another machine', async () => {
  const { url } = await start()
  const bad = new URLSearchParams({
    ...request,
    redirect_uri: 'https://elsewhere.example/callback',
  })
  // The two requests differ in the redirect address alone, so the 400 is owed to that and not to
  // another field.
  expect((await fetch(`${url}${CONNECT}/auth?${bad}`)).status).toBe(400)
  const good = await fetch(`${url}${CONNECT}/auth?${new URLSearchParams(request)}`)
  expect(await good.text()).toContain('Mira Lund')
})

test('a session renews itself until it is ended, and outlives the service', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-hosted-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const first = await start(folder)
  const { refresh_token: original } = await signIn(first)
  const renew = (service: Service, refreshToken: unknown) =>
    service.token({ grant_type: 'refresh_token', refresh_token: asText(refreshToken) })
  const renewed = await read(await renew(first, original))
  // Renewing replaces the refresh token, so the old one is refused from then on.
  expect(await read(await renew(first, original))).toMatchObject({ error: 'invalid_grant' })

  // A second service on the same folder has to accept both tokens that the first one gave out.
  const second = await start(folder)
  const headers = { Authorization: `Bearer ${asText(renewed.access_token)}` }
  const people = await fetch(`${second.url}/v1/directory/people`, { headers })
  expect(people.status).toBe(200)
  const again = await read(await renew(second, renewed.refresh_token))
  expect(again.access_token).toBeTruthy()
  await second.post(`${CONNECT}/logout`, { refresh_token: asText(again.refresh_token) })
  expect((await renew(second, again.refresh_token)).status).toBe(400)
})

test('a new organisation is in the next token', async () => {
  const service = await start()
  const session = await signIn(service)
  const headers = { Authorization: `Bearer ${asText(session.access_token)}` }
  const users = `${service.url}/auth/realms/tasmery/users`
  const organizations = await read(await fetch(`${users}/mira/orgs?first=0&max=100`, { headers }))
  expect(organizations.list).toHaveLength(3)
  const change = (id: string) =>
    fetch(`${users}/switch-organization`, {
      method: 'PUT',
      headers,
      body: JSON.stringify({ id }),
    })
  // The switch is refused for one organisation and allowed for another. It shows in tokens issued
  // afterwards, which is why the session is renewed before the claims are read.
  expect((await change(organizationId('personal_jonas'))).status).toBe(403)
  expect((await change(organizationId('harbour-market'))).ok).toBe(true)
  const next = await read(
    await service.token({
      grant_type: 'refresh_token',
      refresh_token: asText(session.refresh_token),
    }),
  )
  // The middle one of a JWT's three parts holds the claims, as JSON in base64url.
  const claims = Buffer.from(asText(next.access_token).split('.')[1] ?? '', 'base64url').toString()
  expect(JSON.parse(claims)).toMatchObject({
    sub: 'mira',
    active_organization: { id: organizationId('harbour-market') },
  })
  // Uses the access token from before the switch, which is still accepted.
  expect(await read(await fetch(`${service.url}/v1/authenticate/`, { headers }))).toMatchObject({
    entitlements: { permissions: { agents: { use: true } }, allocations: { deploy_agents: 1 } },
  })
})

test("an organisation's look reaches everybody in it, and only its admin changes it", async () => {
  const service = await start()
  // Signs in once and gives back a caller for that account: with changes it sends a PUT, without
  // them a GET.
  const as = async (account: string) => {
    const { access_token: token } = await signIn(service, account)
    return async (path: string, changes?: object) => {
      const answer = await fetch(`${service.url}/v1/organizations/branding${path}`, {
        headers: { Authorization: `Bearer ${asText(token)}` },
        ...(changes && { method: 'PUT', body: JSON.stringify(changes) }),
      })
      return { status: answer.status, body: await read(answer) }
    }
  }
  const [admin, colleague, other] = [await as('mira'), await as('aino'), await as('jonas')]
  await admin('/appearance', { greeting: 'Moin' })
  expect((await colleague('')).body).toMatchObject({
    can_edit: false,
    appearance: { greeting: 'Moin' },
  })
  expect((await colleague('/appearance', { greeting: 'Ahoy' })).status).toBe(403)
  expect((await admin('')).body).toMatchObject({ can_edit: true, appearance: { greeting: 'Moin' } })
  // toEqual is exact, so jonas may get no part of the look; toMatchObject above lets further
  // fields pass.
  expect((await other('')).body).toEqual({ enabled: false })
})

test('answers late, refuses, expires and goes away as a test wishes', async () => {
  const service = await start()
  // New wishes take the place of earlier ones: the empty set at the end brings the service back
  // after it was away.
  const wish = (wishes: object) =>
    fetch(`${service.url}/trial`, { method: 'PUT', body: JSON.stringify(wishes) })
  await wish({ tokenLifetimeS: 1 })
  const session = await signIn(service)
  expect(session.expires_in).toBe(1)
  const headers = { Authorization: `Bearer ${asText(session.access_token)}` }
  // The token lives for one second and the answer waits 1.1, so it has run out by the time the
  // service judges it.
  await wish({ delayMs: 1100 })
  expect((await fetch(`${service.url}/v1/authenticate/`, { headers })).status).toBe(401)
  // The 503 comes from the wish. Left to itself the service answers a missing refresh token with
  // 400, as the last line expects.
  await wish({ refuse: { path: '/token', status: 503 } })
  expect((await service.token({ grant_type: 'refresh_token' })).status).toBe(503)
  await wish({ away: true })
  await expect(service.token({ grant_type: 'refresh_token' })).rejects.toThrow()
  await wish({})
  expect((await service.token({ grant_type: 'refresh_token' })).status).toBe(400)
})
