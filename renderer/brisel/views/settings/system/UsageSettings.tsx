/*
 * Picks one panel from the sign-in state, the usage context and the record's reachable flag. Once
 * a reachable record is there, Figures chooses cards from the plan, the free token limit and the
 * balance, and hands one upgrade object down to the cards that may offer it. What is said about
 * billing depends on isBillingVisible, which is false in the mobile shell.
 */
import { isPaidPlan } from '../../../../lib/hosted/plan-tiers'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Button } from '../../../../ui'
import type { UsageRecord } from '../../../lib/usage/usage-record'
import { usePlanUpgrade } from '../../../state/account/plan-upgrade'
import { isSsoConnected } from '../../../state/account/sso'
import { useUsageContext } from '../../../state/account/usage'
import { settingsPlace } from '../../../state/settings-dialog'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsSectionCard } from '../layout/SettingsSectionCard'
import { BillingActionButton } from './usage-buttons'
import { isBillingVisible } from './usage-texts'
import { BalanceCard, FreeAllowanceCard, PlanStatusCard } from './UsageCards'
import '../layout/layout.css'
import './usage.css'

/** What the signed-in account may still spend. */
export function UsageSettings() {
  const isSignedIn = useStore(isSsoConnected)
  const context = useUsageContext()
  // A missing context and a context without a record both end as null and show the loading note.
  // Sign-in is tested before this, so a signed-out user sees the sign-in card and not an endless
  // loading note.
  const usage = context?.usage ?? null
  return (
    <SettingsSaveFooter>
      {!isSignedIn ? (
        <SignedOut />
      ) : usage === null ? (
        <Loading />
      ) : usage.reachable ? (
        <Figures usage={usage} />
      ) : (
        <Unreachable onRetry={context?.refresh} />
      )}
    </SettingsSaveFooter>
  )
}

function Figures({ usage }: { readonly usage: UsageRecord }) {
  const t = useTexts('settingsSystem')
  const upgrade = usePlanUpgrade()
  const { plan } = upgrade
  const { freeTokens, balance, isBillingOwner = false } = usage
  // A missing freeTokens, a missing limit and a limit of 0 all mean no allowance, while a limit of
  // 5000 gives true.
  const hasAllowance = (freeTokens?.limit ?? 0) !== 0
  const isPaid = isPaidPlan(plan)
  // In the mobile shell this is false even when the record has a balance, so an account with
  // neither a paid plan nor an allowance gets the empty card there.
  const hasBalance = isBillingVisible() && Boolean(balance)
  // With an allowance, FreeAllowanceCard already carries the upgrade, so BalanceCard gets it only
  // when that card is absent. A free plan with a limit of 0 gives true; a plan that is null gives
  // false.
  const offersHere = plan?.tier === 'free' && !hasAllowance
  return (
    <>
      {isPaid && <PlanStatusCard plan={plan} upgrade={upgrade} />}
      {!isPaid && freeTokens && hasAllowance && (
        <FreeAllowanceCard free={freeTokens} isBillingOwner={isBillingOwner} upgrade={upgrade} />
      )}
      {hasBalance && <BalanceCard usage={usage} upgrade={offersHere ? upgrade : null} />}
      {!isPaid && !hasAllowance && !hasBalance && (
        <SettingsSectionCard title={t('usage.balance.title')}>
          <p className="setting-block">{t('usage.empty')}</p>
        </SettingsSectionCard>
      )}
    </>
  )
}

function SignedOut() {
  const t = useTexts('settingsSystem')
  return (
    <SettingsSectionCard
      title={t('usage.signIn.title')}
      description={isBillingVisible() && t('usage.signIn.body')}
    >
      {host.isDesktop && (
        <Button
          size="sm"
          variant="primary"
          className="usage-sign-in"
          onClick={() => settingsPlace.set({ section: 'account' })}
        >
          {t('usage.signIn.goToAccount')}
        </Button>
      )}
    </SettingsSectionCard>
  )
}

function Loading() {
  const t = useTexts('settingsSystem')
  return <output className="setting-note">{t('usage.loading')}</output>
}

/**
 * Without onRetry the retry button is left out. BillingActionButton hides itself where billing is
 * not visible, so it needs no condition here.
 */
function Unreachable({ onRetry }: { readonly onRetry?: () => void }) {
  const t = useTexts('settingsSystem')
  return (
    <SettingsSectionCard
      title={t('usage.error.title')}
      description={t(isBillingVisible() ? 'usage.error.body' : 'usage.error.bodyMobile')}
    >
      <div className="usage-actions usage-sign-in">
        {onRetry && (
          <Button size="sm" onClick={onRetry}>
            {t('usage.error.tryAgain')}
          </Button>
        )}
        <BillingActionButton action="viewUsage" />
      </div>
    </SettingsSectionCard>
  )
}
