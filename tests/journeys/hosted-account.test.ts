// The main process's hosted account without a window: its session, organisations and credential, with
// the real stand-ins at the other end.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { prepareTrial } from '../../scripts/trial.mjs'
import { freePort } from './tools/app'
import { recordsOf } from '../../shared/json'
import { startHosted, temporaryFolder } from './tools/hosted'
import { organizationId } from '../../stand-ins/hosted-service/accounts'

/** A browser in which this person signs in at once. */
const browserOf = (account: string) => `#!${process.execPath}
const { origin, pathname, searchParams } = new URL(process.argv[2])
searchParams.set('account', '${account}')
fetch(origin + pathname, { method: 'POST', body: searchParams })
`

/** A machine with an installed server, and the main process's modules as at its start. */
async function launch({
  home = '',
  hosted = null as Awaited<ReturnType<typeof startHosted>> | null,
} = {}) {
  vi.resetModules()
  const service = hosted ?? (await startHosted())
  const folder = home || (await temporaryFolder())
  vi.stubEnv('PATH', service.folder + delimiter + process.env.PATH)
  const trial = prepareTrial(folder, { serverPort: await freePort(), hostedUrl: service.url })
  const tools = { UV_TOOL_DIR: join(folder, 'tools'), UV_TOOL_BIN_DIR: join(folder, 'tools/bin') }
  for (const [name, value] of Object.entries({ ...trial, ...tools })) vi.stubEnv(name, value)
  spawnSync(join(trial.HOME ?? '', '.local/bin/uv'), [
    'tool',
    'install',
    trial.BRISEL_SERVER_PACKAGE ?? '',
  ])

  const auth = await import('../../main/account/quorl-auth')
  const store = await import('../../main/account/token-store')
  const { finalizeSignIn, signIn } = await import('../../main/account/hosted/sign-in')
  const organizations = await import('../../main/account/hosted/organization-switch')
  const { finishQuorlSignOut, performQuorlSignOut } =
    await import('../../main/account/hosted/sign-out')
  const gate = await import('../../main/account/hosted/quorl-resume-gate')
  const { setServerStartedHook, startServer } = await import('../../main/server/server-process')
  const { stopServer } = await import('../../main/server/server-stop')
  const { getServerOrigin } = await import('../../main/server/server-state')
  const { authHeader } = await import('../../main/server/server-auth')
  const { awaitSignOutSidecarFlush } = await import('../../main/account/hosted/sign-out-restart')
  const { runQuitFlushes } = await import('../../main/system/quit-flush')
  const { prepareHome } = await import('../../main/boot/housekeeping')
  await store.initTokenStore()
  prepareHome()
  setServerStartedHook(async () => {
    await auth.handOffQuorlCredentialToStartedSidecar()
  })
  onTestFinished(async () => {
    auth.cancelScheduledRefresh()
    await awaitSignOutSidecarFlush(10_000)
    await stopServer()
  })

  const askServer = async (path: string, body?: object) => {
    const response = await fetch(`${getServerOrigin()}/api/v1/${path}`, {
      headers: { ...authHeader(), 'Content-Type': 'application/json' },
      ...(body && { method: 'POST', body: JSON.stringify(body) }),
    })
    return (await response.json()) as Readonly<Record<string, unknown>>
  }
  const login = async (account: string) => {
    writeFileSync(join(service.folder, 'xdg-open'), browserOf(account), { mode: 0o755 })
    expect(await signIn({ isNew: false })).toMatchObject({ ok: true })
  }
  return {
    folder,
    service,
    login,
    auth,
    store,
    gate,
    organizations,
    startServer,
    stopServer,
    signOut: performQuorlSignOut,
    finishSignOut: finishQuorlSignOut,
    quitFlushes: runQuitFlushes,
    flushed: () => awaitSignOutSidecarFlush(10_000),
    async signIn(account: string, organization: string | null = null) {
      await login(account)
      return finalizeSignIn({ preferOrgId: organization, chosenByUser: organization !== null })
    },
    /** What the local server pays with, and for whom. */
    serverHolds: async () => ({
      token: (await askServer('runtime-credential/quorl/inference-key'))['value'],
      organization: (await askServer('runtime-credential/quorl/organization'))['organizationId'],
      isReady: (await askServer('health'))['config_ready'],
    }),
    /** The person works as another organisation on another device. */
    changeElsewhere: (organization?: string) =>
      fetch(`${service.url}/auth/realms/tasmery/users/switch-organization`, {
        method: 'PUT',
        headers: { Authorization: `Bearer ${store.getAccessToken()}` },
        body: JSON.stringify({ id: organization }),
      }),
    earlierData: await import('../../main/account/earlier-data'),
    askServer,
    /** The projects that the person sees now. */
    projects: async () =>
      recordsOf((await askServer('projects'))['projects'])
        .map(({ name }) => name)
        .filter((name) => name !== 'general'),
    env: () => readFileSync(join(folder, 'brisel/.env'), 'utf8'),
  }
}

