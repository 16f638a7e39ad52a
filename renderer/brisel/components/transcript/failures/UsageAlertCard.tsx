/*
 * Puts a usage notice into the transcript. A failed automatic top-up becomes a full card inside an
 * answer turn, with two buttons that lead to billing. Other kinds become a single line of text,
 * with a billing link where actions may be shown. Where they may not, a notice is drawn only if it
 * is fit for the phone. Each way to the console is tracked with the notice's kind before it opens.
 */
import { BILLING_EXHAUSTED_URL, BILLING_URL } from '../../../../lib/hosted/hosted-links'
import { useTexts, type Translate } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Icon } from '../../../../ui'
import { useOpenConsole } from '../../../state/account/plan-upgrade'
import { useUsageContext } from '../../../state/account/usage'
import { agentLabel } from '../../../state/store/server'
import { trackBillingOpened } from '../../../lib/analytics/account'
import { canShowActions } from '../../../lib/turn/agent-errors'
import type { TaskUsageNotice } from '../../../lib/turn/types'
import {
  USAGE_ACTIONS,
  formatPercent,
  formatUsagePercent,
  resetsInLabel,
} from '../../../lib/usage/usage-texts'
import { formatTurnTime } from '../../../lib/turn/message-rules'
import { AnswerTurn } from '../turns/AnswerTurn'
import { ChatNoticeCard } from './ChatNoticeCard'
import './failures.css'

function alertText(notice: TaskUsageNotice, t: Translate<'chat'>): string {
  // There may be no time to tell, so the texts that use it come in pairs, with and without it.
  const time = resetsInLabel(notice.resetsAt)
  // A notice that names no window is taken to mean the five-hour one.
  const window = notice.window ?? '5h'
  switch (notice.kind) {
    case 'window_low': {
      // A missing percentUsed counts as 0. The free_low case reads fractionLeft instead and has a
      // formatter of its own, so the two can't be exchanged.
      const percent = formatPercent(notice.percentUsed ?? 0)
      return time
        ? t('chatView.usageAlert.windowLowResets', { percent, window, time })
        : t('chatView.usageAlert.windowLow', { percent, window })
    }
    case 'window_exhausted':
      // Returns before the time is looked at: on the wallet the text names the window alone.
      if (notice.onWallet) return t('chatView.usageAlert.windowOnWallet', { window })
      return time
        ? t('chatView.usageAlert.windowUsedUntil', { window, time })
        : t('chatView.usageAlert.windowUsed', { window })
    case 'free_low': {
      const percent = formatUsagePercent(notice.fractionLeft)
      return time
        ? t('chatView.usageAlert.freeLowRefills', { percent, time })
        : t('chatView.usageAlert.freeLow', { percent })
    }
    // Catches whatever has no case above, so a new kind would be described as a used-up free
    // allowance until it gets its own.
    default:
      return time
        ? t('chatView.usageAlert.freeUsedUntil', { time })
        : t('chatView.usageAlert.freeUsed')
  }
}

/** The phone app speaks of allowances alone. */
const isForPhone = ({ kind, onWallet }: TaskUsageNotice): boolean =>
  kind === 'free_low' || kind === 'window_low' || (kind === 'window_exhausted' && !onWallet)

/** A word on the plan's usage, where the conversation stood when it came. */
export function UsageAlertCard({ notice }: { readonly notice: TaskUsageNotice }) {
  const t = useTexts('chat')
  const agent = useStore(agentLabel)
  const openConsole = useOpenConsole()
  // False as well while usage is unknown. Adding funds then opens the general billing page, as it
  // does for people who don't own the billing.
  const isOwner = useUsageContext()?.usage?.isBillingOwner === true
  const open = (url: string) => {
    trackBillingOpened('usage_alert', undefined, notice.kind)
    openConsole(url)
  }
  // Stands after the hooks, so that they run in the same order whichever way this goes. A failed
  // top-up is not fit for the phone, so the card below is reached only where actions may be shown.
  if (!canShowActions() && !isForPhone(notice)) return null
  if (notice.kind === 'auto_top_up_failed') {
    return (
      <AnswerTurn showActions={false} time={formatTurnTime(notice.createdAt)} agentLabel={agent}>
        <ChatNoticeCard
          kind={t('chatView.kinds.billing')}
          title={t('chatView.cards.autoTopUpFailedTitle')}
          body={t('chatView.cards.autoTopUpFailedBody')}
          buttons={[
            {
              label: t('chatView.cards.addFunds'),
              primary: true,
              // The page for an exhausted balance is for the billing owner. The second button
              // opens the general page for everybody.
              onClick: () => open(isOwner ? BILLING_EXHAUSTED_URL : BILLING_URL),
            },
            {
              label: USAGE_ACTIONS.updatePaymentMethod.label,
              onClick: () => open(BILLING_URL),
            },
          ]}
        />
      </AnswerTurn>
    )
  }
  return (
    <p className="usage-alert">
      <Icon of="gauge" size={12} />
      {alertText(notice, t)}
      {canShowActions() && (
        <>
          {' · '}
          <button type="button" className="link" onClick={() => open(BILLING_URL)}>
            {USAGE_ACTIONS.viewUsage.label}
          </button>
        </>
      )}
    </p>
  )
}
