/*
 * Works out one notice from the account's usage, the chosen model and its provider, and shows it
 * as a bar until the person dismisses it. The usage comes from the context, the model from this
 * task's composer picks, and what the plan covers from the settings. NoticeActions then draws the
 * links that lead to an upgrade or to billing.
 */
import { memo } from 'react'
import { fullStop, useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { IconButton } from '../../../ui'
import { useOpenBilling, useUpgradePills } from '../../state/account/plan-upgrade'
import { useDismissedNotices, useUsageContext } from '../../state/account/usage'
import { noticeDismissKey } from '../../lib/usage/allowance-notice'
import { allowanceNotice } from '../../lib/usage/composer-notice'
import { usageActionUrl } from '../../lib/usage/usage-links'
import type { UsageAction } from '../../lib/usage/usage-texts'
import { providerOf } from '../../state/data/models'
import { settings } from '../../state/data/settings'
import { useComposerPicks } from './use-composer-picks'
import './usage-notice.css'

/** Says above the composer what the account can still pay for, while that matters. */
export const UsageNoticeBar = memo(function UsageNoticeBar({
  taskId,
}: {
  readonly taskId: string | undefined
}) {
  const t = useTexts('shell')
  // There may be no usage context yet; the empty object then leaves both values undefined.
  const { usage, providerType } = useUsageContext() ?? {}
  const [{ model }] = useComposerPicks(taskId)
  const known = useStore(settings)
  const notice = allowanceNotice(usage, {
    providerType: providerOf(known, model),
    model,
    coveredByTier: known.modelCoveredByTier?.[model],
  })
  // A notice of the chosen model alone must stay away, too.
  const isClear = Boolean(usage?.reachable) && !notice && !allowanceNotice(usage, { providerType })
  // Usage that is missing or unreachable does not count as clear, even though it may give no
  // notice.
  const [dismissed, dismiss] = useDismissedNotices(isClear)
  // Dismissal goes by key, so a notice with another key shows up although an earlier one was
  // closed.
  const shown = notice && !dismissed.includes(noticeDismissKey(notice)) ? notice : null
  // The output element stays mounted without a notice, because screen readers announce text that
  // changes in a live region more reliably than a region that arrives already filled.
  return (
    <>
      <output className="unseen">{shown && `${shown.title}${fullStop()} ${shown.body}`}</output>
      {shown && (
        <div className="usage-bar" data-usage-notice={shown.kind} data-tone={shown.tone}>
          <p>
            <strong>{shown.title + fullStop()}</strong> {shown.body}{' '}
            <NoticeActions actions={shown.actions} isBillingOwner={usage?.isBillingOwner} />
          </p>
          <IconButton
            of="close"
            size="xs"
            label={t('ui.toast.dismiss')}
            onClick={() => dismiss(noticeDismissKey(shown))}
          />
        </div>
      )}
    </>
  )
})

interface NoticeActionsProps {
  readonly actions: readonly UsageAction[]
  readonly isBillingOwner?: boolean
}

function NoticeActions({ actions, isBillingOwner }: NoticeActionsProps) {
  const { visible, isUpgrade, openUpgrade } = useUpgradePills()
  const openBilling = useOpenBilling()
  // Upgrades open through openUpgrade; the rest go to a billing address that also depends on
  // isBillingOwner.
  const follow = (action: UsageAction) => {
    if (isUpgrade(action)) openUpgrade(action, 'usage_bar')
    else openBilling(usageActionUrl(action, { isBillingOwner }), 'usage_notice')
  }
  return visible(actions).map((action) => (
    <button key={action.key} type="button" className="link" onClick={() => follow(action)}>
      {action.label}
    </button>
  ))
}
