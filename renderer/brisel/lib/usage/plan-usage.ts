/** The plan that an account has, and what is left of it. */
import { asList, isRecord, textOrNull } from '../../../../shared/json'
import {
  ALLOWANCE_WINDOWS,
  isPaidPlan,
  parseAllowanceWindow,
  planTierOrNull,
  type PlanTier,
  type WindowUsage,
} from '../../../lib/hosted/plan-tiers'

export interface PlanUsage {
  readonly tier: PlanTier
  /**
   * 'active' when the service gives no status.
   */
  readonly status: string
  readonly renewsAt: string | null
  readonly cancelAtPeriodEnd: boolean
  /**
   * In the order of ALLOWANCE_WINDOWS, whatever order the service used. Entries with a name
   * outside that list are dropped.
   */
  readonly windows: readonly WindowUsage[]
}

/** Null where there is no plan, or none that this app knows. */
export function parsePlanUsage(
  usage: { readonly reachable?: boolean; readonly plan?: unknown } | null | undefined,
): PlanUsage | null {
  // Without reachable, a plan in the record is ignored.
  const plan = usage?.reachable ? usage.plan : null
  const tier = isRecord(plan) ? planTierOrNull(plan.tier) : null
  if (!isRecord(plan) || !tier) return null
  const entries = asList(plan.windows)
  // An entry that cannot be parsed is left out; the plan and its other windows stay.
  const windows = entries.map(parseAllowanceWindow).filter((window) => window !== null)
  return {
    tier,
    status: textOrNull(plan.status) ?? 'active',
    renewsAt: textOrNull(plan.renewsAt),
    cancelAtPeriodEnd: plan.cancelAtPeriodEnd === true,
    windows: ALLOWANCE_WINDOWS.flatMap((name) => windows.filter(({ window }) => window === name)),
  }
}

export interface WindowAlerts {
  /** The one that is used up for longest. */
  readonly exhausted: WindowUsage | null
  /**
   * The fullest window from 80 up to, but not including, 100 percent.
   */
  readonly warning: WindowUsage | null
}

export function planWindowAlerts(plan: PlanUsage | null): WindowAlerts {
  // A plan that is not a paid one has no alerts, even if it lists windows.
  const windows = isPaidPlan(plan) ? plan.windows : []
  // A time that does not parse counts as 0 and so sorts behind each window with a known reset.
  const resetTime = ({ resetsAt }: WindowUsage) => Date.parse(resetsAt ?? '') || 0
  // Sorts a copy, so the plan's own order stays. Of two exhausted windows, one back in an hour and
  // one back in three days, the second is chosen, since the plan is held up until then. An empty
  // list gives null.
  const most = (among: readonly WindowUsage[], measure: (window: WindowUsage) => number) =>
    among.toSorted((a, b) => measure(b) - measure(a))[0] ?? null
  return {
    exhausted: most(
      windows.filter(({ percentUsed }) => percentUsed >= 100),
      resetTime,
    ),
    warning: most(
      windows.filter(({ percentUsed }) => percentUsed >= 80 && percentUsed < 100),
      ({ percentUsed }) => percentUsed,
    ),
  }
}
