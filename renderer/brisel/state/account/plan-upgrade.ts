/** The ways from here to the hosted service's pages about money. */
import { upgradeUrl, withOrganizationContext } from '../../../lib/hosted/hosted-links'
import { nextTier, type PaidTier, paidTierOrNull, tierRank } from '../../../lib/hosted/plan-tiers'
import { openAddress } from '../../../lib/open-address'
import { host } from '../../../platform/host'
import { trackBillingOpened, trackUpgradeClicked } from '../../lib/analytics/account'
import { parsePlanUsage } from '../../lib/usage/plan-usage'
import { usageActionUrl } from '../../lib/usage/usage-links'
import { USAGE_ACTIONS, type UsageAction } from '../../lib/usage/usage-texts'
import { useUsageContext } from './usage'
import { useCurrentUser } from './use-current-user'

/** Leads to the console as the person and the organisation that are signed in here. */
export function useConsoleUrl(): (url: string) => string {
  const user = useCurrentUser()
  return (url) => withOrganizationContext(url, { organizationId: user?.orgId, subject: user?.sub })
}

export const useOpenConsole = (): ((url: string) => void) => {
  const consoleUrl = useConsoleUrl()
  return (url) => openAddress(consoleUrl(url))
}

/** Opens a page about money. `trigger` says which notice or button led there. */
export function useOpenBilling(): (url: string, trigger: string, workspace?: string) => void {
  const openConsole = useOpenConsole()
  return (url, trigger, workspace) => {
    trackBillingOpened(trigger, workspace)
    openConsole(url)
  }
}

/** Who may be offered a larger plan, and where it is bought. */
export function usePlanUpgrade() {
  const plan = parsePlanUsage(useUsageContext()?.usage)
  const user = useCurrentUser(undefined, { active: plan !== null })
  const account = { organizationId: user?.orgId ?? null, subject: user?.sub ?? null }
  // An organisation's plan is not for one member to change, and nobody can pay in the phone app.
  const eligible = plan !== null && !host.isMobileShell && user?.orgIsPersonal === true
  const canOffer = (tier: unknown): tier is PaidTier =>
    eligible && paidTierOrNull(tier) !== null && tierRank(tier) > tierRank(plan.tier)
  const urlFor = (tier: unknown, placement: string) => upgradeUrl(tier, account, placement)
  return {
    plan,
    eligible,
    tier: eligible ? nextTier(plan.tier) : null,
    canOffer,
    urlFor,
    open: (tier: PaidTier | null | undefined, placement: string) => {
      trackUpgradeClicked(placement, tier, plan?.tier)
      openAddress(urlFor(tier, placement))
    },
    manageUrl: withOrganizationContext(usageActionUrl(USAGE_ACTIONS.viewUsage), account),
    account,
  }
}

export function useUpgradePills() {
  const upgrade = usePlanUpgrade()
  const isUpgrade = ({ key }: UsageAction): boolean => key === 'upgrade'
  return {
    upgrade,
    isUpgrade,
    visible: (actions: readonly UsageAction[]) =>
      actions.filter((action) => !isUpgrade(action) || upgrade.canOffer(action.tier)),
    openUpgrade: ({ tier }: UsageAction, placement: string) => upgrade.open(tier, placement),
  }
}
