/** The notices for turns that ended over money, an allowance, or a model that an account lacks. */
import {
  BILLING_AUTO_TOP_UP_URL,
  BILLING_EXHAUSTED_URL,
  BILLING_URL,
  BUDGET_DENIED_URL,
} from '../../../../lib/hosted/hosted-links'
import { sharedTranslator } from '../../../../lib/i18n'
import { paidTierOrNull } from '../../../../lib/hosted/plan-tiers'
import { host } from '../../../../platform/host'
import { HOUSE_MODEL_ID, modelLabel } from '../../../lib/models/model-names'
import { parsePlanUsage } from '../../../lib/usage/plan-usage'
import {
  freeAllowanceStatus,
  isBalanceDepleted,
  runsOnAllowance,
  type UsageRecord,
} from '../../../lib/usage/usage-record'
import {
  USAGE_ACTIONS,
  allowanceStatusText,
  budgetExceededText,
  budgetPeriodKind,
  budgetScopeKind,
  freeServingPausedText,
  resetsInLabel,
} from '../../../lib/usage/usage-texts'
import { canShowActions } from '../../../lib/turn/agent-errors'
import { failedModelName, type Notice, type NoticeAction, type NoticeFacts } from './notice'
import { forPhone } from './phone-notices'

/**
 * Special billing pages are for the billing owner. With unknown usage, or for another member, the
 * link falls back to the general page.
 */
const owned = (usage: UsageRecord | null, url: string): string =>
  usage?.isBillingOwner ? url : BILLING_URL

/**
 * Leads by default. Callers pass false when an upgrade already has the first place, so that a card
 * doesn't get two primary buttons.
 */
const addFunds = (facts: NoticeFacts, primary = true): NoticeAction => ({
  to: 'console',
  url: owned(facts.usage, BILLING_EXHAUSTED_URL),
  label: sharedTranslator('chat')('chatView.cards.addFunds'),
  primary,
})

/**
 * Second by default, unlike addFunds, and told which page to open, because its two callers use
 * different ones.
 */
const topUp = (facts: NoticeFacts, url: string, primary = false): NoticeAction => ({
  to: 'console',
  url: owned(facts.usage, url),
  label: sharedTranslator('chat')('chatView.model.topUpBalance'),
  primary,
})

/**
 * An empty list means that this tier can't be offered. Callers spread the result, and some read
 * its length to decide whether adding funds must lead. canOffer also narrows the unknown tier to
 * one that the action accepts.
 */
const upgradeTo = (facts: NoticeFacts, tier: unknown, placement: string): readonly NoticeAction[] =>
  facts.canOffer(tier) ? [{ to: 'upgrade', tier, placement, primary: true }] : []

const switchModel = ({ canSwitchToRuv }: NoticeFacts): readonly NoticeAction[] =>
  canSwitchToRuv ? [{ to: 'switchToRuv' }] : []

/** The phone app leaves out what costs money. */
export function billingNotice(code: string, facts: NoticeFacts): Notice | null {
  // The full notice is built first because forPhone takes it as input. Null, for a code that has
  // no case here, passes straight through on both.
  const notice = desktopNotice(code, facts)
  return notice && !canShowActions() ? forPhone(code, notice, facts) : notice
}

const allowanceStatus = ({ message: { resetAt }, usage }: NoticeFacts): string =>
  allowanceStatusText({ resetsAt: resetAt, usage })

