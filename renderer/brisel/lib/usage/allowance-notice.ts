/** The one thing that the person should know about money before sending the next message. */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import {
  isPaidPlan,
  nextTier,
  thresholdsReached,
  tierAtLeast,
  type WindowUsage,
} from '../../../lib/hosted/plan-tiers'
import { actionsUnlessMobile, canShowActions, mobileTextKey } from '../turn/agent-errors'
import { parsePlanUsage, type PlanUsage, planWindowAlerts } from './plan-usage'
import {
  allowanceState,
  balanceCarries,
  balanceLowLevel,
  freeLowLevel,
  hasUsableBalance,
  isAllowanceLow,
  isBalanceDepleted,
  modelIdOf,
  usesPaidModel,
  type UsageRecord,
} from './usage-record'
import {
  formatPercent,
  formatUsagePercent,
  formatUsd,
  resetsInLabel,
  upgradeAction,
  USAGE_ACTIONS,
  usageText,
  type UsageAction,
} from './usage-texts'

/**
 * A notice as data: what it is about, how grave it is, its words and the buttons under it. The
 * functions below build it and leave showing it and putting it away to their callers.
 */
export interface UsageNotice {
  readonly kind:
    | 'auto_top_up_failed'
    | 'balance_empty'
    | 'balance_low'
    | 'free_used'
    | 'free_low'
    | 'window_on_wallet'
    | 'window_exhausted'
    | 'window_low'
  /**
   * Tone follows from whether work can go on: 'danger' for an empty balance, a failed top-up or a
   * window used up with no usable balance, 'warning' for what runs low or has moved to the wallet,
   * 'info' for a spent free allowance.
   */
  readonly tone: 'info' | 'warning' | 'danger'
  readonly title: string
  readonly body: string
  /** What stays away once it is put away. Without it the kind. */
  readonly dismissKey?: string
  readonly actions: readonly UsageAction[]
}

/**
 * Kinds without a key of their own share one dismissal, so a notice put away by kind stays away
 * however the figures change. The keyed ones carry a level or a window and come back when that
 * part changes.
 */
export const noticeDismissKey = ({ dismissKey, kind }: UsageNotice): string => dismissKey ?? kind

export interface NoticeOptions {
  readonly providerType?: string | null
  readonly model?: string | { readonly id?: string } | null
  readonly coveredByTier?: string | null
}

/** An account as its balance and its free allowance leave it. */
interface Means {
  readonly usage: UsageRecord
  /**
   * False also where the account has no balance record at all, so this alone does not say that
   * there is money.
   */
  readonly isDepleted: boolean
  /**
   * True when the balance holds at least 5 dollars or an enabled auto top-up has status 'ok'. It
   * is false for a missing balance.
   */
  readonly carries: boolean
  /** The model is one that the free allowance serves. */
  readonly isFreeModel: boolean
  readonly free: ReturnType<typeof allowanceState>
  readonly resetLabel: string | null
}

/**
 * Picks at most one notice, and the order of the checks is the order of importance: a failed
 * top-up, then the plan's windows, then the balance, then the free allowance. Moving a check
 * changes which notice wins when several apply.
 */
export function planAllowanceNotice(
  usage: UsageRecord | null | undefined,
  { providerType = HOSTED_PROVIDER, model, coveredByTier }: NoticeOptions = {},
): UsageNotice | null {
  // Null and an empty provider count as the hosted one; only another named provider ends the
  // search here.
  if (!usage?.reachable || (providerType && providerType !== HOSTED_PROVIDER)) return null
  const { balance, autoTopUp } = usage
  if (autoTopUp?.status === 'payment_failed') return topUpFailed()
  const plan = parsePlanUsage(usage)
  const carries = balanceCarries(balance, autoTopUp)
  // A paid plan whose tier does not cover the model falls through to the balance checks below,
  // since its windows say nothing about that model.
  if (isPaidPlan(plan) && tierAtLeast(plan.tier, coveredByTier)) {
    return windowNotice(plan, { balanceUsable: hasUsableBalance(balance), balanceCarries: carries })
  }
  const means: Means = {
    usage,
    carries,
    isDepleted: isBalanceDepleted(balance),
    isFreeModel: !usesPaidModel(modelIdOf(model), coveredByTier, plan),
    free: allowanceState(usage.freeTokens),
    resetLabel: resetsInLabel(usage.freeTokens?.resetsAt),
  }
  // The balance matters when the model is not a free one, or when the free allowance has nothing
  // left for it. A free model with allowance remaining skips both balance notices.
  const needsBalance = !means.isFreeModel || !means.free.available
  if (needsBalance && means.isDepleted) return balanceEmpty(means)
  // The test for a balance record keeps an account without one from being told that its balance is
  // low. Such an account with a free model goes on to the next line instead.
  if (needsBalance && balance && !carries) return balanceLow(means)
  // Because the two checks above come first, a spent allowance reaches freeNotice only where there
  // is no balance record. A balance that carries a turn silences the free notice altogether.
  return means.isFreeModel && !carries ? freeNotice(means) : null
}

