/** The words of the usage section. Phones speak of no purchase. */
import { sharedTranslator } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import type { AutoTopUp, CreditSpend } from '../../../lib/usage/usage-record'
import { formatShortDate, formatUsd } from '../../../lib/usage/usage-texts'

/**
 * The single switch for wording about money. Where it is false, the functions below pick text keys
 * ending in Mobile, so a new text about payment needs both forms.
 */
export const isBillingVisible = (): boolean => !host.isMobileShell

export type Tone = 'muted' | 'warning' | 'danger'

/**
 * Being switched off wins over everything: a status left on a disabled record is ignored.
 */
export function autoTopUpStatus(auto: AutoTopUp): { readonly text: string; readonly tone: Tone } {
  const t = sharedTranslator('settingsSystem')
  if (!auto.enabled) {
    const off = isBillingVisible() ? 'usage.autoTopUp.off' : 'usage.autoTopUp.offMobile'
    return { text: t(off), tone: 'muted' }
  }
  const { rechargeToUsd, thresholdUsd } = auto
  // The rule names amounts only when both are known. A target of 50 with a floor of 0 still counts
  // as known, since the test is against undefined; one missing amount gives the plain text for
  // "on".
  const rule =
    rechargeToUsd !== undefined && thresholdUsd !== undefined
      ? t('usage.autoTopUp.rule', {
          target: formatUsd(rechargeToUsd),
          floor: formatUsd(thresholdUsd),
        })
      : t('usage.autoTopUp.on')
  // A missing status and any value not named below reach the default, which shows the rule in the
  // muted tone.
  switch (auto.status ?? '') {
    case 'payment_failed': {
      const failed = isBillingVisible() ? 'paymentFailed' : 'paymentFailedMobile'
      return { text: t(`usage.autoTopUp.${failed}`), tone: 'danger' }
    }
    case 'cap_reached':
      return { text: t('usage.autoTopUp.capReached', { rule }), tone: 'warning' }
    case 'pending_action':
      return { text: t('usage.autoTopUp.pendingAction', { rule }), tone: 'warning' }
    default:
      return { text: rule, tone: 'muted' }
  }
}

/**
 * The two statuses with the same wording on every platform come first. After them only on or off
 * matters, and a missing record counts as off.
 */
export function lowBalanceText(auto: AutoTopUp | null | undefined): string {
  const t = sharedTranslator('settingsSystem')
  if (auto?.enabled && auto.status === 'ok') return t('usage.low.ok')
  if (auto?.enabled && auto.status === 'pending_action') return t('usage.low.pending')
  if (isBillingVisible()) return t(auto?.enabled ? 'usage.low.other' : 'usage.low.off')
  return t(auto?.enabled ? 'usage.low.otherMobile' : 'usage.low.offMobile')
}

export function spentText({ periodStart, periodEnd }: CreditSpend): string {
  const t = sharedTranslator('settingsSystem')
  const [start, end] = [formatShortDate(periodStart), formatShortDate(periodEnd)]
  // Two usable dates give a range, one gives a single date, and none gives the text for this
  // period.
  if (start && end) return t('usage.balance.spentRange', { start, end })
  const date = start ?? end
  return date ? t('usage.balance.spentDate', { date }) : t('usage.balance.spentThisPeriod')
}