vi.spyOn(console, 'warn').mockImplementation(() => {})
vi.spyOn(console, 'error').mockImplementation(() => {})
afterEach(() => void vi.unstubAllEnvs())

test('the server pays with the session, for the organisation that was picked', async () => {
  const app = await launch()
  await app.startServer()
  expect(await app.signIn('mira', organizationId('harbour-market'))).toMatchObject({
    ok: true,
    organization: { displayName: 'Harbour Market' },
  })
  const organization = organizationId('harbour-market')
  const token = app.store.getAccessToken()
  expect(await app.serverHolds()).toEqual({ token, organization, isReady: true })

  const back = await app.organizations.switchQuorlOrg(organizationId('nordlicht'))
  expect(back).toMatchObject({
    ok: true,
    activeOrgId: organizationId('nordlicht'),
    clearTenantState: true,
  })
  const now = await app.serverHolds()
  expect(now).toMatchObject({
    token: app.store.getAccessToken(),
    organization: organizationId('nordlicht'),
  })
  expect(now.token).not.toBe(token)
  expect(await app.organizations.switchQuorlOrg(organizationId('personal_jonas'))).toMatchObject({
    ok: false,
    error: 'That organization is not one you belong to.',
  })

  // Where the session cannot follow, everything stays.
  await app.service.wish({ refuse: { path: '/switch-organization', status: 503 } })
  expect(await app.organizations.switchQuorlOrg(organization)).toMatchObject({
    ok: false,
    activeOrgId: organizationId('nordlicht'),
    error: 'Verdile would not switch to Harbour Market. Nothing changed.',
  })
  expect(await app.serverHolds()).toEqual(now)

  await app.service.wish()
  await app.signOut()
  await app.flushed()
  expect(await app.serverHolds()).toMatchObject({ token: undefined, isReady: false })
  expect(app.env()).not.toContain('QUORL')
  await expect.poll(app.service.sessions).toEqual([])
  expect(existsSync(join(app.folder, 'brisel/refresh-token.dat'))).toBe(false)
  // The server clears the other organisation's keys when it serves it next.
  const left = join(app.folder, 'brisel/.pending-credential-clear')
  expect(existsSync(left)).toBe(true)
})

test('an organisation that can pay is looked for, unless the person picked one', async () => {
  const app = await launch()
  const [bakery, market, own] = ['nordlicht', 'harbour-market', 'personal_jonas'].map(
    organizationId,
  )
  await app.service.wish({ unpaid: [bakery] })
  expect(await app.signIn('mira')).toMatchObject({ organization: { id: market } })
  expect(await app.signIn('mira', bakery)).toMatchObject({
    organization: { id: bakery },
  })
  // The pick is kept for the next time.
  expect(await app.signIn('mira')).toMatchObject({ organization: { id: bakery } })

  await app.service.wish({ unpaid: [own] })
  expect(await app.signIn('jonas')).toMatchObject({ organization: { id: own } })
  await app.service.wish({ refuse: { path: '/authenticate', status: 503 } })
  expect(await app.signIn('jonas')).toMatchObject({
    ok: false,
    reason: expect.stringContaining('returned an error (HTTP 503).'),
  })
})

test('only a plain refusal ends the session', async () => {
  const app = await launch()
  await app.signIn('jonas')
  const { getRefreshToken } = app.store
  const first = getRefreshToken()
  const both = await Promise.all([app.auth.refreshTokensOnly(), app.auth.refreshTokensOnly()])
  expect(both[0]).toBe(both[1])
  expect(both[0]).toMatchObject({ status: 'ok' })
  const renewed = getRefreshToken()
  expect(renewed).not.toBe(first)

  for (const trouble of [{ refuse: { path: '/token', status: 400 } }, { away: true }]) {
    await app.service.wish(trouble)
    expect(await app.auth.refreshTokensOnly()).toMatchObject({ status: 'transient' })
    expect(getRefreshToken()).toBe(renewed)
    await app.service.wish().catch(() => {})
  }
})