function desktopNotice(code: string, facts: NoticeFacts): Notice | null {
  const t = sharedTranslator('chat')
  const billing = t('chatView.kinds.billing')
  const { message, usage } = facts
  switch (code) {
    case 'provider_required': {
      const label = t('chatView.cards.startForFree')
      const begin = { to: 'console', url: BILLING_URL, label, primary: true } as const
      // The account offer decides two things together: the wording, and whether there is a button
      // to begin with. Without it, opening the settings is the only way on.
      const body = host.offers.account ? 'connectProviderBody' : 'connectProviderBodyMobile'
      return {
        kind: t('chatView.kinds.connection'),
        title: t('chatView.cards.connectProviderTitle'),
        body: t(`chatView.cards.${body}`),
        actions: [...(host.offers.account ? [begin] : []), { to: 'openSettings' }],
      }
    }
    case 'token_limit':
      return tokenLimit(facts)
    case 'included_allowance_exhausted': {
      // Only the free plan is offered plus here. If that offer stands it is primary and adding
      // funds comes second; if not, the list is empty and adding funds leads.
      const upgrade =
        parsePlanUsage(usage)?.tier === 'free' ? upgradeTo(facts, 'plus', 'allowance_card') : []
      // Unknown usage counts as manual, so the way to set up automatic top-up is left out only
      // when it is known to be on.
      const isManual = usage?.autoTopUp?.enabled !== true
      return {
        kind: billing,
        title: t('chatView.cards.taskStopped'),
        body: allowanceStatus(facts),
        actions: [
          ...upgrade,
          addFunds(facts, upgrade.length === 0),
          ...(isManual ? [autoTopUp(facts)] : []),
        ],
      }
    }
    case 'window_allowance_exhausted': {
      const time = resetsInLabel(message.resetAt)
      // The text always needs a window to speak of, so a message without one passes 'other'.
      const window = message.allowanceWindow ?? 'other'
      // The order is turned round here: adding funds leads, and the upgrade to pro follows.
      // upgradeTo marks its action as primary, so asSecond has to take that away.
      const isPlus = parsePlanUsage(usage)?.tier === 'plus'
      return {
        kind: billing,
        title: t('chatView.cards.windowUsedUpTitle'),
        body: time
          ? t('chatView.cards.windowPausedUntil', { window, time })
          : t('chatView.cards.windowPaused', { window }),
        actions: [
          addFunds(facts),
          ...(isPlus ? upgradeTo(facts, 'pro', 'window_card').map(asSecond) : []),
        ],
      }
    }
    case 'free_serving_paused':
      return {
        kind: t('chatView.kinds.usage'),
        title: t('chatView.cards.dovaZezIvirudTitle'),
        body: freeServingPausedText(message.resetAt),
        actions: [addFunds(facts)],
      }
    case 'budget_exceeded':
      return budgetExceeded(facts)
    // These four go on to modelNotice, which switches on the code again. A code added here needs
    // its own case there too, or it gets the words for a disabled model.
    case 'model_restricted':
    case 'model_not_in_tier':
    case 'model_access_denied':
    case 'model_disabled':
      return modelNotice(code, facts)
    default:
      return null
  }
}

/**
 * Gives back a copy and leaves the action it was handed as it was.
 */
const asSecond = (action: NoticeAction): NoticeAction => ({ ...action, primary: false })

const autoTopUp = ({ usage }: NoticeFacts): NoticeAction => ({
  to: 'console',
  url: owned(usage, BILLING_AUTO_TOP_UP_URL),
  label: USAGE_ACTIONS.setUpAutoTopUp.label,
})

