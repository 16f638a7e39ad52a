/** How usage is put into words and figures. */
import { currentUiLocale, formatDollars, formatNumber, sharedTranslator } from '../../../lib/i18n'
import type { PaidTier } from '../../../lib/hosted/plan-tiers'
import { canShowActions, mobileTextKey } from '../turn/agent-errors'
import { freeAllowanceStatus, runsOnAllowance, type UsageRecord } from './usage-record'

/**
 * Asked for at each call; no translator is kept from the time the module loads.
 */
export const usageText = () => sharedTranslator('projects')

/** English dates follow the country whose currency the figures have. */
export const usageLocale = (): string => {
  const locale = currentUiLocale()
  // Other locales pass unchanged, regional kinds of English among them.
  return locale === 'en' || locale === 'en-XA' ? 'en-US' : locale
}

/** As the language writes it: 4.5% in English, 4,5 % in German. */
export const formatPercent = (percent: number, maximumFractionDigits = 0): string =>
  formatNumber(percent / 100, { style: 'percent', maximumFractionDigits })

/** What is tiny, or nearly everything, never reads as nothing or all. */
export function formatUsagePercent(fraction: unknown): string {
  // Takes a fraction, where formatPercent takes a percentage. What is no number becomes 0, and the
  // result stays within 0 and 100.
  const percent = Math.min(100, Math.max(0, (Number(fraction) || 0) * 100))
  // Only near the edges is a decimal worth its room: 0.004 reads as 0.4% and 0.996 as 99.6%, while
  // 0.083 reads as 8%.
  const isNearEdge = (percent > 0 && percent < 1) || (percent > 99 && percent < 100)
  return formatPercent(percent, isNearEdge ? 1 : 0)
}

/**
 * What is no number is shown as zero dollars.
 */
export const formatUsd = (amount: unknown): string => formatDollars(Number(amount) || 0)

/**
 * NaN for a text that is no date; the callers have to test for it.
 */
const timeOf = (text: string | null | undefined): number => Date.parse(text ?? '')

export function formatShortDate(text: string | null | undefined): string | null {
  const time = timeOf(text)
  // Needed because format throws a RangeError on NaN.
  if (Number.isNaN(time)) return null
  return new Intl.DateTimeFormat(usageLocale(), { month: 'short', day: 'numeric' }).format(time)
}

/** When an allowance comes back; null when that has passed or nobody knows. */
export function resetsInLabel(
  resetsAt: string | null | undefined,
  now = Date.now(),
): string | null {
  const time = timeOf(resetsAt)
  // The negated comparison catches NaN together with times that have passed.
  if (!(time > now)) return null
  const clock = new Intl.DateTimeFormat(usageLocale(), { hour: 'numeric', minute: '2-digit' })
  // Compares calendar days in local time, not a span of 24 hours. At 23:00, a reset at 1:00 is
  // already another day and gets its date.
  const isToday = new Date(time).toDateString() === new Date(now).toDateString()
  return isToday ? clock.format(time) : `${formatShortDate(resetsAt)}, ${clock.format(time)}`
}

// --- Actions --------------------------------------------------------------------------------

export type UsageActionKey =
  | 'viewUsage'
  | 'addFunds'
  | 'setUpAutoTopUp'
  | 'manageAutoTopUp'
  | 'updatePaymentMethod'
  | 'upgrade'

export interface UsageAction {
  readonly key: UsageActionKey
  readonly label: string
  /**
   * Set by upgradeAction alone.
   */
  readonly tier?: PaidTier | null
}

const action = (key: Exclude<UsageActionKey, 'upgrade'>): UsageAction => ({
  key,
  // A getter, because the actions are built once when the module loads: the label is looked up on
  // each reading and follows the language. Spreading an action into a new object would fix the
  // label at that moment.
  get label() {
    return usageText()(`messages.usage.actions.${key}`)
  },
})

export const upgradeAction = (tier: PaidTier | null = null): UsageAction => ({
  key: 'upgrade',
  tier,
  get label() {
    // Without a tier the text gets 'other', its general form.
    return usageText()('messages.usage.actions.upgrade', { tier: tier ?? 'other' })
  },
})

