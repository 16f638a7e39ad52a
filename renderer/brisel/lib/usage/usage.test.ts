/*
 * Checks how usage figures turn into labels, warning levels, notices and links. Plain numbers come
 * first, then the single notice chosen for one reading, then the events that arise between an
 * earlier and a later reading. The tables share small builders that make partial usage records,
 * and the test bodies add `reachable: true` to them. A notice is compared by its dismiss key and
 * the keys of its actions, an event by its kind, so order and level count as much as presence.
 */
import { describe, expect, test } from 'vitest'
import { type NoticeOptions, noticeDismissKey } from './allowance-notice'
import { allowanceNotice } from './composer-notice'
import { billingNotice, withUsageNotices } from './usage-events'
import { usageActionUrl } from './usage-links'
import {
  balanceCarries,
  balanceLowLevel,
  freeAllowanceStatus,
  freeLowLevel,
  type UsageRecord,
  usageSignature,
} from './usage-record'
import { budgetExceededText, formatUsagePercent, resetsInLabel, USAGE_ACTIONS } from './usage-texts'

// Fractions become percentages with at most one decimal: 0.004 is 0.4%, while 0.0004 would be
// 0.04% and falls to 0%. Results stay between 0% and 100%, so 1.7 and -0.2 land on the ends, and
// text that is no number reads as 0%.
test.each([
  [0.004, '0.4%'],
  [0.0004, '0%'],
  [0.5, '50%'],
  [0.995, '99.5%'],
  [0.9999, '100%'],
  [1.7, '100%'],
  [-0.2, '0%'],
  ['much', '0%'],
])('%j reads as %s', (fraction, expected) => expect(formatUsagePercent(fraction)).toBe(expected))

test('levels, balances and allowances at their edges', () => {
  // The argument is the share that is left, and the level rises as it shrinks. `map` also passes
  // the index, so a second parameter added to these functions would receive it here.
  expect([0.15, 0.05, 0.01].map(freeLowLevel)).toEqual([1, 2, 3])
  // Balances are judged in dollars, not shares: 4 gives level 2, 0.5 gives level 4, and 12 gives
  // 0, which means not low.
  expect([4, 0.5, 12].map(balanceLowLevel)).toEqual([2, 4, 0])
  // The same 4.99 carries on only with a working automatic top-up beside it, and a `depleted`
  // alert outweighs even 50 dollars.
  expect(balanceCarries({ usd: 4.99 }, null)).toBe(false)
  expect(balanceCarries({ usd: 4.99 }, { enabled: true, status: 'ok' })).toBe(true)
  expect(balanceCarries({ usd: 50, alert: 'depleted' }, { enabled: true, status: 'ok' })).toBe(
    false,
  )
  // What remains is fixed at 9, so the limit alone decides: 0 is no grant, -1 gives no figure to
  // show, and 10 has room.
  const statusOf = (limit: number) =>
    freeAllowanceStatus({ reachable: true, freeTokens: { limit, remaining: 9 } }).status
  expect([0, -1, 10].map(statusOf)).toEqual(['no_grant', 'no_figure', 'has_room'])
  // An unreachable reading has no signature at all, which keeps it distinct from a reachable one
  // whose fields are mostly empty.
  expect(usageSignature({ reachable: false })).toBeNull()
  expect(usageSignature({ reachable: true, plan: { tier: 'plus' } })).toBe('false|no_figure|plus|')
})

/**
 * Worked out once when the module loads and set a minute ahead, so the windows have not reset
 * while the cases run.
 */
const soon = new Date(Date.now() + 60_000).toISOString()
const plan = (tier: string, percentUsed: number) => ({
  tier,
  windows: [{ window: '7d', percentUsed, resetsAt: soon }],
})
/**
 * `house` names no tier, while `paid` needs `pro`. That is why a full `plus` window says nothing
 * about `paid`, and its balance is judged instead.
 */
const house = { model: 'verdile_ruv' }
const paid = { model: 'gpt-5', coveredByTier: 'pro' }

