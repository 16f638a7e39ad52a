/** The hosted service's plans, and the windows in which their allowance is measured. */
import { isRecord, textOrNull, type JsonRecord } from '../../../shared/json'

/** From the smallest to the largest. */
export const PLAN_TIERS = ['free', 'plus', 'pro'] as const
export const PAID_TIERS = ['plus', 'pro'] as const
/** Five hours, and a week. */
export const ALLOWANCE_WINDOWS = ['5h', '7d'] as const
/** In percent of a window. */
export const USAGE_WARNING_THRESHOLDS = [80, 90, 95] as const

export type PlanTier = (typeof PLAN_TIERS)[number]
export type PaidTier = (typeof PAID_TIERS)[number]
export type AllowanceWindow = (typeof ALLOWANCE_WINDOWS)[number]

/** What this app does not know counts as nothing: a new plan must not pass for another. */
const known =
  <Value>(values: readonly Value[]) =>
  (value: unknown): Value | null =>
    values.find((one) => one === value) ?? null
export const planTierOrNull = known(PLAN_TIERS)
export const paidTierOrNull = known(PAID_TIERS)
export const allowanceWindowOrNull = known(ALLOWANCE_WINDOWS)

export interface WindowUsage {
  readonly window: AllowanceWindow
  readonly percentUsed: number
  readonly resetsAt: string | null
}

export function parseAllowanceWindow(raw: unknown): WindowUsage | null {
  if (!isRecord(raw)) return null
  const { percentUsed, resetsAt } = raw
  const window = allowanceWindowOrNull(raw['window'])
  const used = percentUsed === null || percentUsed === '' ? Number.NaN : Number(percentUsed)
  if (!window || !Number.isFinite(used)) return null
  return {
    window,
    percentUsed: Math.min(100, Math.max(0, used)),
    resetsAt: textOrNull(resetsAt),
  }
}

/** -1 for what is no plan. */
export const tierRank = (tier: unknown): number => PLAN_TIERS.findIndex((known) => known === tier)

export const isPaidPlan = <Plan extends { readonly tier: unknown }>(
  plan: Plan | null | undefined,
): plan is Plan => paidTierOrNull(plan?.tier) !== null

export const nextTier = (tier: unknown): PaidTier | null =>
  tier === 'free' ? 'plus' : tier === 'plus' ? 'pro' : null

export const tierAtLeast = (tier: unknown, required: unknown): boolean =>
  planTierOrNull(required) === null || tierRank(tier) >= tierRank(required)

/** How many of the warnings the use of a window has reached. */
export const thresholdsReached = (percentUsed: unknown): number =>
  USAGE_WARNING_THRESHOLDS.filter((threshold) => Number(percentUsed) >= threshold).length

export interface PlanRequirement {
  readonly allowanceWindow: AllowanceWindow | null
  readonly requiredTier: PaidTier | null
}

/** What a refusal says about the plan that would have served. */
export function planRequirementOf(record: JsonRecord | null | undefined): PlanRequirement {
  const { window, allowance_window, allowanceWindow, required_tier, requiredTier } = record ?? {}
  return {
    allowanceWindow: allowanceWindowOrNull(window ?? allowance_window ?? allowanceWindow),
    requiredTier: paidTierOrNull(required_tier ?? requiredTier),
  }
}