/**
 * The satisfies clause demands an entry for each key, so a new UsageActionKey does not compile
 * until it has one here. The upgrade entry names no tier; notices that know the next one call
 * upgradeAction themselves.
 */
export const USAGE_ACTIONS = {
  viewUsage: action('viewUsage'),
  addFunds: action('addFunds'),
  setUpAutoTopUp: action('setUpAutoTopUp'),
  manageAutoTopUp: action('manageAutoTopUp'),
  updatePaymentMethod: action('updatePaymentMethod'),
  upgrade: upgradeAction(),
} as const satisfies Readonly<Record<UsageActionKey, UsageAction>>

// --- Sentences ------------------------------------------------------------------------------

export const noFreeGrantText = (): string => usageText()('messages.usage.noFreeGrant')

interface UsedAllowance {
  /**
   * Wins over the time in the usage record, which serves as the fallback.
   */
  readonly resetsAt?: string | null
  readonly usage?: UsageRecord | null
}

/** Says that the free allowance is gone, and when it comes back. */
export function allowanceStatusText({ resetsAt, usage }: UsedAllowance): string {
  const t = usageText()
  const free = freeAllowanceStatus(usage)
  // An account without a grant has nothing that could come back, so both shells test this before
  // they look at the time.
  const hasNone = free.status === 'no_grant'
  const time = resetsInLabel(resetsAt ?? free.resetsAt)
  // The phone app leaves the balance out of it.
  if (!canShowActions()) {
    if (hasNone) return sharedTranslator('settings')('providers.unavailable')
    return time
      ? t('messages.usage.balanceEmpty.freeUsedTooWithTimeMobile', { time })
      : t('messages.usage.freeUsed.title')
  }
  if (hasNone) return t('messages.usage.allowanceStop.noGrant', { noGrant: noFreeGrantText() })
  return time
    ? t('messages.usage.allowanceStop.withTime', { time })
    : t('messages.usage.allowanceStop.noTime')
}

export function freeServingPausedText(until?: string | null): string {
  // A time that is missing or has passed gives no label, and the text then speaks of the daily
  // reset.
  const label = resetsInLabel(until)
  return label
    ? usageText()(`messages.usage.freeServingPaused.${mobileTextKey('until')}`, { until: label })
    : usageText()(`messages.usage.freeServingPaused.${mobileTextKey('dailyReset')}`)
}

/**
 * From the service's scopes to the names that the texts know. A single user and all members share
 * one wording.
 */
const BUDGET_SCOPES: Readonly<Record<string, string>> = {
  org: 'org',
  workspace: 'workspace',
  api_key: 'api_key',
  team: 'team',
  user: 'member',
  all_members: 'member',
}
/**
 * A scope that the table lacks, undefined included, becomes 'other'.
 */
export const budgetScopeKind = (scope: unknown): string => BUDGET_SCOPES[String(scope)] ?? 'other'
/**
 * Only an exact match counts, so a period in another spelling is 'other'.
 */
export const budgetPeriodKind = (period: unknown): string =>
  ['day', 'month', 'year'].find((kind) => kind === period) ?? 'other'

interface ExceededBudget {
  readonly usage?: UsageRecord | null
  readonly budgetScope?: unknown
  readonly budgetModelLabel?: string | null
}

export function budgetExceededText(budget: ExceededBudget): string {
  // The texts choose between their forms by these values, so hasModel is the word 'true' or
  // 'other' and not a boolean.
  const values = {
    scope: budgetScopeKind(budget.budgetScope),
    hasModel: budget.budgetModelLabel ? 'true' : 'other',
    model: budget.budgetModelLabel ?? '',
  }
  const t = usageText()
  // What to say depends on what free models can still run on: the free allowance, the plan, or
  // nothing. The three cases cover each result of runsOnAllowance, and a new result would need its
  // own.
  switch (runsOnAllowance(budget.usage)) {
    case 'free':
      return t('messages.usage.budgetExceeded.vovOviDoza', values)
    case 'plan':
      return t('messages.usage.budgetExceeded.zevErOzez', values)
    case null:
      return t('messages.usage.budgetExceeded.raise', values)
  }
}
