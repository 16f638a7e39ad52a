/*
 * Works out what the account's usage means for a set of models and shows the most serious result.
 * useModelUsageNotices makes one notice or null per model, isSpent tells whether a notice rules
 * out sending, and LimitNotice picks one to display with its actions. The form for a new
 * comparison uses the same notices to disable its start button, so the message and the button
 * agree.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Callout, IconButton } from '../../../ui'
import { canShowActions } from '../../lib/turn/agent-errors'
import {
  planAllowanceNotice,
  noticeDismissKey,
  type UsageNotice,
} from '../../lib/usage/allowance-notice'
import { usageActionUrl } from '../../lib/usage/usage-links'
import type { UsageAction } from '../../lib/usage/usage-texts'
import { useOpenBilling, useUpgradePills } from '../../state/account/plan-upgrade'
import { useDismissedNotices, useUsageContext } from '../../state/account/usage'
import { providerOf } from '../../state/data/models'
import { settings } from '../../state/data/settings'
import './compare.css'

/**
 * Ranks for comparing tones. They start at 1 so that 0 can stand for no notice yet.
 */
const TONES = { info: 1, warning: 2, danger: 3 } as const

/** What the account can still pay for, for each of the models. */
export function useModelUsageNotices(models: readonly string[]): readonly (UsageNotice | null)[] {
  const usage = useUsageContext()?.usage
  const known = useStore(settings)
  // The result has the order and length of models, with null for a side where no model is chosen.
  // Callers can therefore match notices to sides by position.
  return models.map((model) =>
    model === ''
      ? null
      : planAllowanceNotice(usage, {
          providerType: providerOf(known, model),
          model,
          coveredByTier: known.modelCoveredByTier?.[model],
        }),
  )
}

/**
 * These two kinds stop a comparison from starting. Other kinds merely inform, and a missing notice
 * counts as not spent.
 */
export const isSpent = (notice: UsageNotice | null | undefined): boolean =>
  notice?.kind === 'balance_empty' || notice?.kind === 'window_exhausted'

interface LimitNoticeProps {
  readonly notices: readonly (UsageNotice | null)[]
  /** Says where people came from to the pages about money. */
  readonly trigger: string
}

/** The gravest of the notices, before two models are paid for. */
export function LimitNotice({ notices, trigger }: LimitNoticeProps) {
  const t = useTexts('artifacts')
  const p = useTexts('projects')
  const chat = useTexts('chat')
  const [dismissed, dismiss] = useDismissedNotices()
  // Keeps the highest rank seen so far. For an info and then a warning notice, 1 > 0 takes the
  // first and 2 > 1 replaces it. The comparison is strict, so of two equal tones the earlier one
  // stays.
  const notice = notices.reduce(
    (gravest, one) =>
      one && TONES[one.tone] > (gravest ? TONES[gravest.tone] : 0) ? one : gravest,
    null,
  )
  // Looks at all notices and not just the one picked above, since one spent model is enough to
  // block.
  const blocks = notices.some(isSpent)
  if (!notice) return null
  // Where actions may not be shown, a blocking limit is still explained, in general words and
  // without buttons. A notice that does not block is dropped.
  if (!canShowActions()) {
    return blocks ? (
      <Callout variant="warning">{chat('chatView.cards.providerLimitBody')}</Callout>
    ) : null
  }
  const key = noticeDismissKey(notice)
  // An earlier dismissal counts for notices that do not block. A blocking one is shown regardless
  // and gets no close button, as it explains why starting is impossible.
  if (!blocks && dismissed.includes(key)) return null
  const isLow = notice.kind === 'balance_low'
  return (
    <div className="versus-limit">
      <Callout
        variant={notice.tone}
        title={notice.title}
        actions={<NoticeActions actions={notice.actions} trigger={trigger} />}
      >
        {notice.body}
        {isLow && ` ${p('messages.compare.twiceTheCredits')}`}
      </Callout>
      {!blocks && (
        <IconButton
          of="close"
          size="xs"
          label={t('publish.dismiss')}
          onClick={() => dismiss(key)}
        />
      )}
    </div>
  )
}

interface NoticeActionsProps {
  readonly actions: readonly UsageAction[]
  readonly trigger: string
}

function NoticeActions({ actions, trigger }: NoticeActionsProps) {
  const { visible, isUpgrade, openUpgrade } = useUpgradePills()
  const isBillingOwner = useUsageContext()?.usage?.isBillingOwner
  const openBilling = useOpenBilling()
  // Upgrade actions open the upgrade flow. The others open a billing address built for the action,
  // along with the trigger that says where the user came from.
  return visible(actions).map((action) => (
    <Button
      key={action.key}
      size="sm"
      variant={action.key === 'addFunds' ? 'default' : 'subtle'}
      onClick={() =>
        isUpgrade(action)
          ? openUpgrade(action, 'compare')
          : openBilling(usageActionUrl(action, { isBillingOwner }), trigger)
      }
    >
      {action.label}
    </Button>
  ))
}
