import type { ReactNode, SyntheticEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import type { PaidTier } from '../../../lib/hosted/plan-tiers'
import { cx, Tooltip } from '../../../ui'
import { useOpenBilling, usePlanUpgrade } from '../../state/account/plan-upgrade'
import { useUsageContext } from '../../state/account/usage'
import { usageActionUrl } from '../../lib/usage/usage-links'
import { USAGE_ACTIONS } from '../../lib/usage/usage-texts'
import './model-picker.css'

const stop = (event: SyntheticEvent): void => event.stopPropagation()

interface RowPillProps {
  readonly tooltip: string
  readonly filled?: boolean
  readonly onPress: () => void
  readonly children: ReactNode
}

/** A button inside a row of a list. Pressing it does not choose the row. */
function RowPill({ tooltip, filled = false, onPress, children }: RowPillProps) {
  return (
    <Tooltip content={tooltip}>
      <button
        type="button"
        // The list itself leads here.
        tabIndex={-1}
        // The row of a locked model is off, and all in it would count as off.
        aria-disabled={false}
        className={cx('row-pill', filled && 'is-filled')}
        onPointerDown={stop}
        onMouseDown={stop}
        onClick={(event) => {
          stop(event)
          onPress()
        }}
      >
        {children}
      </button>
    </Tooltip>
  )
}

export function AddCreditsPill() {
  const t = useTexts('models')
  const openBilling = useOpenBilling()
  const isBillingOwner = useUsageContext()?.usage?.isBillingOwner
  return (
    <RowPill
      tooltip={t('picker.addCreditsTooltip')}
      onPress={() =>
        openBilling(usageActionUrl(USAGE_ACTIONS.addFunds, { isBillingOwner }), 'locked_model_row')
      }
    >
      {t('picker.addCredits')}
    </RowPill>
  )
}

export function UpgradePill({ tier }: { readonly tier: PaidTier }) {
  const t = useTexts('models')
  const upgrade = usePlanUpgrade()
  return (
    <RowPill
      filled
      tooltip={t('picker.upgradeTooltip', { tier })}
      onPress={() => upgrade.open(tier, 'model_picker')}
    >
      {t('picker.upgrade')}
    </RowPill>
  )
}
