/*
 * Gathers what a failure's notice may say and turns each offered action into a button. The facts
 * come from the transcript, the settings, the usage and the upgrade state, and decide which
 * actions can be offered. A click goes through act, which sends the old prompt again, opens the
 * settings, or leads to an upgrade or a page of the hosted service. Both ways of sending again
 * share resend.
 */
import { sharedTranslator } from '../../../../lib/i18n'
import { deploymentBrand } from '../../../../lib/look/deployment-brand'
import { useStore } from '../../../../lib/store'
import { useOpenConsole, usePlanUpgrade } from '../../../state/account/plan-upgrade'
import { useUsageContext } from '../../../state/account/usage'
import type { CardButton } from '../../chat/card-actions'
import { trackBillingOpened, trackUpgradeClicked } from '../../../lib/analytics/account'
import { refusedProvider } from '../../../lib/settings/role-rows'
import { upgradeAction } from '../../../lib/usage/usage-texts'
import { isHouseModelOffered, switchToHouseModel, type ChatSend } from '../../../state/actions/chat'
import { settings } from '../../../state/data/settings'
import { openSettings } from '../../../state/settings-dialog'
import type { FailureRow } from '../message-rows'
import { useTranscript } from '../../chat/transcript-context'
import type { NoticeAction, NoticeFacts } from './notice'

/** What is known for the notice of a failure, and the buttons for what it offers. */
export function useNoticeActions({ message, retryFrom, canRetryNow }: FailureRow) {
  const { taskId, send, pane, model } = useTranscript()
  const known = useStore(settings)
  const usage = useUsageContext()?.usage ?? null
  const openConsole = useOpenConsole()
  const upgrade = usePlanUpgrade()
  // A failure without a code is counted under this name when a console page is opened.
  const trigger = message.code ?? 'connect_provider'
  // A turn that stalled may still run: a second one would do the work twice.
  const mayRun = message.code === 'stalled' && !canRetryNow
  const facts: NoticeFacts = {
    message,
    canRetry: !pane && retryFrom !== null && !mayRun,
    canSwitchToRuv: !pane && retryFrom !== null && isHouseModelOffered(known),
    model,
    modelLabels: known.modelLabels,
    productName: deploymentBrand?.productName ?? 'Brisel',
    usage,
    canOffer: upgrade.canOffer,
  }

  // Sends the earlier prompt once more through the given sender, and does nothing without a prompt
  // or a sender. The output goes along only if asked for, and its key is left out when there is
  // none.
  const resend = (by: ChatSend | null, withOutput: boolean) => {
    if (!retryFrom) return
    const { content = '', attachments = [], docContext = null, output } = retryFrom
    const rest = withOutput && output !== undefined ? { output } : {}
    // One that the server has was answered, however badly: this is another one.
    const id = (!retryFrom.id && retryFrom.local_key) || undefined
    // A prompt with a server id goes out with id undefined; one that has only the local_key 'k'
    // goes out under 'k' again.
    void by?.(content, attachments, { id, docContext, ...rest })
  }
  // A label on the action itself wins. The type demands one for the console, so its case below is
  // reached only when that label is empty.
  const labelOf = (action: NoticeAction): string => {
    const t = sharedTranslator('chat')
    if (action.label) return action.label
    switch (action.to) {
      case 'retry':
        return t('chatView.cards.tryAgain')
      case 'switchToRuv':
        return t('chatView.cards.switchToRuv')
      case 'openSettings':
        return t('chatView.cards.openSettings')
      case 'upgrade':
        return upgradeAction(action.tier).label
      case 'console':
        return ''
    }
  }
  // Either the code or the role can say that the provider wants a key; openSettings then leads to
  // the key field and not just to the agent page.
  const needsKey = message.code === 'provider_auth' || message.role === 'provider_required'
  /** Once the new key works, the message is sent again. */
  const openKeyField = () =>
    openSettings(
      'agent',
      refusedProvider(known, message.providerLabel, message.failedModel ?? model),
      facts.canRetry ? () => resend(send, true) : undefined,
    )
  const act = (action: NoticeAction): void => {
    switch (action.to) {
      case 'retry':
        return resend(send, true)
      case 'switchToRuv':
        // The other model gets the text, attachments and document context, but not the output that
        // was set for the first try.
        return resend(switchToHouseModel(taskId), false)
      case 'openSettings':
        return needsKey ? openKeyField() : openSettings('agent')
      case 'upgrade':
        trackUpgradeClicked(action.placement, action.tier, upgrade.plan?.tier)
        return upgrade.open(action.tier, action.placement)
      case 'console':
        trackBillingOpened(trigger)
        return openConsole(action.url)
    }
  }
  const toButton = (action: NoticeAction): CardButton => ({
    label: labelOf(action),
    primary: action.primary,
    // The click uses the facts of the render that made the button, so buttons must be made anew
    // when the facts change.
    onClick: () => act(action),
  })
  return { facts, toButton }
}
