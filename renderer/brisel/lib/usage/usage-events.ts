/** What happened to an account's means between two readings. */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { isPaidPlan, thresholdsReached, tierAtLeast } from '../../../lib/hosted/plan-tiers'
import type { TaskUsageNotice } from '../turn/types'
import type { NoticeOptions } from './allowance-notice'
import { parsePlanUsage } from './plan-usage'
import {
  allowanceState,
  balanceCarries,
  freeLowLevel,
  hasUsableBalance,
  isAllowanceLow,
  isWalletBlocked,
  modelIdOf,
  usesPaidModel,
  type UsageRecord,
} from './usage-record'

export type UsageEvent = Omit<TaskUsageNotice, 'anchorId' | 'createdAt'>

/**
 * In percent. It matches the 90 in windowNotice, so the event in the task and the notice begin at
 * the same point; change them together.
 */
const WINDOW_LOW = 90

/**
 * Compares two readings and returns only what is new between them. Both have to be reachable, as a
 * missing earlier reading would make old facts look new.
 */
export function billingNotice(
  before: UsageRecord | null,
  now: UsageRecord | null,
  { model, providerType = HOSTED_PROVIDER, coveredByTier }: NoticeOptions = {},
): readonly UsageEvent[] {
  if (!before?.reachable || !now?.reachable) return []
  if (providerType && providerType !== HOSTED_PROVIDER) return []
  // A balance that carries a turn silences the free and window events, but not a failed top-up.
  const carries = balanceCarries(now.balance, now.autoTopUp)
  const plan = parsePlanUsage(now)
  // Needs an account without a paid plan, while isCovered needs one, so free and window events
  // never come together.
  const isFreeModel = !isPaidPlan(plan) && !usesPaidModel(modelIdOf(model), coveredByTier, plan)
  const isCovered = isPaidPlan(plan) && tierAtLeast(plan.tier, coveredByTier)
  // Only the change to 'payment_failed' counts; a failure that lasts over several readings is told
  // once.
  const hasTopUpFailed =
    now.autoTopUp?.status === 'payment_failed' && before.autoTopUp?.status !== 'payment_failed'
  return [
    ...(isFreeModel && !carries ? freeEvents(before, now) : []),
    ...(isCovered && !carries ? windowEvents(before, now) : []),
    ...(hasTopUpFailed ? [{ kind: 'auto_top_up_failed' }] : []),
  ]
}

function freeEvents(before: UsageRecord, now: UsageRecord): readonly UsageEvent[] {
  const was = allowanceState(before.freeTokens)
  const is = allowanceState(now.freeTokens)
  const resetsAt = now.freeTokens?.resetsAt ?? null
  if (is.out) {
    // The event is told only where work can go on without the allowance: the wallet is not
    // blocked, and the balance is either usable or not reported.
    const goesOn = !isWalletBlocked(now) && (!now.balance || hasUsableBalance(now.balance))
    return goesOn && !was.out ? [{ kind: 'free_used', resetsAt }] : []
  }
  // Without a fraction on both sides there is nothing to compare.
  if (!isAllowanceLow(is) || is.fractionLeft === null || was.fractionLeft === null) return []
  // From 0.12 to 0.09 is news, since 0.12 was not low yet. From 0.09 to 0.08 is not, as both are
  // level 2; from 0.09 to 0.04 is, as the level rises to 3.
  const isNews =
    !isAllowanceLow(was) || freeLowLevel(is.fractionLeft) > freeLowLevel(was.fractionLeft)
  return isNews ? [{ kind: 'free_low', fractionLeft: is.fractionLeft, resetsAt }] : []
}

function windowEvents(before: UsageRecord, now: UsageRecord): readonly UsageEvent[] {
  const plan = parsePlanUsage(before)
  const known = isPaidPlan(plan) ? plan.windows : []
  return (parsePlanUsage(now)?.windows ?? []).flatMap(({ window, percentUsed, resetsAt }) => {
    const was = known.find((one) => one.window === window)?.percentUsed
    // A window without an earlier figure, as after a plan has just begun, gives no event.
    if (was === undefined) return []
    if (percentUsed >= 100) {
      const onWallet = hasUsableBalance(now.balance)
      // Told once, on crossing 100. A jump from 85 to 100 gives this event alone, without a low
      // one before it.
      return was < 100 ? { kind: 'window_exhausted', window, resetsAt, onWallet } : []
    }
    // From 88 to 91 is news because 88 was below the limit. Above the limit it takes one more
    // threshold reached.
    const isNews = was < WINDOW_LOW || thresholdsReached(percentUsed) > thresholdsReached(was)
    return percentUsed >= WINDOW_LOW && isNews
      ? { kind: 'window_low', window, percentUsed, resetsAt }
      : []
  })
}

const FREE_KINDS: ReadonlySet<string> = new Set(['free_low', 'free_used'])

/** Of each kind there is one, and one of each window and of the free allowance: the latest says it all. */
export const withUsageNotices = (
  known: readonly TaskUsageNotice[] = [],
  fresh: readonly TaskUsageNotice[],
): readonly TaskUsageNotice[] => {
  // Events with a window share that window as their subject, so window_exhausted replaces
  // window_low. Both free kinds share one subject too, and any other kind stands for itself.
  const subject = ({ window, kind }: UsageEvent) => window ?? (FREE_KINDS.has(kind) ? 'free' : kind)
  const replaced = new Set(fresh.map(subject))
  // What is replaced gives up its old place, and the fresh notices go to the end.
  return [...known.filter((notice) => !replaced.has(subject(notice))), ...fresh]
}
