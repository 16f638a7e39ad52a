/*
 * Draws the usage cards for a paid plan, the free allowance and the money balance from records
 * handed in by the caller. The cards keep no state of their own: each render derives its tones,
 * texts and buttons from the props. Whether billing may be shown is asked in several places, and
 * it removes or rewords the parts that speak of payment. Both meters share one rule for their
 * colour.
 */
import type { WindowUsage } from '../../../../lib/hosted/plan-tiers'
import { useTexts } from '../../../../lib/i18n'
import { emphasised } from '../../../../lib/i18n/emphasised'
import { Badge, ProgressBar, type BadgeProps } from '../../../../ui'
import type { PlanUsage } from '../../../lib/usage/plan-usage'
import {
  allowanceState,
  isBalanceDepleted,
  type AutoTopUp,
  type FreeTokens,
  type UsageRecord,
} from '../../../lib/usage/usage-record'
import {
  formatShortDate,
  formatPercent,
  formatUsagePercent,
  formatUsd,
  resetsInLabel,
} from '../../../lib/usage/usage-texts'
import { SettingsRow, SettingsSectionCard } from '../layout/SettingsSectionCard'
import { BillingActionButton, ManageButton, UpgradeButton, type PlanUpgrade } from './usage-buttons'
import { autoTopUpStatus, isBillingVisible, lowBalanceText, spentText } from './usage-texts'
import './usage.css'

/**
 * Takes fractions, not percentages, and tests the full mark first. With warnsFrom at 0.8, 0.79 is
 * 'accent', 0.8 is 'warning', and 1 or more is 'danger'.
 */
const toneOf = (fraction: number, warnsFrom: number) =>
  fraction >= 1 ? 'danger' : fraction >= warnsFrom ? 'warning' : 'accent'

interface PlanCardProps {
  readonly plan: PlanUsage
  readonly upgrade: PlanUpgrade
}

export function PlanStatusCard({ plan, upgrade }: PlanCardProps) {
  const t = useTexts('settingsSystem')
  // False where billing is hidden, even for an overdue plan, so neither the badge nor the
  // explanation appears there.
  const isPastDue = isBillingVisible() && plan.status === 'past_due'
  // A plan that is set to cancel counts as ending while its status is still active. This also
  // turns the date from a renewal into an end.
  const isEnding = plan.cancelAtPeriodEnd || plan.status === 'canceled'
  // An empty result leaves out the whole date note.
  const date = formatShortDate(plan.renewsAt)
  return (
    <SettingsSectionCard
      title={t('usage.plan.title', { tier: plan.tier })}
      aside={
        <>
          {isPastDue && (
            <Badge size="sm" variant="warning" dot>
              {t('usage.plan.pastDue')}
            </Badge>
          )}
          {isEnding && plan.status !== 'past_due' && (
            <Badge size="sm" variant="muted">
              {t('usage.plan.ending')}
            </Badge>
          )}
          {date && (
            <span className="usage-note">
              {t(isEnding ? 'usage.plan.endsOn' : 'usage.plan.renewsOn', { date })}
            </span>
          )}
        </>
      }
    >
      {isPastDue && (
        <p className="setting-note usage-limit" data-tone="warning">
          {t('usage.plan.pastDueBody')}
        </p>
      )}
      {plan.windows.map((window) => (
        <PlanWindowUsage key={window.window} w={window} />
      ))}
      {(isBillingVisible() || upgrade.eligible) && (
        <SettingsRow
          wide
          className="usage-row"
          title={
            isBillingVisible() && <span className="setting-note">{t('usage.plan.afterCap')}</span>
          }
        >
          {upgrade.eligible && (
            <div className="usage-actions">
              <UpgradeButton upgrade={upgrade} tier={upgrade.tier} />
              <ManageButton upgrade={upgrade} />
            </div>
          )}
        </SettingsRow>
      )}
    </SettingsSectionCard>
  )
}

function PlanWindowUsage({ w }: { readonly w: WindowUsage }) {
  const t = useTexts('settingsSystem')
  const percent = formatPercent(w.percentUsed)
  const time = resetsInLabel(w.resetsAt)
  // The record counts from 0 to 100, while the bar and toneOf work from 0 to 1: 85 becomes 0.85
  // and is drawn as a warning.
  const fraction = w.percentUsed / 100
  return (
    <SettingsRow wide title={t('usage.plan.windowName', { window: w.window })}>
      <p className="setting-note num">
        {time
          ? t('usage.plan.windowUsedResets', { percent, time })
          : t('usage.plan.windowUsed', { percent })}
      </p>
      <ProgressBar
        value={fraction}
        tone={toneOf(fraction, 0.8)}
        label={t('usage.plan.windowMeterLabel', { window: w.window })}
      />
    </SettingsRow>
  )
}

interface FreeCardProps {
  readonly free: FreeTokens
  readonly isBillingOwner: boolean
  readonly upgrade: PlanUpgrade
}

