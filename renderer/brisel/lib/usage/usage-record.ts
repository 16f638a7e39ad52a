/** What an account may still spend on models, and what follows from the figures. */
import { isRecord, type JsonRecord } from '../../../../shared/json'
import { HOUSE_MODEL_ID, MODEL_ROUTER_ID } from '../models/model-names'
import { isPaidPlan } from '../../../lib/hosted/plan-tiers'
import { shaped } from '../records'
import { parsePlanUsage, planWindowAlerts, type PlanUsage } from './plan-usage'

export interface FreeTokens {
  /** 0: the account has none. -1: without limit. */
  readonly limit?: number
  /**
   * A missing figure counts as 0 wherever a positive limit is set, so the allowance then reads as
   * spent.
   */
  readonly remaining?: number
  readonly resetsAt?: string | null
}

export interface Balance {
  /** In US dollars. */
  readonly usd?: number
  /**
   * Only 'depleted' has an effect in the checks below.
   */
  readonly alert?: string | null
  readonly canConsume?: boolean
}

export interface AutoTopUp {
  readonly enabled?: boolean
  /**
   * 'ok' makes the balance carry; the notices also tell 'payment_failed', 'pending_action' and
   * 'cap_reached' apart.
   */
  readonly status?: string
  readonly rechargeToUsd?: number
  readonly thresholdUsd?: number
}

export interface CreditSpend {
  readonly usd?: number
  readonly periodStart?: string
  readonly periodEnd?: string
}

/** The hosted service's answer. Without `reachable` it has no figures. */
export interface UsageRecord {
  readonly reachable?: boolean
  readonly isBillingOwner?: boolean
  /**
   * Kept as it came and parsed by parsePlanUsage at each use, so nothing may rely on its shape
   * before that.
   */
  readonly plan?: unknown
  readonly freeTokens?: FreeTokens | null
  readonly balance?: Balance | null
  readonly autoTopUp?: AutoTopUp | null
  readonly creditSpend?: CreditSpend | null
  /**
   * Where it is given, isWalletBlocked trusts it over the balance.
   */
  readonly walletCanConsume?: boolean
}

type Maybe<Value> = Value | null | undefined

/** Reads the service's answer. What is no figure is left out. */
export function readUsage(answer: JsonRecord): UsageRecord {
  // The plan is taken out and passed on unshaped. Each of the four nested records becomes null
  // when the answer holds no record there, so later code needs to handle null but no foreign
  // types.
  const { plan, freeTokens, balance, autoTopUp, creditSpend, ...flags } = answer
  return {
    ...shaped(flags, { reachable: 'flag', isBillingOwner: 'flag', walletCanConsume: 'flag' }),
    plan,
    freeTokens: isRecord(freeTokens)
      ? shaped(freeTokens, { limit: 'number', remaining: 'number', resetsAt: 'text' })
      : null,
    balance: isRecord(balance)
      ? shaped(balance, { usd: 'number', alert: 'text', canConsume: 'flag' })
      : null,
    autoTopUp: isRecord(autoTopUp)
      ? shaped(autoTopUp, {
          enabled: 'flag',
          status: 'text',
          rechargeToUsd: 'number',
          thresholdUsd: 'number',
        })
      : null,
    creditSpend: isRecord(creditSpend)
      ? shaped(creditSpend, { usd: 'number', periodStart: 'text', periodEnd: 'text' })
      : null,
  }
}

/**
 * Fractions of the grant. A notice starts at FREE_LOW, so the first entry already counts in each
 * level that a low allowance can have.
 */
export const FREE_LOW_THRESHOLDS = [0.2, 0.1, 0.05] as const
/**
 * In dollars. The entry 10 lies above the 5 dollars at which a balance carries, so a low balance
 * starts at level 2.
 */
export const BALANCE_LOW_THRESHOLDS = [10, 5, 2.5, 1] as const
/**
 * Inclusive: exactly a tenth left is low.
 */
const FREE_LOW = 0.1
/** A balance below it may end in the middle of a turn. */
const CARRIES_A_TURN_USD = 5

/**
 * Counts the thresholds strictly above the value. For a balance, 10 gives 0, 5 gives 1, 4 gives 2
 * and 0.5 gives 4.
 */
const levelOf = (value: number, thresholds: readonly number[]): number =>
  thresholds.filter((threshold) => threshold > value).length

/** They grow as things get worse: a notice that was put away comes back at the next level. */
export const freeLowLevel = (fractionLeft: number): number =>
  levelOf(fractionLeft, FREE_LOW_THRESHOLDS)
export const balanceLowLevel = (usd: number): number => levelOf(usd, BALANCE_LOW_THRESHOLDS)

// --- Balance --------------------------------------------------------------------------------

export const isBalanceDepleted = (balance: Maybe<Balance>): boolean =>
  balance?.alert === 'depleted' || balance?.canConsume === false

/**
 * Any amount above zero will do, so a balance of 40 cents is usable although it does not carry a
 * turn. A missing balance or amount is not usable.
 */
export const hasUsableBalance = (balance: Maybe<Balance>): boolean =>
  !isBalanceDepleted(balance) && (balance?.usd ?? 0) > 0

/**
 * Falls back to the balance when the service sent no flag. With neither, the wallet does not count
 * as blocked.
 */
export const isWalletBlocked = (usage: Maybe<UsageRecord>): boolean =>
  typeof usage?.walletCanConsume === 'boolean'
    ? !usage.walletCanConsume
    : isBalanceDepleted(usage?.balance)

