/** Plans, and the windows in which their allowance is measured. */
import { isRecord } from '../../../../shared/json'

export const PLAN_TIERS = ['free', 'plus', 'pro'] as const
export const PAID_TIERS = ['plus', 'pro'] as const
export const PLAN_WINDOWS = ['5h', '7d'] as const
export const WINDOW_ALERT_STEPS = [80, 90, 95] as const
export type PlanTier = (typeof PLAN_TIERS)[number]
export type PaidTier = (typeof PAID_TIERS)[number]
export type PlanWindow = (typeof PLAN_WINDOWS)[number]

export interface WindowUsage {
  readonly window: PlanWindow
  readonly percentUsed: number
  readonly resetsAt: string | null
}

export interface PlanUsage {
  readonly tier: PlanTier
  readonly status: string
  readonly renewsAt: string | null
  readonly cancelAtPeriodEnd: boolean
  readonly windows: readonly WindowUsage[]
}

const known =
  <Value>(values: readonly Value[]) =>
  (value: unknown): Value | null =>
    values.find((one) => one === value) ?? null
const planTierOrNull = known(PLAN_TIERS)
export const paidTierOrNull = known(PAID_TIERS)
export const planWindowOrNull = known(PLAN_WINDOWS)

const textOrNull = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' ? value : null

function readWindow(entry: unknown): WindowUsage | null {
  const window = isRecord(entry) ? planWindowOrNull(entry.window) : null
  if (!isRecord(entry) || !window || entry.percentUsed === null) return null
  const used = Number(entry.percentUsed)
  if (!Number.isFinite(used)) return null
  const percentUsed = Math.min(100, Math.max(0, used))
  return { window, percentUsed, resetsAt: textOrNull(entry.resetsAt) }
}

/** Null where there is no plan, or none that this app knows. */
export function parsePlanUsage(
  usage: { readonly reachable?: boolean; readonly plan?: unknown } | null | undefined,
): PlanUsage | null {
  const plan = usage?.reachable ? usage.plan : null
  const tier = isRecord(plan) ? planTierOrNull(plan.tier) : null
  if (!isRecord(plan) || !tier) return null
  const entries = Array.isArray(plan.windows) ? plan.windows : []
  const windows = entries.map(readWindow).filter((window) => window !== null)
  return {
    tier,
    status: textOrNull(plan.status) ?? 'active',
    renewsAt: textOrNull(plan.renewsAt),
    cancelAtPeriodEnd: plan.cancelAtPeriodEnd === true,
    windows: PLAN_WINDOWS.flatMap((name) => windows.filter(({ window }) => window === name)),
  }
}

export const isPaidPlan = (plan: PlanUsage | null): plan is PlanUsage =>
  paidTierOrNull(plan?.tier) !== null

export const nextPlanTier = (tier: string | null | undefined): PaidTier | null =>
  tier === 'free' ? 'plus' : tier === 'plus' ? 'pro' : null

const rankOf = (tier: PlanTier): number => PLAN_TIERS.indexOf(tier)

export const ranksAbove = (tier: PlanTier, other: PlanTier): boolean => rankOf(tier) > rankOf(other)

export function planCoversTier(tier: PlanTier, required: unknown): boolean {
  const needed = planTierOrNull(required)
  return needed === null || rankOf(tier) >= rankOf(needed)
}

/** How many of the steps the use of a window has reached. */
export const windowAlertStep = (percentUsed: number): number =>
  WINDOW_ALERT_STEPS.filter((step) => percentUsed >= step).length

export interface WindowAlerts {
  /** The one that is used up for longest. */
  readonly exhausted: WindowUsage | null
  readonly warning: WindowUsage | null
}

export function planWindowAlerts(plan: PlanUsage | null): WindowAlerts {
  const windows = isPaidPlan(plan) ? plan.windows : []
  const resetTime = ({ resetsAt }: WindowUsage) => Date.parse(resetsAt ?? '') || 0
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
