/*
 * Checks how the hosted service's addresses are built, how plan data is parsed and compared, and
 * how the wait for somebody paying runs its course. The plan tier and the billing watch live in
 * module state that outlasts a single test. So each watch test begins by arming anew, which resets
 * every field, and passes its own times instead of reading the clock. Listeners are stopped at the
 * end of the test that added them.
 */
import { describe, expect, test, vi } from 'vitest'
import { hostedServiceUrl } from '../../../shared/hosted/hosted-services'
import { BILLING_URL, registrationUrl, upgradeUrl, withOrganizationContext } from './hosted-links'
import { notifyOrganizationChange, onOrganizationChange } from '../organization/organizationChanges'
import {
  armBillingReturnWatch,
  billingReturnPollInterval,
  billingReturnWatchActive,
  billingReturnWatchSnapshot,
  currentPlanTier,
  noteWindowBlur,
  noteWindowFocus,
  onBillingReturnWatchChange,
  onCurrentPlanTierChange,
  setBillingReturnPollStart,
  setCurrentPlanTier,
} from './plan-signals'
import {
  nextTier,
  parseAllowanceWindow,
  planRequirementOf,
  thresholdsReached,
  tierAtLeast,
} from './plan-tiers'

// Whatever follows "api" in the host carries over to the other services. The console has no prefix
// of its own, so "api-pr-4" becomes plain "pr-4".
test('an environment’s services are found by the address of its API', () => {
  expect(hostedServiceUrl('auth', 'https://api.a.example')).toBe('https://auth.a.example')
  expect(hostedServiceUrl('auth', 'https://api-pr-4.a.example')).toBe('https://auth-pr-4.a.example')
  expect(hostedServiceUrl('console', 'https://api-pr-4.a.example')).toBe('https://pr-4.a.example')
})

test('a link says whose page it opens, and where the wish began', () => {
  expect(withOrganizationContext(BILLING_URL)).toBe(BILLING_URL)
  const url = new URL(upgradeUrl('free', { organizationId: 'o 1' }, 'usage_bar'))
  expect(Object.fromEntries(url.searchParams)).toEqual({
    upgrade: 'plus',
    organization: 'o 1',
    start_surface: 'brisel_usage_bar',
  })
  // An empty context and an unknown surface add no parameter, so the address ends right after the
  // tier.
  expect(upgradeUrl('pro', {}, 'elsewhere')).toMatch(/\?upgrade=pro$/)
  // Reading the parameter decodes it, which shows that the inner address kept its own query whole.
  const back = new URL(registrationUrl('desktop')).searchParams.get('redirect_uri')
  expect(back).toMatch(/\/\?welcome=1&from=desktop$/)
})

describe('plans', () => {
  // An unknown window, a text that is no number and a missing percentage each give null. '120' is
  // read as a number and cut to 100, and an empty reset time becomes null.
  test.each([
    [{ window: '1d', percentUsed: 5 }, null],
    [{ window: '5h', percentUsed: 'abc' }, null],
    [{ window: '5h' }, null],
    [
      { window: '5h', percentUsed: '120', resetsAt: '' },
      { window: '5h', percentUsed: 100, resetsAt: null },
    ],
  ])('the window %j', (raw, expected) => {
    expect(parseAllowanceWindow(raw)).toEqual(expected)
  })

  test('what this app does not know meets no demand, and makes none', () => {
    // An unknown tier ranks -1, below every plan, while an unknown requirement is met by any tier.
    expect(tierAtLeast('plus', 'pro')).toBe(false)
    expect(tierAtLeast('enterprise', 'plus')).toBe(false)
    expect(tierAtLeast('free', 'enterprise')).toBe(true)
    expect([nextTier('free'), nextTier('pro'), nextTier('enterprise')]).toEqual([
      'plus',
      null,
      null,
    ])
    // 94 has passed 80 and 90 but not 95, hence 2; undefined turns into NaN, which reaches none.
    expect([79.9, 80, 94, 100, undefined].map(thresholdsReached)).toEqual([0, 1, 2, 3, 0])
    expect(planRequirementOf({ allowance_window: '7d', required_tier: 'free' })).toEqual({
      allowanceWindow: '7d',
      requiredTier: null,
    })
  })

  test('screens hear of another plan once', () => {
    const heard = vi.fn()
    const stop = onCurrentPlanTierChange(heard)
    // The second 'plus' changes nothing and is not told; the empty text is stored as null, which
    // is a change.
    for (const tier of ['plus', 'plus', '']) setCurrentPlanTier(tier)
    expect(heard.mock.calls).toEqual([['plus'], [null]])
    expect(currentPlanTier()).toBeNull()
    stop()
  })
})

describe('who went off to pay', () => {
  const MINUTE = 60_000

  test('is waited for half an hour', () => {
    const heard = vi.fn()
    const stop = onBillingReturnWatchChange(heard)
    armBillingReturnWatch(0)
    // Arming again restarts the half hour: minute 40 is exactly 30 after minute 10 and still
    // counts, minute 41 does not. That last question itself disarms the watch, so the listener
    // hears two armings and one end.
    armBillingReturnWatch(10 * MINUTE)
    expect(billingReturnWatchActive(40 * MINUTE)).toBe(true)
    expect(billingReturnWatchActive(41 * MINUTE)).toBe(false)
    expect(billingReturnWatchSnapshot().armedAt).toBeNull()
    expect(heard).toHaveBeenCalledTimes(3)
    stop()
  })

  test('is looked after more often at first, once back', () => {
    armBillingReturnWatch(0)
    // Focus without a blur before it is no return, since the window was never left.
    noteWindowFocus()
    expect(billingReturnWatchSnapshot().returned).toBe(false)
    setBillingReturnPollStart(5)
    noteWindowBlur()
    noteWindowFocus()
    expect(billingReturnWatchSnapshot()).toMatchObject({ returned: true, pollStart: null })
    // Past the half hour the watch still holds, because a return has been noted.
    expect(billingReturnWatchActive(40 * MINUTE)).toBe(true)
    // Each limit belongs to the slower step: at exactly 2 minutes the wait is already 30 seconds,
    // and at 10 there is no further look.
    const waits = [0, 2, 5, 10].map((minutes) => billingReturnPollInterval(minutes * MINUTE))
    expect(waits).toEqual([15_000, 30_000, 60_000, null])
  })
})

test('one listener that fails does not keep a change of organisation from the others', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const heard = vi.fn()
  const stops = [
    onOrganizationChange(() => {
      // The failing listener is registered first, and the other must still be called.
      throw new Error('secret')
    }),
    onOrganizationChange(heard),
  ]
  notifyOrganizationChange('me')
  expect(heard).toHaveBeenCalledExactlyOnceWith('me')
  expect(log.mock.calls.join()).toContain('organization_a_change_listener_threw')
  for (const stop of stops) stop()
  notifyOrganizationChange(null)
  expect(heard).toHaveBeenCalledTimes(1)
  log.mockRestore()
})