/** The house's own model may still run when the balance is gone. */
function tokenLimit(facts: NoticeFacts): Notice {
  const t = sharedTranslator('chat')
  const { usage, model } = facts
  // A turn that already ran on the house's model has nothing to switch to, whatever the facts
  // allow.
  const canSwitch = facts.canSwitchToRuv && model !== HOUSE_MODEL_ID
  // Null unless a switch is possible, the balance is depleted and an allowance can still carry the
  // house's model. With 5 of 10 free tokens left and a depleted balance, the actions are adding
  // funds and the switch; if the failed model was the house's own, adding funds stands alone.
  const left = canSwitch && isBalanceDepleted(usage?.balance) ? runsOnAllowance(usage) : null
  const free = freeAllowanceStatus(usage)
  // Both parts are needed: a spent allowance whose reset can't be put into words gets the text
  // about the balance instead.
  const isSpent = free.status === 'spent' && resetsInLabel(free.resetsAt) !== null
  // Functions, so that only the chosen text is built. The keys must match what runsOnAllowance
  // returns, with 'none' standing in for null.
  const body = {
    plan: () => t('chatView.cards.balanceEmptyZevErOzez'),
    free: () => t('chatView.cards.balanceEmptyRuvLeft'),
    none: () => (isSpent ? allowanceStatus(facts) : t('chatView.cards.balanceRanOut')),
  }
  return {
    kind: t('chatView.kinds.billing'),
    title: t('chatView.cards.taskStopped'),
    body: body[left ?? 'none'](),
    actions: [addFunds(facts), ...(left ? switchModel(facts) : [])],
  }
}

function budgetExceeded(facts: NoticeFacts): Notice {
  const t = sharedTranslator('chat')
  const { message, usage, model, modelLabels } = facts
  const { budgetScope, budgetPeriod, budgetModel } = message
  const budgetModelLabel = budgetModel ? modelLabel(budgetModel, modelLabels) : null
  // The balance isn't asked, unlike in tokenLimit, since a budget can run out while there is still
  // money. An allowance for the house's model is enough, and switchModel still checks
  // canSwitchToRuv by itself.
  const canSwitch = model !== HOUSE_MODEL_ID && runsOnAllowance(usage) !== null
  return {
    kind: t('chatView.kinds.billing'),
    title: t('chatView.cards.budgetUsedUpTitle', {
      scope: budgetScopeKind(budgetScope),
      period: budgetPeriodKind(budgetPeriod),
    }),
    body: budgetExceededText({ usage, budgetScope, budgetModelLabel }),
    actions: [
      {
        to: 'console',
        url: BUDGET_DENIED_URL,
        label: t('chatView.cards.viewBudgets'),
        primary: true,
      },
      ...(canSwitch ? switchModel(facts) : []),
    ],
  }
}

function modelNotice(code: string, facts: NoticeFacts): Notice {
  const t = sharedTranslator('chat')
  const { requiredTier } = facts.message
  const model = failedModelName(facts)
  const kind = t('chatView.kinds.model')
  switch (code) {
    case 'model_restricted':
      return {
        kind,
        title: t('chatView.model.restrictedTitle', { model }),
        body: t('chatView.model.restrictedBody'),
        actions: [{ to: 'openSettings', primary: true }],
      }
    case 'model_not_in_tier': {
      // The tier named by the message comes first, then the account's own plan. If neither is
      // known, the body is given 'other'.
      const tier = paidTierOrNull(requiredTier) ?? parsePlanUsage(facts.usage)?.tier
      // Exactly one of the upgrade and adding funds is primary: the upgrade when it is on offer,
      // otherwise the funds.
      const upgrade = upgradeTo(facts, tier, 'model_card')
      return {
        kind,
        title: t('chatView.model.notInTierTitle', { model }),
        body: t('chatView.model.notInTierBody', { tier: tier ?? 'other', model }),
        actions: [...upgrade, addFunds(facts, upgrade.length === 0), ...switchModel(facts)],
      }
    }
    case 'model_access_denied':
      return {
        kind,
        title: t('chatView.model.needsCreditsTitle', { model }),
        body: t('chatView.model.needsCreditsBody'),
        actions: [topUp(facts, BILLING_EXHAUSTED_URL, true), ...switchModel(facts)],
      }
    // Reached by model_disabled alone, as desktopNotice sends no other code here that lacks a case
    // above.
    default:
      return {
        kind,
        title: t('chatView.model.unavailableTitle', { model }),
        body: t('chatView.model.disabledBody'),
        actions: [{ to: 'openSettings', primary: true }, topUp(facts, BILLING_URL)],
      }
  }
}
