/*
 * Runs failureNotice over tables of codes and facts, and checks the titles and the order of the
 * actions that come out. A second table does the same as the phone app, where the body may not
 * speak of funds, credit, balance or upgrades. Two single tests cover a code that is also a
 * built-in property name, and the limits of the retry deadline.
 */
import { expect, test } from 'vitest'
import { host } from '../../../../platform/host'
import type { DisplayMessage } from '../../../lib/turn/types'
import { failureNotice } from './failure-notices'
import type { NoticeFacts } from './notice'
import { retryDeadline } from './RateLimitCard'

/**
 * Retry and switching are both possible by default, while usage is unknown. A row states only what
 * differs, and "more" comes last so that it can replace any of these.
 */
const facts = (message: Partial<DisplayMessage>, more: Partial<NoticeFacts> = {}): NoticeFacts => ({
  message: { role: 'error', ...message },
  canRetry: true,
  canSwitchToRuv: true,
  model: 'some-model',
  productName: 'Brisel',
  usage: null,
  // Refuses every tier, so 'upgrade' appears in none of the expected actions and adding funds
  // takes the lead.
  canOffer: (_tier): _tier is never => false,
  ...more,
})

/**
 * The mix that makes token_limit offer the switch: the balance is gone, but half of the free
 * tokens remain.
 */
const RUV_LEFT = {
  reachable: true,
  freeTokens: { limit: 10, remaining: 5 },
  balance: { alert: 'depleted' },
}

test.each<[string, NoticeFacts, string, readonly string[]]>([
  ['turn_lost', facts({}), 'The answer was cut off', ['retry']],
  ['turn_lost', facts({}, { canRetry: false }), 'The answer was cut off', []],
  ['model_timeout', facts({}, { canRetry: false }), "The model didn't respond", ['openSettings']],
  [
    'unknown_model',
    facts({ failedModel: ' x ' }),
    '"x" isn\'t a model we can use',
    ['openSettings'],
  ],
  ['token_limit', facts({}), 'Task stopped', ['console']],
  ['token_limit', facts({}, { usage: RUV_LEFT }), 'Task stopped', ['console', 'switchToRuv']],
  [
    'token_limit',
    facts({}, { usage: RUV_LEFT, model: 'verdile_ruv' }),
    'Task stopped',
    ['console'],
  ],
  [
    'model_access_denied',
    facts({ failedModel: 'opal' }),
    'Opal needs credits',
    ['console', 'switchToRuv'],
  ],
  [
    'provider_overloaded',
    facts({ providerLabel: 'Acme' }),
    'Acme is having a temporary issue',
    ['openSettings', 'retry'],
  ],
  [
    'budget_exceeded',
    facts({ budgetScope: 'org', budgetPeriod: 'month' }),
    "Your organization's monthly budget is used up",
    ['console'],
  ],
])('%s', (code, given, title, ways) => {
  // The code goes in last, so the first column decides it and the rows needn't repeat it in their
  // message.
  const notice = failureNotice({ ...given, message: { ...given.message, code } })
  expect([notice?.title, notice?.actions?.map(({ to }) => to)]).toEqual([title, ways])
})

test.each<[string, NoticeFacts, string, string, readonly string[]]>([
  ['included_allowance_exhausted', facts({}), 'Usage', 'Task stopped', []],
  ['token_limit', facts({}, { usage: RUV_LEFT }), 'Usage', 'Task stopped', ['switchToRuv']],
  ['budget_exceeded', facts({ budgetScope: 'org' }), 'Usage', 'Task stopped', []],
  [
    'model_not_in_tier',
    facts({ failedModel: 'opal' }),
    'Model',
    "Opal isn't available right now",
    ['switchToRuv'],
  ],
])('in the phone app %s says nothing of money', (code, given, kind, title, ways) => {
  // The host object is shared by the tests in this module. Without the finally below, one failed
  // check would leave the later tests in the phone app.
  Object.assign(host, { isMobileShell: true })
  try {
    const notice = failureNotice({ ...given, message: { ...given.message, code } })
    const shown = [notice?.kind, notice?.title, notice?.actions?.map(({ to }) => to)]
    expect(shown).toEqual([kind, title, ways])
    expect(notice?.body).not.toMatch(/fund|credit|balance|upgrade/i)
  } finally {
    Object.assign(host, { isMobileShell: false })
  }
})

test('a failure without a name has no notice', () => {
  // Plain objects inherit a property of this name, so a lookup that didn't ask for own keys would
  // find a function where null is expected.
  expect(failureNotice(facts({ code: 'constructor' }))).toBeNull()
})

test('a wait counts only with its zone, and never lasts longer than ten minutes', () => {
  const now = Date.parse('2026-01-01T12:00:00Z')
  const seconds = (at: unknown) => (retryDeadline(at, now) - now) / 1000
  // 13:01:00+01:00 is 12:01:00 in UTC, hence 60 seconds. The third time has no zone and the fourth
  // is no string, so neither makes anybody wait.
  expect(
    ['2026-01-01T12:00:20Z', '2026-01-01T13:01:00+01:00', '2026-01-01T12:00:20', null].map(seconds),
  ).toEqual([20, 60, 0, 0])
  // Two hours would be 7200 seconds; the limit cuts them to 600.
  expect(seconds('2026-01-01T14:00:00Z')).toBe(600)
})