/**
 * This takes the action objects, not their labels. The labels are getters and are still translated
 * when they are read.
 */
const { viewUsage, addFunds, setUpAutoTopUp, manageAutoTopUp, updatePaymentMethod } = USAGE_ACTIONS

function topUpFailed(): UsageNotice {
  const t = usageText()
  return {
    kind: 'auto_top_up_failed',
    tone: 'danger',
    title: t('messages.usage.autoTopUpFailed.title'),
    body: t(`messages.usage.autoTopUpFailed.${mobileTextKey('body')}`),
    actions: actionsUnlessMobile([addFunds, updatePaymentMethod]),
  }
}

/**
 * Reached only when the model needs the balance and the balance is depleted. The longer text,
 * which also mentions the free allowance, is for free models whose grant is used up; an account
 * that never had a grant has free.out false and gets the plain body.
 */
function balanceEmpty({ usage, isFreeModel, free, resetLabel }: Means): UsageNotice {
  const t = usageText()
  const usedUpToo = resetLabel
    ? t(`messages.usage.balanceEmpty.${mobileTextKey('freeUsedTooWithTime')}`, { time: resetLabel })
    : t(`messages.usage.balanceEmpty.${mobileTextKey('freeUsedToo')}`)
  return {
    kind: 'balance_empty',
    tone: 'danger',
    title: t('messages.usage.balanceEmpty.title'),
    body:
      isFreeModel && free.out
        ? usedUpToo
        : t(`messages.usage.balanceEmpty.${mobileTextKey('body')}`),
    actions: actionsUnlessMobile(
      usage.autoTopUp?.enabled ? [addFunds] : [addFunds, setUpAutoTopUp],
    ),
  }
}

/**
 * Called when the balance exists, is not depleted and does not carry a turn, so the amount is
 * under 5 dollars. The level in the key rises as it falls: 4 dollars lies below 10 and 5 and gives
 * balance_low:2, 2 dollars gives balance_low:3.
 */
function balanceLow({ usage: { balance, autoTopUp } }: Means): UsageNotice {
  const t = usageText()
  const usd = formatUsd(balance?.usd)
  const notice = {
    kind: 'balance_low',
    tone: 'warning',
    title: t('messages.usage.balanceLow.title'),
    dismissKey: `balance_low:${balanceLowLevel(balance?.usd ?? 0)}`,
  } as const
  // The status counts only while auto top-up is enabled, so a status left on a disabled one gets
  // the general text. An enabled one with status 'ok' does not come here, as its balance carries.
  const status = autoTopUp?.enabled ? autoTopUp.status : null
  if (status === 'pending_action') {
    return { ...notice, body: t('messages.usage.balanceLow.autoPending', { usd }), actions: [] }
  }
  if (status === 'cap_reached') {
    const body = t(`messages.usage.balanceLow.${mobileTextKey('autoCapReached')}`, { usd })
    return { ...notice, body, actions: actionsUnlessMobile([addFunds, manageAutoTopUp]) }
  }
  const body = t(`messages.usage.balanceLow.${mobileTextKey('body')}`, { usd })
  return { ...notice, body, actions: actionsUnlessMobile([addFunds, setUpAutoTopUp]) }
}

/**
 * Tells of a spent allowance or of one with a tenth or less left, and returns null for anything
 * above. The spent case has to be tested first, because isAllowanceLow is true for it as well.
 */
