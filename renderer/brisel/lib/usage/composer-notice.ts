/** What the bar above the composer says of the account's means. */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { isPaidPlan, tierAtLeast } from '../../../lib/hosted/plan-tiers'
import { canShowActions } from '../turn/agent-errors'
import {
  planAllowanceNotice,
  windowNotice,
  type NoticeOptions,
  type UsageNotice,
} from './allowance-notice'
import { parsePlanUsage } from './plan-usage'
import {
  allowanceState,
  balanceCarries,
  freeLowLevel,
  hasUsableBalance,
  isAllowanceLow,
  modelIdOf,
  usesPaidModel,
  type UsageRecord,
} from './usage-record'
import { formatUsagePercent, resetsInLabel, usageText } from './usage-texts'

/**
 * Same arguments and result on either side, so callers need not know which shell they run in.
 * Where actions cannot be shown, notices about top-ups and the balance are never built.
 */
export const allowanceNotice = (
  usage: UsageRecord | null | undefined,
  options: NoticeOptions = {},
): UsageNotice | null =>
  canShowActions() ? planAllowanceNotice(usage, options) : phoneNotice(usage, options)

/** The phone shell speaks of allowances alone: nobody can pay there. */
function phoneNotice(
  usage: UsageRecord | null | undefined,
  { providerType = HOSTED_PROVIDER, model, coveredByTier }: NoticeOptions,
): UsageNotice | null {
  // The same gate as in planAllowanceNotice; the two have to agree on which accounts and providers
  // get a notice.
  if (!usage?.reachable || (providerType && providerType !== HOSTED_PROVIDER)) return null
  const { balance, autoTopUp, freeTokens } = usage
  const plan = parsePlanUsage(usage)
  if (isPaidPlan(plan)) {
    // The balance is still weighed here: one that carries a turn hides the window notice, and a
    // usable one changes its kind and tone. Only the words leave the wallet out.
    const means = {
      balanceUsable: hasUsableBalance(balance),
      balanceCarries: balanceCarries(balance, autoTopUp),
    }
    return tierAtLeast(plan.tier, coveredByTier) ? windowNotice(plan, means) : null
  }
  const free = allowanceState(freeTokens)
  // Unlike planAllowanceNotice, this does not look at the balance, so a low allowance is told even
  // to an account with plenty of money.
  if (usesPaidModel(modelIdOf(model), coveredByTier, plan) || !isAllowanceLow(free)) return null
  const t = usageText()
  const time = resetsInLabel(freeTokens?.resetsAt)
  const body = time ? t('messages.usage.resetsAt', { time }) : ''
  // Tested before the percentage, because a spent allowance also counts as low.
  if (free.out) {
    const title = t('messages.usage.freeUsed.title')
    return { kind: 'free_used', tone: 'info', title, body, actions: [] }
  }
  // With 7 percent left the key becomes free_low:2. It has the same form as in
  // planAllowanceNotice, so both shells name a level alike.
  const left = free.fractionLeft ?? 0
  return {
    kind: 'free_low',
    tone: 'warning',
    title: t('messages.usage.percentLeft', { percent: formatUsagePercent(left) }),
    dismissKey: `free_low:${freeLowLevel(left)}`,
    body,
    actions: [],
  }
}
