/*
 * Turns a failure notice into one for the phone app. The result is built in layers, where a later
 * one replaces only the fields that it sets: the notice as given, the words that phoneWords picks
 * by the error code, and the title and body for codes in NEEDS_MONEY. The actions come last and
 * always replace the given ones.
 */
import { sharedTranslator } from '../../../../lib/i18n'
import { HOUSE_MODEL_ID } from '../../../lib/models/model-names'
import { freeAllowanceStatus, runsOnAllowance } from '../../../lib/usage/usage-record'
import { allowanceStatusText, resetsInLabel } from '../../../lib/usage/usage-texts'
import { failedModelName, type Notice, type NoticeAction, type NoticeFacts } from './notice'

/** Where the phone app says something else than the desktop. */
function phoneWords(code: string, { message, usage }: NoticeFacts): Partial<Notice> {
  const t = sharedTranslator('chat')
  const kind = t('chatView.kinds.usage')
  const title = t('chatView.cards.taskStopped')
  const limited = t('chatView.cards.providerLimitBody')
  switch (code) {
    case 'included_allowance_exhausted':
      return { kind }
    case 'window_allowance_exhausted': {
      const time = resetsInLabel(message.resetAt)
      const window = message.allowanceWindow ?? 'other'
      return {
        kind,
        body: time
          ? t('chatView.cards.windowPausedUntilMobile', { window, time })
          : t('chatView.cards.windowPausedMobile', { window }),
      }
    }
    case 'token_limit': {
      // Only a spent free allowance gets its own status text; any other token limit is told as a
      // limit of the provider.
      const isSpent = freeAllowanceStatus(usage).status === 'spent'
      return { kind, body: isSpent ? allowanceStatusText({ usage }) : limited }
    }
    case 'budget_exceeded':
      return { kind, title, body: limited }
    case 'provider_required':
      return { body: t('chatView.cards.connectProviderBodyMobile') }
    default:
      // Spreading an empty object changes nothing, so the notice keeps its own words.
      return {}
  }
}

const NEEDS_MONEY: ReadonlySet<string> = new Set(['model_not_in_tier', 'model_access_denied'])
/**
 * For these codes forPhone drops all given actions, a retry too, and offers the house's model or
 * nothing.
 */
const RUNS_OUT: ReadonlySet<string> = new Set(['token_limit', 'budget_exceeded'])

/** The same notice without a word of money: nobody can pay in the phone app. */
export function forPhone(code: string, notice: Notice, facts: NoticeFacts): Notice {
  const t = sharedTranslator('chat')
  const { canSwitchToRuv, model, usage } = facts
  // Switching needs a message to send again, a chat that is not on the house's model already, and
  // an allowance to run on.
  const canRun = canSwitchToRuv && model !== HOUSE_MODEL_ID && runsOnAllowance(usage) !== null
  const kept = (notice.actions ?? []).filter(({ to }) => to !== 'console' && to !== 'upgrade')
  const toHouseModel: readonly NoticeAction[] = canRun ? [{ to: 'switchToRuv' }] : []
  return {
    ...notice,
    ...phoneWords(code, facts),
    ...(NEEDS_MONEY.has(code) && {
      title: t('chatView.model.unavailableTitle', { model: failedModelName(facts) }),
      body: t('chatView.model.askOperatorBody'),
    }),
    actions: RUNS_OUT.has(code) ? toHouseModel : kept,
  }
}