test('who was signed out elsewhere is signed out here', async () => {
  const app = await launch()
  await app.signIn('jonas')
  const logout = `${app.service.url}/auth/realms/tasmery/protocol/openid-connect/logout`
  const body = new URLSearchParams({ refresh_token: app.store.getRefreshToken() ?? '' })
  await fetch(logout, { method: 'POST', body })
  expect(await app.auth.refreshTokensOnly()).toMatchObject({ status: 'invalid_grant' })
  expect(app.store.getRefreshToken()).toBeNull()
  expect(await app.auth.freshAccessToken()).toBeNull()
})

test('after a sleep the server gets a fresh token before a turn may leave', async () => {
  const app = await launch()
  await app.startServer()
  await app.signIn('jonas')
  expect(app.auth.refreshQuorlCredentialAfterResume()).toBeNull()
  const old = app.store.getAccessToken()

  vi.setSystemTime(Date.now() + 3_600_000)
  onTestFinished(() => void vi.useRealTimers())
  const woken = app.auth.refreshQuorlCredentialAfterResume()
  expect(app.gate.isQuorlResumeCredentialGateActive()).toBe(true)
  const turn = app.gate.waitForQuorlResumeCredential()
  expect(await woken).toMatchObject({ status: 'ok' })
  expect(await turn).toBe(true)
  const { token } = await app.serverHolds()
  expect(token).toBe(app.store.getAccessToken())
  expect(token).not.toBe(old)
})

test('an identity server that hangs keeps nobody from signing out', async () => {
  const app = await launch()
  await app.service.wish({ tokenLifetimeS: 60 })
  expect(await app.signIn('jonas')).toMatchObject({ ok: true })
  // Short as it lives, it is used for a while.
  const token = app.store.getAccessToken()
  expect(await app.auth.freshAccessToken()).toBe(token)
  vi.setSystemTime(Date.now() + 40_000)
  onTestFinished(() => void vi.useRealTimers())
  await app.service.wish({ delayMs: 20_000 })
  const started = Date.now()
  const signedOut = app.signOut()
  // Nor from being signed out who quits meanwhile.
  await app.quitFlushes()
  expect(existsSync(join(app.folder, 'brisel/refresh-token.dat'))).toBe(false)
  expect(app.env()).not.toContain('QUORL')
  await signedOut
  // One wait of five seconds, not two.
  expect(Date.now() - started).toBeLessThan(9500)
  expect(app.store.getRefreshToken()).toBeNull()
})

test('a sign-out that a killed app had begun is finished by the next start', async () => {
  const killed = await launch()
  await killed.signIn('jonas')
  writeFileSync(join(killed.folder, 'brisel/.signing-out'), '')
  const app = await launch({ home: killed.folder, hosted: killed.service })
  expect(app.store.getRefreshToken()).not.toBeNull()
  await app.finishSignOut()
  expect(app.store.getRefreshToken()).toBeNull()
  expect(app.env()).not.toContain('QUORL')
  await expect.poll(killed.service.sessions).toEqual([])
  // Whoever signs in afterwards stays so.
  await app.signIn('mira')
  await app.finishSignOut()
  expect(app.store.getRefreshToken()).not.toBeNull()
})

test('a server never pays for one person with the credential of another', async () => {
  const app = await launch()
  await app.startServer()
  await app.signIn('mira')
  const ofMira = app.store.getAccessToken()
  await app.login('jonas')
  expect(await app.auth.refreshTokensOnly()).toMatchObject({ status: 'handoff_pending' })
  expect(await app.serverHolds()).toMatchObject({ token: ofMira })
})

test('an organisation that is changed on another device does not move the server here', async () => {
  const app = await launch()
  await app.startServer()
  await app.signIn('mira', organizationId('nordlicht'))
  await app.changeElsewhere(organizationId('harbour-market'))
  expect(await app.auth.refreshTokensOnly()).toMatchObject({ status: 'ok' })
  await app.stopServer()
  await app.startServer()
  expect(await app.serverHolds()).toEqual({
    token: app.store.getAccessToken(),
    organization: organizationId('nordlicht'),
    isReady: true,
  })
})

test('the session is there again at the next start', async () => {
  const first = await launch()
  await first.signIn('mira', organizationId('harbour-market'))
  await first.store.flushTokenStore()
  const next = await launch({ home: first.folder, hosted: first.service })
  await next.startServer()
  expect(await next.serverHolds()).toMatchObject({
    token: next.store.getAccessToken(),
    organization: organizationId('harbour-market'),
    isReady: true,
  })

  // A file that could not be removed brings nobody back who signed out.
  const file = join(first.folder, 'brisel/refresh-token.dat')
  const session = readFileSync(file)
  await next.signOut()
  await next.flushed()
  writeFileSync(file, session)
  const last = await launch({ home: first.folder, hosted: first.service })
  expect(last.store.getRefreshToken()).toBeNull()
  expect(existsSync(file)).toBe(false)
})