function freeNotice({ usage, free, resetLabel: time, isDepleted }: Means): UsageNotice | null {
  const t = usageText()
  if (free.out) {
    return {
      kind: 'free_used',
      tone: 'info',
      title: t('messages.usage.freeUsed.title'),
      body: time
        ? t('messages.usage.freeUsed.bodyWithTime', { time })
        : t('messages.usage.freeUsed.body'),
      actions: actionsUnlessMobile([viewUsage]),
    }
  }
  if (!isAllowanceLow(free)) return null
  // The fallback only satisfies the type: an allowance that is low but not out has a fraction.
  const left = free.fractionLeft ?? 0
  const usd = formatUsd(usage.balance?.usd)
  // The balance is known not to carry here, so a usable one is small. With 3 dollars the body
  // gains a second sentence and the actions gain addFunds. A balance of 0 that is not marked as
  // depleted adds neither.
  const ofBalance = isDepleted
    ? t('messages.usage.balanceEmptySentence')
    : hasUsableBalance(usage.balance) && t('messages.usage.freeLow.balanceLowToo', { usd })
  const body = time
    ? t('messages.usage.freeLow.bodyWithTime', { time })
    : t('messages.usage.freeLow.body')
  return {
    kind: 'free_low',
    tone: 'warning',
    title: t('messages.usage.percentLeft', { percent: formatUsagePercent(left) }),
    dismissKey: `free_low:${freeLowLevel(left)}`,
    body: ofBalance ? `${body} ${ofBalance}` : body,
    actions: actionsUnlessMobile(ofBalance ? [viewUsage, addFunds] : [viewUsage]),
  }
}

/**
 * The balance in two grades: usable means any amount above zero, carrying means enough for a turn.
 * The first picks the wording, the second suppresses the notice.
 */
interface WindowMeans {
  readonly balanceUsable: boolean
  readonly balanceCarries?: boolean
}

/** For plans, whose allowance is measured by the hour and the week. */
export function windowNotice(
  plan: PlanUsage,
  { balanceUsable, balanceCarries: carries = false }: WindowMeans,
): UsageNotice | null {
  // A balance that carries a turn takes over when a window runs out, so nobody needs to be warned.
  if (carries) return null
  const { exhausted, warning } = planWindowAlerts(plan)
  const next = nextTier(plan.tier)
  // On the highest tier there is no next one, and the notice then has no upgrade action.
  const upgrade = next ? [upgradeAction(next)] : []
  if (exhausted) return windowUsedUp(exhausted, balanceUsable, upgrade)
  // planWindowAlerts warns from 80 percent on, but the notice waits for 90. A window at 85 gives
  // nothing here.
  return warning && warning.percentUsed >= 90 ? windowLow(warning, balanceUsable, upgrade) : null
}

type Actions = readonly UsageAction[]

/** The phone shell says when the window begins anew, and nothing of the wallet. */
function thenWallet(key: 'onWallet' | 'lowThenWallet', time: string | null): string {
  const t = usageText()
  // Has to come before the wallet texts, since both callers pass this result on as the whole body.
  if (!canShowActions()) return time ? t('messages.usage.resetsAt', { time }) : ''
  return time
    ? t(`messages.usage.window.${key}WithTime`, { time })
    : t(`messages.usage.window.${key}`)
}

function windowUsedUp(used: WindowUsage, balanceUsable: boolean, upgrade: Actions): UsageNotice {
  const t = usageText()
  const { window } = used
  const time = resetsInLabel(used.resetsAt)
  const title = t('messages.usage.window.usedUpTitle', { window })
  // With a usable balance the work goes on at its cost, so this is a warning and can be put away
  // for each window apart. Without one the work stops, and the notice below has the bare kind as
  // its key.
  if (balanceUsable) {
    return {
      kind: 'window_on_wallet',
      tone: 'warning',
      title,
      dismissKey: `window_on_wallet:${window}`,
      body: thenWallet('onWallet', time),
      actions: actionsUnlessMobile([viewUsage, ...upgrade]),
    }
  }
  return {
    kind: 'window_exhausted',
    tone: 'danger',
    title,
    body: time
      ? t(`messages.usage.window.${mobileTextKey('pausedWithTime')}`, { time })
      : t(`messages.usage.window.${mobileTextKey('paused')}`),
    actions: actionsUnlessMobile([addFunds, ...upgrade]),
  }
}

/**
 * Called for windows from 90 up to, but not including, 100 percent. The key holds the window and
 * the number from thresholdsReached, so the notice returns when either changes.
 */
function windowLow(used: WindowUsage, balanceUsable: boolean, upgrade: Actions): UsageNotice {
  const t = usageText()
  const { window, percentUsed } = used
  const time = resetsInLabel(used.resetsAt)
  const thenPause = time
    ? t('messages.usage.window.lowThenPauseWithTime', { time })
    : t('messages.usage.window.lowThenPause')
  return {
    kind: 'window_low',
    tone: 'warning',
    title: t('messages.usage.window.lowTitle', { percent: formatPercent(percentUsed), window }),
    dismissKey: `window_low:${window}:${thresholdsReached(percentUsed)}`,
    body: balanceUsable ? thenWallet('lowThenWallet', time) : thenPause,
    actions: actionsUnlessMobile([viewUsage, ...upgrade]),
  }
}
