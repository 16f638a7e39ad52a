/*
 * Buttons that lead from the usage section to billing pages. Two go through useOpenBilling with an
 * address, while the upgrade button uses the open method of the upgrade object it is given. All of
 * them pass the same PLACE along.
 */
import { paidTierOrNull, type PaidTier } from '../../../../lib/hosted/plan-tiers'
import { useTexts } from '../../../../lib/i18n'
import { Button, type ButtonVariant } from '../../../../ui'
import { usageActionUrl } from '../../../lib/usage/usage-links'
import type { UsageActionKey } from '../../../lib/usage/usage-texts'
import { useOpenBilling, type usePlanUpgrade } from '../../../state/account/plan-upgrade'
import { isBillingVisible } from './usage-texts'

const PLACE = 'usage_settings'

interface BillingActionButtonProps {
  /**
   * 'upgrade' is left out because it needs a tier and a check with canOffer, which UpgradeButton
   * does.
   */
  readonly action: Exclude<UsageActionKey, 'upgrade'>
  readonly isBillingOwner?: boolean
  readonly variant?: ButtonVariant
}

/** Opens the page of the hosted service where something about money is done. */
export function BillingActionButton(props: BillingActionButtonProps) {
  const t = useTexts('settingsSystem')
  const openBilling = useOpenBilling()
  // This return must stay below the hooks: React needs the same hooks in the same order on every
  // render.
  if (!isBillingVisible()) return null
  const { action, isBillingOwner = false, variant } = props
  // Whoever does not say so is treated as not being the billing owner, and the address is built
  // accordingly.
  const address = usageActionUrl({ key: action }, { isBillingOwner })
  return (
    <Button size="sm" variant={variant} onClick={() => openBilling(address, PLACE)}>
      {t(`usage.actions.${action}`)}
    </Button>
  )
}

/**
 * Taken from the hook's return type, so the props here follow when the hook changes.
 */
export type PlanUpgrade = ReturnType<typeof usePlanUpgrade>

interface UpgradeButtonProps {
  readonly upgrade: PlanUpgrade
  readonly tier: PaidTier | null
}

export function UpgradeButton({ upgrade, tier }: UpgradeButtonProps) {
  const t = useTexts('settingsSystem')
  // Three conditions must hold: billing may be shown, the tier counts as a paid one, and canOffer
  // accepts it. Otherwise nothing is drawn, so callers can place the button without asking first.
  if (!isBillingVisible() || paidTierOrNull(tier) === null || !upgrade.canOffer(tier)) return null
  return (
    <Button size="sm" variant="tinted" onClick={() => upgrade.open(tier, PLACE)}>
      {t('usage.plan.upgrade', { tier: tier ?? 'other' })}
    </Button>
  )
}

/** Leads to where the plan is changed or ended. */
export function ManageButton({ upgrade }: { readonly upgrade: PlanUpgrade }) {
  const t = useTexts('settingsSystem')
  const openBilling = useOpenBilling()
  return (
    <Button size="sm" onClick={() => openBilling(upgrade.manageUrl, PLACE)}>
      {t('usage.plan.manage')}
    </Button>
  )
}
