import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { notifyOrganizationChange } from '../../../lib/organization/organizationChanges'
import { setCurrentPlanTier } from '../../../lib/hosted/plan-signals'
import { host } from '../../../platform/host'
import { installId } from '../install-id'
import { createAnalyticsClient, type AnalyticsSettings } from './client'

const SETTINGS: AnalyticsSettings = {
  productionKey: 'phc_production',
  captureHost: 'https://events.example',
  isSending: true,
  isDesktop: true,
}

interface Sent {
  readonly event: string
  readonly api_key: string
  readonly distinct_id: string
  readonly properties: Readonly<Record<string, unknown>>
  readonly uuid?: string
  readonly timestamp: string
}
const sent: Sent[] = []
let isReachable = true

const tokenOf = (claims: object): string => `a.${btoa(JSON.stringify(claims))}.b`
const MIRA = {
  sub: 'mira',
  email: 'Mira@A.example',
  realm_access: { roles: ['pro'] },
  activate_organization: { id: 'o1', name: 'acme' },
}

beforeEach(() => {
  sent.length = 0
  isReachable = true
  vi.stubGlobal('fetch', async (url: string, request?: { body: string }) => {
    if (!isReachable) throw new Error('offline')
    if (!url.startsWith('https://events.example')) {
      return new Response(JSON.stringify({ organizationId: 'acting' }))
    }
    sent.push(JSON.parse(request?.body ?? ''))
    return new Response()
  })
  vi.spyOn(host, 'getAccessToken').mockResolvedValue(null)
  vi.spyOn(host, 'getVersionInfo').mockResolvedValue({
    app: '2.1',
    ui: null,
    source: 'bundled',
    buildKind: 'prod',
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  localStorage.clear()
  installId.set(null)
})

const signIn = (claims: object): void => {
  vi.mocked(host.getAccessToken).mockResolvedValue(tokenOf(claims))
}

describe('the client', () => {
  test.each([
    ['without a key', { productionKey: '' }, ''],
    ['from a development build', { isSending: false }, ''],
    ['from a test', {}, '?ci=1&analytics_debug=1'],
  ])('nothing is sent %s', async (_name, changes, query) => {
    history.replaceState(null, '', `/${query}`)
    signIn(MIRA)
    const { captureEvent } = createAnalyticsClient({ ...SETTINGS, ...changes })
    expect(await captureEvent('first_query')).toBe(false)
    expect(sent).toEqual([])
    history.replaceState(null, '', '/')
  })

  test('nothing is sent while the person has switched it off', async () => {
    const pref = vi.spyOn(host, 'getUsageEventsPref').mockResolvedValue(false)
    signIn(MIRA)
    const { captureEvent } = createAnalyticsClient(SETTINGS)
    expect(await captureEvent('first_query')).toBe(false)
    expect(sent).toEqual([])
    // A web page has no such switch.
    pref.mockResolvedValue(null)
    expect(await captureEvent('first_query')).toBe(true)
  })

  test('who is not signed in is a browser, and the app’s own values count', async () => {
    installId.set('0123456789abcdef')
    const { captureEvent } = createAnalyticsClient(SETTINGS)
    const uuid = '0f8fad5b-d9cb-469f-a165-70867728950e'
    const properties = { surface: 'mine', build_kind: null }
    await captureEvent('update_phase', properties, { uuid, timestamp: '2026-01-02T03:04:05Z' })
    await captureEvent('first_query', {}, { uuid: 'odd', timestamp: 'odd' })
    const [told, other] = sent
    expect(told).toMatchObject({
      api_key: 'phc_production',
      distinct_id: localStorage.getItem('brisel_device_id'),
      uuid,
      timestamp: '2026-01-02T03:04:05.000Z',
      properties: {
        surface: 'desktop',
        build_kind: null,
        aid: '0123456789abcdef',
        $lib: 'brisel-desktop',
      },
    })
    expect(told?.properties).not.toHaveProperty('$set')
    expect(other).not.toHaveProperty('uuid')
  })

  test('a person is joined to their browser once, and anew after a sign-out', async () => {
    signIn(MIRA)
    const names = () => sent.map(({ event, distinct_id }) => `${event} ${distinct_id}`).toSorted()
    const { captureEvent, reset } = createAnalyticsClient(SETTINGS)
    await captureEvent('composer_ready')
    await captureEvent('first_query')
    await vi.waitFor(() =>
      expect(names()).toEqual(['$identify mira', 'composer_ready mira', 'first_query mira']),
    )
    expect(sent.find(({ event }) => event === 'composer_ready')?.properties).toMatchObject({
      sso_organization_id: 'o1',
      acting_organization_id: 'acting',
      $set: { email: 'mira@a.example', plan_tier: 'pro', is_free_tier: false },
    })
    const device = localStorage.getItem('brisel_device_id')

    sent.length = 0
    await createAnalyticsClient(SETTINGS).captureEvent('first_query')
    await new Promise((resolve) => setTimeout(resolve, 5))
    expect(names()).toEqual(['first_query mira'])

    reset()
    signIn({ sub: 'jonas' })
    sent.length = 0
    await captureEvent('first_query')
    await vi.waitFor(() => expect(names()).toEqual(['$identify jonas', 'first_query jonas']))
    expect(localStorage.getItem('brisel_device_id')).not.toBe(device)
    expect(JSON.stringify(sent)).not.toContain('mira')
  })

  test('another organisation or plan is read anew', async () => {
    signIn(MIRA)
    const { captureEvent } = createAnalyticsClient(SETTINGS)
    await captureEvent('first_query')
    signIn({ ...MIRA, activate_organization: { id: 'o2' } })
    notifyOrganizationChange('mira')
    setCurrentPlanTier('plus')
    await captureEvent('token_cap_hit')
    setCurrentPlanTier(null)
    expect(sent.at(-1)?.properties).toMatchObject({
      sso_organization_id: 'o2',
      sso_plan_tier: 'plus',
    })
  })

  test('other builds report to a project of their own, and an unknown one is asked again', async () => {
    vi.useFakeTimers()
    const version = vi.mocked(host.getVersionInfo)
    version.mockRejectedValue(new Error('starting'))
    const { captureEvent } = createAnalyticsClient(SETTINGS)
    const first = captureEvent('first_query')
    await vi.runAllTimersAsync()
    expect(await first).toBe(true)
    expect(version).toHaveBeenCalledTimes(4)
    version.mockResolvedValue({ app: '', ui: null, source: 'bundled', buildKind: 'preview' })
    await captureEvent('first_query')
    vi.useRealTimers()
    expect(sent.map(({ api_key }) => api_key === SETTINGS.productionKey)).toEqual([true, false])
    expect(sent[0]?.properties).not.toHaveProperty('build_kind')
  })

  test('what does not arrive says so', async () => {
    isReachable = false
    expect(await createAnalyticsClient(SETTINGS).captureEvent('first_query')).toBe(false)
  })
})