export function balanceCarries(balance: Maybe<Balance>, autoTopUp: Maybe<AutoTopUp>): boolean {
  // Depletion outweighs everything else: even a working auto top-up does not make a depleted
  // balance carry.
  if (!balance || isBalanceDepleted(balance)) return false
  // With this, a balance of 40 cents carries, because it is filled up again. Any status other than
  // 'ok' leaves the amount to decide.
  const fillsItself = autoTopUp?.enabled === true && autoTopUp.status === 'ok'
  return fillsItself || (balance.usd ?? 0) >= CARRIES_A_TURN_USD
}

// --- Free allowance -------------------------------------------------------------------------

export interface Allowance {
  /**
   * Spent, which needs a grant to begin with. An account without one has both this and available
   * false.
   */
  readonly out: boolean
  /**
   * A fifth or less, but not nothing. This is a wider mark than isAllowanceLow, which draws the
   * line at a tenth.
   */
  readonly low: boolean
  readonly available: boolean
  readonly remaining: number
  /**
   * Null without a positive limit, whether there is no grant or no bound. Not null does not mean
   * that something is left: 0 is a spent grant.
   */
  readonly fractionLeft: number | null
}

const NO_ALLOWANCE: Allowance = {
  out: false,
  low: false,
  available: false,
  remaining: 0,
  fractionLeft: null,
}

/**
 * With a limit of 1000 and 80 remaining, the fraction is 0.08 and the allowance is available and
 * low. With 0 remaining it is out, and no longer low.
 */
export function allowanceState(free: Maybe<FreeTokens>): Allowance {
  const limit = free?.limit ?? 0
  if (limit === -1) return { ...NO_ALLOWANCE, available: true }
  // Written as a negation so that NaN and other negative limits also end here, before the
  // division.
  if (!(limit > 0)) return NO_ALLOWANCE
  // A missing, unreadable or negative figure becomes 0.
  const remaining = Math.max(0, Number(free?.remaining) || 0)
  const fractionLeft = remaining / limit
  const available = remaining > 0
  return {
    out: !available,
    low: available && fractionLeft <= 0.2,
    available,
    remaining,
    fractionLeft,
  }
}

/**
 * A spent allowance is low as well, so callers that tell the two apart ask for out first.
 */
export const isAllowanceLow = ({ out, fractionLeft }: Allowance): boolean =>
  out || (fractionLeft !== null && fractionLeft <= FREE_LOW)

export interface FreeAllowanceStatus {
  /**
   * 'no_figure' stands for an unreachable service, a paid plan or an unknown limit; 'no_grant' for
   * a limit of exactly 0.
   */
  readonly status: 'no_figure' | 'no_grant' | 'has_room' | 'spent'
  readonly resetsAt: string | null
}

export function freeAllowanceStatus(usage: Maybe<UsageRecord>): FreeAllowanceStatus {
  if (!usage?.reachable || isPaidPlan(parsePlanUsage(usage))) {
    return { status: 'no_figure', resetsAt: null }
  }
  // Must come before allowanceState, which gives the same result for a limit of 0 and for a
  // missing one.
  if (usage.freeTokens?.limit === 0) return { status: 'no_grant', resetsAt: null }
  const { fractionLeft, available } = allowanceState(usage.freeTokens)
  const status = fractionLeft === null ? 'no_figure' : available ? 'has_room' : 'spent'
  return { status, resetsAt: usage.freeTokens?.resetsAt ?? null }
}

/** On what free models run now. Null: on nothing. */
export function runsOnAllowance(usage: Maybe<UsageRecord>): 'plan' | 'free' | null {
  const plan = parsePlanUsage(usage)
  // One exhausted window is enough to stop the plan, even if the others have room. A paid plan
  // never falls back to the free allowance.
  if (isPaidPlan(plan)) return planWindowAlerts(plan).exhausted ? null : 'plan'
  return freeAllowanceStatus(usage).status === 'has_room' ? 'free' : null
}

// --- Models ---------------------------------------------------------------------------------

export const modelIdOf = (model: Maybe<string | { readonly id?: string }>): string | null =>
  (typeof model === 'string' ? model : model?.id) || null

/**
 * No model, the house model and the router never count as paid. Under a paid plan all others do;
 * without one, only a model covered by the 'free' tier escapes, so a missing tier means paid.
 */
export const usesPaidModel = (
  model: string | null,
  coveredByTier: Maybe<string>,
  plan: PlanUsage | null,
): boolean =>
  model !== null &&
  model !== HOUSE_MODEL_ID &&
  model !== MODEL_ROUTER_ID &&
  (isPaidPlan(plan) || coveredByTier !== 'free')

/** Changes when it is worth reading the figures again. */
export function usageSignature(usage: Maybe<UsageRecord>): string | null {
  if (!usage?.reachable) return null
  const plan = parsePlanUsage(usage)
  // Holds states, not amounts: without a plan it reads like false|has_room. Spending that stays
  // within a state leaves the signature as it is.
  const parts = [isWalletBlocked(usage), freeAllowanceStatus(usage).status]
  // The plan adds its tier and the exhausted window, so an upgrade or a window running out changes
  // the signature, but a rising percentage does not.
  const ofPlan = plan ? [plan.tier, planWindowAlerts(plan).exhausted?.window ?? ''] : []
  return [...parts, ...ofPlan].join('|')
}