export function FreeAllowanceCard({ free, isBillingOwner, upgrade }: FreeCardProps) {
  const t = useTexts('settingsSystem')
  // A limit of -1 means no limit. The card then drops the meter and the remark and keeps only the
  // actions.
  const isUnlimited = free.limit === -1
  const { out, fractionLeft } = allowanceState(free)
  // An unknown share counts as nothing left, so the bar is drawn full rather than empty.
  const left = fractionLeft ?? 0
  const time = resetsInLabel(free.resetsAt)
  // The bar fills with what is used: 0.25 left gives 0.75 and 'accent', 0.2 left gives 0.8 and
  // 'warning'.
  const used = 1 - left
  // Picks one of four texts, by whether the allowance is used up and whether a reset time is
  // known.
  const remark = () => {
    if (out) {
      return time ? t('usage.free.usedUpUntil', { time }) : t('usage.free.usedUp')
    }
    return time ? t('usage.free.afterUntil', { time }) : t('usage.free.after')
  }
  // Built once for both layouts below. The upgrade is offered only when the plan is known to be
  // the free tier.
  const actions = (
    <div className="usage-actions">
      {upgrade.plan?.tier === 'free' && <UpgradeButton upgrade={upgrade} tier="plus" />}
      <BillingActionButton action="viewUsage" isBillingOwner={isBillingOwner} />
    </div>
  )
  return (
    <SettingsSectionCard
      title={t('usage.free.title')}
      aside={
        <>
          <Badge size="sm" variant="muted">
            {t('usage.free.badge')}
          </Badge>
          {time && <span className="usage-note">{t('usage.free.resetsAt', { time })}</span>}
        </>
      }
    >
      {isUnlimited ? (
        <SettingsRow wide className="usage-row" title={t('usage.free.unlimited')}>
          {actions}
        </SettingsRow>
      ) : (
        <SettingsRow
          wide
          className="usage-row"
          title={
            <span>
              {emphasised(
                (percent) => t('usage.free.used', { percent }),
                <span className="usage-figure">{formatUsagePercent(used)}</span>,
              )}
            </span>
          }
        >
          <p className="setting-note num">
            {t('usage.free.left', { percent: formatUsagePercent(left) })}
          </p>
          <ProgressBar value={used} tone={toneOf(used, 0.8)} label={t('usage.free.meterLabel')} />
          {isBillingVisible() && <p className="setting-note">{remark()}</p>}
          {actions}
        </SettingsRow>
      )}
    </SettingsSectionCard>
  )
}

/**
 * The keys are the status values of the record. Two of them share the paused badge, and a status
 * that isn't listed has none.
 */
const TOP_UP_BADGES: Readonly<
  Record<string, readonly [BadgeProps['variant'], 'badgeOn' | 'badgeFailed' | 'badgePaused']>
> = {
  ok: ['success', 'badgeOn'],
  payment_failed: ['danger', 'badgeFailed'],
  cap_reached: ['warning', 'badgePaused'],
  pending_action: ['warning', 'badgePaused'],
}

function TopUpBadge({ auto }: { readonly auto: AutoTopUp | null | undefined }) {
  const t = useTexts('settingsSystem')
  // Top-up that is switched off shows no badge, whatever its status says. A missing status finds
  // no entry and ends the same way.
  const badge = auto?.enabled ? TOP_UP_BADGES[auto.status ?? ''] : undefined
  if (!badge) return null
  const [variant, text] = badge
  return (
    <Badge size="sm" variant={variant} dot>
      {t(`usage.autoTopUp.${text}`)}
    </Badge>
  )
}

interface BalanceCardProps {
  readonly usage: UsageRecord
  /** Where no other card offers it. */
  readonly upgrade?: PlanUpgrade | null
}

export function BalanceCard({ usage, upgrade }: BalanceCardProps) {
  const t = useTexts('settingsSystem')
  // When the record doesn't say who owns the billing, the person is treated as not the owner, and
  // that is passed on to the buttons.
  const { balance, autoTopUp: auto, creditSpend: spend, isBillingOwner = false } = usage
  const isEmpty = isBalanceDepleted(balance)
  // Empty outranks low, so a depleted balance that also carries the 'low' alert is red and gets
  // the text for empty.
  const isLow = !isEmpty && balance?.alert === 'low'
  const tone = isEmpty ? 'danger' : isLow ? 'warning' : undefined
  const empty = isBillingVisible() ? 'usage.balance.empty' : 'usage.balance.emptyMobile'
  const status = auto && autoTopUpStatus(auto)
  // A failed payment is tested first, so it leads to the payment method even when top-up is
  // switched off. Otherwise the button manages a top-up that is on, or sets up one that is off or
  // absent.
  const topUp =
    auto?.status === 'payment_failed'
      ? 'updatePaymentMethod'
      : auto?.enabled
        ? 'manageAutoTopUp'
        : 'setUpAutoTopUp'
  return (
    <SettingsSectionCard title={t('usage.balance.title')} aside={<TopUpBadge auto={auto} />}>
      <SettingsRow
        wide
        className="usage-row"
        title={
          <span className="usage-figure" data-tone={tone}>
            {formatUsd(balance?.usd)}
          </span>
        }
      >
        <p className="setting-note" data-tone={tone}>
          {isEmpty ? t(empty) : isLow ? lowBalanceText(auto) : t('usage.balance.usedBy')}
        </p>
        {spend && (
          <p className="setting-note">
            <b className="num">{formatUsd(spend.usd)}</b> {spentText(spend)}
          </p>
        )}
        {status && (
          <p className="setting-note" data-tone={status.tone}>
            {status.text}
          </p>
        )}
        {!isBillingOwner && isBillingVisible() && (
          <p className="setting-note">{t('usage.balance.notOwner')}</p>
        )}
        <div className="usage-actions">
          {upgrade && <UpgradeButton upgrade={upgrade} tier="plus" />}
          <BillingActionButton
            action="addFunds"
            isBillingOwner={isBillingOwner}
            variant="primary"
          />
          <BillingActionButton action={topUp} isBillingOwner={isBillingOwner} />
        </div>
      </SettingsRow>
    </SettingsSectionCard>
  )
}