describe('the notice above the composer', () => {
  // Each row holds a name, the usage, the options, the expected dismiss key and the action keys in
  // order. A key ends in its level where there is one: 8 of 100 tokens left gives `free_low:2`,
  // and a window at 90 gives `window_low:7d:2`, though one at 85 gives nothing.
  test.each<[string, UsageRecord, NoticeOptions, string | null, string]>([
    ['no figures', { reachable: false, balance: { usd: 0 } }, paid, null, ''],
    ['another provider', { balance: { usd: 1 } }, { ...paid, providerType: 'openai' }, null, ''],
    [
      'a refused card before all else',
      { autoTopUp: { status: 'payment_failed' }, plan: plan('plus', 100) },
      house,
      'auto_top_up_failed',
      'addFunds updatePaymentMethod',
    ],
    [
      'an empty balance',
      { balance: { canConsume: false } },
      paid,
      'balance_empty',
      'addFunds setUpAutoTopUp',
    ],
    [
      'an empty balance that no free model needs',
      { balance: { canConsume: false }, freeTokens: { limit: 10, remaining: 9 } },
      house,
      null,
      '',
    ],
    ['a low balance', { balance: { usd: 4 } }, paid, 'balance_low:2', 'addFunds setUpAutoTopUp'],
    [
      'a bank that is slow',
      { balance: { usd: 4 }, autoTopUp: { enabled: true, status: 'pending_action' } },
      paid,
      'balance_low:2',
      '',
    ],
    [
      'a used allowance',
      { freeTokens: { limit: 10, remaining: 0 } },
      house,
      'free_used',
      'viewUsage',
    ],
    ['one without limit', { freeTokens: { limit: -1 } }, house, null, ''],
    [
      'a low allowance',
      { freeTokens: { limit: 100, remaining: 8 } },
      house,
      'free_low:2',
      'viewUsage',
    ],
    ['a window at 85', { plan: plan('plus', 85) }, house, null, ''],
    ['a window at 90', { plan: plan('plus', 90) }, house, 'window_low:7d:2', 'viewUsage upgrade'],
    ['a used window', { plan: plan('pro', 100) }, paid, 'window_exhausted', 'addFunds'],
    [
      'a used window with a purse',
      { plan: plan('pro', 100), balance: { usd: 2 } },
      paid,
      'window_on_wallet:7d',
      'viewUsage',
    ],
    [
      'a model outside the plan',
      { plan: plan('plus', 100), balance: { usd: 4 } },
      paid,
      'balance_low:2',
      'addFunds setUpAutoTopUp',
    ],
  ])('with %s', (_, usage, options, key, actions) => {
    // `reachable` stands before the spread so that a row can override it, as the first one does.
    const notice = allowanceNotice({ reachable: true, ...usage }, options)
    // Without a notice this must be exactly null. The expression passes null through, so an
    // undefined result would fail the row.
    expect(notice && noticeDismissKey(notice)).toBe(key)
    expect((notice?.actions ?? []).map((action) => action.key).join(' ')).toBe(actions)
  })
})

test('times say the day only when it is another', () => {
  // Months count from zero, so 5 is June. Both this and `at` use local time, which keeps the
  // expected hours the same in any time zone.
  const now = new Date(2026, 5, 3, 9).getTime()
  const at = (day: number) => new Date(2026, 5, day, 14, 5).toISOString()
  // `\s` also accepts the narrow no-break space that some locale data puts before PM.
  expect(resetsInLabel(at(3), now)).toMatch(/^2:05\sPM$/)
  expect(resetsInLabel(at(4), now)).toMatch(/^Jun 4, 2:05\sPM$/)
  // A time that has passed, an unreadable one and a missing one all give null, so no label is
  // shown.
  expect([at(2), 'soon', null].map((text) => resetsInLabel(text, now))).toEqual([null, null, null])
})

