import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { parseWebOrganizations } from './organizations'
import type * as SignIn from './sign-in'

const A = '0f8fad5b-d9cb-469f-a165-70867728950e'
const B = '7c9e6679-7425-40de-944b-e07fc1f90ae7'
const RECORD = 'vekko.organizationTransition'

const part = (claims: object) => btoa(JSON.stringify(claims)).replaceAll('=', '')
const tokenFor = (organization: string, lifetimeS = 300): string => {
  const iat = Math.floor(Date.now() / 1000)
  const claims = {
    sub: 'mira',
    iat,
    exp: iat + lifetimeS,
    activate_organization: { id: organization },
  }
  return `${part({})}.${part(claims)}.s`
}

type Answer = () => Response | Promise<Response>
const json =
  (body: unknown, status = 200): Answer =>
  () =>
    new Response(JSON.stringify(body), { status })
const never: Answer = () => new Promise(() => undefined)
const tokens =
  (organization: string, lifetimeS?: number): Answer =>
  () => {
    const token = tokenFor(organization, lifetimeS)
    return Response.json({ access_token: token, refresh_token: token })
  }

// Browsers have it, and so does every Node after the oldest that runs these tests.
Reflect.set(Promise, 'withResolvers', () => {
  const made: { resolve?: unknown; reject?: unknown } = {}
  const promise = new Promise((resolve, reject) => Object.assign(made, { resolve, reject }))
  return { promise, ...made }
})

/** What the services answer, by the last part of the address. */
let answers: Record<string, Answer>
const reload = vi.fn()
const assign = vi.fn()

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  reload.mockClear()
  const href = 'https://brisel.a.example/c/7'
  vi.stubGlobal('location', {
    href,
    origin: new URL(href).origin,
    pathname: '/c/7',
    reload,
    assign,
  })
  vi.stubGlobal('navigator', {
    locks: { request: async (_: string, __: object, run: (lock: object) => unknown) => run({}) },
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  answers = {
    token: tokens(A),
    'organization-switch': json({
      protocolVersion: 1,
      expectedOrganizationEnforced: true,
      enabled: true,
    }),
    'switch-organization': json({}),
  }
  vi.stubGlobal('fetch', async (url: string) => {
    const name = new URL(url, 'https://a.example').pathname.split('/').at(-1) ?? ''
    return (answers[name] ?? json({}, 404))()
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** The page of somebody whose last token was good for this long. */
async function openPage(lifetimeS?: number): Promise<typeof SignIn> {
  vi.resetModules()
  const page = await import('./sign-in')
  const token = tokenFor(A)
  answers['token'] = tokens(A, lifetimeS)
  await page.identityClient.init({ token, refreshToken: token, checkLoginIframe: false })
  return page
}

test('a slow identity server keeps nobody waiting whose token is still good', async () => {
  const page = await openPage(20)
  vi.useFakeTimers()
  answers['token'] = never
  const token = page.getAccessToken()
  await vi.advanceTimersByTimeAsync(4999)
  expect(await Promise.race([token, Promise.resolve('waiting')])).toBe('waiting')
  await vi.advanceTimersByTimeAsync(1)
  expect(await token).toBe(page.identityClient.token)

  await vi.advanceTimersByTimeAsync(30_000)
  const late = page.getAccessToken()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await Promise.race([late, Promise.resolve('waiting')])).toBe('waiting')
})

describe('a change of organisation', () => {
  const unconfirmed = {
    ok: false,
    reason: 'We could not confirm the organization change. Reload to continue.',
    reloadRequired: true,
  }
  const unchanged = (reason: string) => ({ ok: false, reason, reloadRequired: false })

  test.each([
    ['arrives', {}, B, { ok: true, activeOrgId: B, reloadRequired: true }],
    [
      'is refused',
      { 'switch-organization': json({}, 403) },
      A,
      unchanged('We could not change organization. Nothing changed.'),
    ],
    ['fails half way', { 'switch-organization': json({}, 500) }, A, unconfirmed],
    ['is confirmed, but the new token names the old one', {}, A, unconfirmed],
    [
      'is not offered',
      { 'organization-switch': json({ enabled: true }) },
      A,
      unchanged('Changing organization is not available. Nothing changed.'),
    ],
  ])('that %s', async (_name, given, next, outcome) => {
    const page = await openPage()
    Object.assign(answers, given, { token: tokens(next) })
    expect(await page.switchWebOrganization(B)).toMatchObject(outcome)
    expect(reload).toHaveBeenCalledTimes(outcome.reloadRequired ? 1 : 0)
    const phase = JSON.parse(localStorage.getItem(RECORD) ?? '{}')?.phase
    expect(phase).toBe(outcome.reloadRequired ? 'reload' : undefined)
  })
})

describe('the list of organisations', () => {
  const bakery = { id: 'b', name: 'bakery', displayName: 'The Bakery' }
  const own = { organization: { id: 'p', name: 'personal_mira' } }

  test('puts companies first, and calls a nameless personal one so', () => {
    expect(parseWebOrganizations({ results: [own, bakery] }, 'mira')).toEqual([
      { id: 'b', name: 'bakery', displayName: 'The Bakery', isPersonal: false },
      { id: 'p', name: 'personal_mira', displayName: 'Personal', isPersonal: true },
    ])
  })
  test('is refused as a whole when a part is not understood', () => {
    expect(() => parseWebOrganizations([bakery, { name: 'no id' }], 'mira')).toThrow('no id')
    expect(() => parseWebOrganizations({}, 'mira')).toThrow('no list')
  })
})