test('what was done without an account belongs to the organisation in which the sign-in ends', async () => {
  const [bakery, market] = ['nordlicht', 'harbour-market'].map(organizationId)
  const first = await launch()
  await first.startServer()
  await first.askServer('projects', { name: 'Bread' })
  // The token names the bakery, and renewals before the choice do so too, also after a restart.
  await first.login('mira')
  await first.auth.refreshTokensOnly()
  await first.stopServer()
  await first.store.flushTokenStore()
  const app = await launch({ home: first.folder, hosted: first.service })
  await app.auth.refreshTokensOnly()
  await app.startServer()
  expect(await app.signIn('mira', market)).toMatchObject({ ok: true, dataRootChanged: false })
  expect(await app.projects()).toEqual(['Bread'])
  expect(await app.serverHolds()).toMatchObject({ organization: market })
  await app.organizations.switchQuorlOrg(bakery ?? '')
  expect(await app.projects()).toEqual([])
  await app.organizations.switchQuorlOrg(market ?? '')
  expect(await app.projects()).toEqual(['Bread'])
})

test('who changes the organisation without having ended the sign-in leaves the data behind', async () => {
  const app = await launch()
  await app.startServer()
  await app.askServer('projects', { name: 'Bread' })
  await app.login('mira')
  await app.organizations.switchQuorlOrg(organizationId('harbour-market'))
  expect(await app.projects()).toEqual([])
  await app.organizations.switchQuorlOrg(organizationId('nordlicht'))
  expect(await app.projects()).toEqual(['Bread'])
})

test('a sign-in whose end failed leaves work in the organisation that its token named', async () => {
  const [bakery, market] = ['nordlicht', 'harbour-market'].map(organizationId)
  const refuse = { path: '/authenticate', status: 503 }
  let app = await launch()
  const restart = async () => {
    await app.stopServer()
    await app.store.flushTokenStore()
    app = await launch({ home: app.folder, hosted: app.service })
    await app.startServer()
  }
  await app.startServer()
  await app.service.wish({ refuse })
  expect(await app.signIn('mira')).toMatchObject({ ok: false })
  await app.askServer('projects', { name: 'Bread' })
  await app.auth.refreshTokensOnly()
  expect(await app.serverHolds()).toMatchObject({ organization: bakery })
  await restart()
  await app.service.wish()
  await app.changeElsewhere(market)
  await restart()
  expect(await app.projects()).toEqual(['Bread'])
  expect(await app.serverHolds()).toMatchObject({ organization: bakery })

  // What fails on the way to another organisation leaves all as it was.
  await app.service.wish({ refuse: { path: '/switch-organization', status: 503 } })
  expect(await app.organizations.switchQuorlOrg(bakery ?? '')).toMatchObject({ ok: false })
  expect(await app.projects()).toEqual(['Bread'])
  await app.service.wish()
  await app.organizations.switchQuorlOrg(market ?? '')
  expect(await app.projects()).toEqual([])
  expect(await app.serverHolds()).toMatchObject({ organization: market })
  await app.organizations.switchQuorlOrg(bakery ?? '')
  expect(await app.projects()).toEqual(['Bread'])
  expect(await app.serverHolds()).toMatchObject({ organization: bakery })
})

test('data from before accounts belongs to the organisation in which somebody takes it', async () => {
  const old = await launch()
  await old.startServer()
  await old.askServer('projects', { name: 'Bread' })
  await old.stopServer()
  writeFileSync(join(old.folder, 'brisel/.pre-existing-data'), '{"hadData":true,"incumbent":null}')

  const app = await launch({ home: old.folder, hosted: old.service })
  await app.startServer()
  await app.signIn('mira', organizationId('harbour-market'))
  expect(await app.projects()).toEqual([])
  // That a server has started there is no work yet.
  expect(app.earlierData.pendingOwnership()).toMatchObject({ pending: true, newerWork: null })
  await app.askServer('projects', { name: 'Cakes' })
  const newerWork = join(old.folder, 'brisel/accounts/mira')
  expect(app.earlierData.pendingOwnership()).toMatchObject({ pending: true, newerWork })
  expect(await app.earlierData.decideOwnership({ accountId: 'mira', keepExisting: true })).toEqual({
    ok: true,
    keptExisting: true,
  })
  expect(await app.projects()).toEqual(['Bread'])
  await app.organizations.switchQuorlOrg(organizationId('nordlicht'))
  expect(await app.projects()).toEqual([])
  await app.organizations.switchQuorlOrg(organizationId('harbour-market'))
  expect(await app.projects()).toEqual(['Bread'])
})