test('members are led to billing, where the owner can act', () => {
  const isBillingOwner = true
  // Without the owner flag the link carries no query, and with it `exhausted=1` is added. An
  // upgrade link names its tier even without the flag.
  expect(usageActionUrl(USAGE_ACTIONS.addFunds)).not.toContain('?')
  expect(usageActionUrl(USAGE_ACTIONS.addFunds, { isBillingOwner })).toContain('exhausted=1')
  expect(usageActionUrl({ key: 'upgrade', tier: 'pro' })).toContain('upgrade=pro')
})

test('a budget that is used up names who can raise it, and what still works', () => {
  expect(budgetExceededText({ budgetScope: 'all_members' })).toContain('an administrator')
  const usage = { reachable: true, freeTokens: { limit: 9, remaining: 9 } }
  // The dot does not match a line break, so both phrases must stand on one line and in this order.
  // The free allowance is mentioned with 9 of 9 tokens left.
  expect(budgetExceededText({ usage, budgetScope: 'org' })).toMatch(
    /owner or admin.*free allowance/,
  )
})

describe('what happened between two readings', () => {
  // The limit is 100, so the argument is also the percentage left.
  const free = (remaining: number) => ({ freeTokens: { limit: 100, remaining } })
  const windows = (percentUsed: number) => ({
    plan: { tier: 'plus', windows: [{ window: '5h', percentUsed }] },
  })
  const topUp = (status: string) => ({ autoTopUp: { enabled: true, status } })
  const rich = { balance: { usd: 50 } }
  const poor = { balance: { usd: 0.4 } }
  const empty = { balance: { usd: 0, canConsume: false } }

  // An event needs a step to be crossed, not merely a low figure: going from 9 to 8 is silent,
  // while 9 to 4 reports again. Windows behave alike, with 91 to 93 silent and 93 to 96 reported.
  test.each<[string, UsageRecord, UsageRecord, NoticeOptions, string]>([
    ['the allowance is gone', free(3), free(0), {}, 'free_used'],
    ['it was gone before', free(0), free(0), {}, ''],
    ['a purse goes on', free(3), { ...free(0), ...rich }, {}, ''],
    ['a nearly empty one goes on for a little', free(3), { ...free(0), ...poor }, {}, 'free_used'],
    ['nothing goes on', free(3), { ...free(0), ...empty }, {}, ''],
    ['little is left', free(50), free(9), {}, 'free_low'],
    ['as little as before', free(9), free(8), {}, ''],
    ['less than that', free(9), free(4), {}, 'free_low'],
    ['a model that is paid for', free(50), free(9), { model: 'tarn-4-large' }, ''],
    ['another provider', free(50), free(9), { providerType: 'anthropic' }, ''],
    ['a window fills', windows(70), windows(91), {}, 'window_low'],
    ['a little more', windows(91), windows(93), {}, ''],
    ['the next step', windows(93), windows(96), {}, 'window_low'],
    ['it is full', windows(96), windows(100), {}, 'window_exhausted'],
    ['a plan without the model', windows(96), windows(100), { coveredByTier: 'pro' }, ''],
    ['a card is refused', topUp('ok'), topUp('payment_failed'), {}, 'auto_top_up_failed'],
  ])('%s', (_, before, now, options, expected) => {
    const events = billingNotice(
      { reachable: true, ...before },
      { reachable: true, ...now },
      options,
    )
    // No events join to an empty string, so a row expecting '' also proves that nothing extra was
    // reported.
    expect(events.map(({ kind }) => kind).join(' ')).toBe(expected)
  })

  test('the latest word on a thing is the only one', () => {
    const at = (createdAt: number, kind: string, window?: string) => ({
      anchorId: 'a',
      createdAt,
      kind,
      window,
    })
    // A newer notice replaces older ones on the same subject, and the window is part of that
    // subject. The full `5h` window removes notice 1 but leaves the `7d` one, and `free_used`
    // removes `free_low`, which leaves 2, 4 and 5.
    const known = [at(1, 'window_low', '5h'), at(2, 'window_low', '7d'), at(3, 'free_low')]
    const fresh = [at(4, 'window_exhausted', '5h'), at(5, 'free_used')]
    expect(withUsageNotices(known, fresh).map(({ createdAt }) => createdAt)).toEqual([2, 4, 5])
  })
})
