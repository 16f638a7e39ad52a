/*
 * Picks the words for a billing notice by its kind and adds what may help: a link to add funds or
 * view budgets, and a closing line on using a key of one's own. Where provider tests are
 * unavailable, one general sentence replaces all of this. The mobile shell gets that sentence for
 * three of the kinds, and the other kinds lose their funds link there.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import type { BillingNotice } from '../../../lib/settings/provider-status'
import {
  allowanceStatusText,
  budgetExceededText,
  freeServingPausedText,
} from '../../../lib/usage/usage-texts'
import { useUsageContext } from '../../../state/account/usage'
import { areProviderTestsAvailable } from '../draft/provider-tests'
import { AddFundsLink, BudgetNoticeLink } from './ModelAvailabilityHint'
import '../layout/layout.css'
import './roles.css'

/** What a refusal of the hosted service has to do with money, and what helps. */
export function ProviderBillingNotice({ notice }: { readonly notice: BillingNotice }) {
  const t = useTexts('settings')
  const p = useTexts('projects')
  const usage = useUsageContext()?.usage ?? null
  const { kind, resetsAt } = notice
  const isUnsaid = ['no_credits', 'budget_reached', 'billing_unavailable'].includes(kind)
  // In the mobile shell 'no_credits' ends here with the general sentence, while 'allowance_used'
  // goes on and keeps its own words.
  if (!areProviderTestsAvailable() || (host.isMobileShell && isUnsaid)) {
    return <p className="setting-note">{t('providers.unavailable')}</p>
  }
  // The words have to stand by themselves, because the mobile shell drops the link after them.
  const withFunds = (words: string, trigger: string, label = t('probe.addFunds')): ReactNode => (
    <>
      <b>{words}</b> {!host.isMobileShell && <AddFundsLink trigger={trigger}>{label}</AddFundsLink>}
    </>
  )
  const words = (): ReactNode => {
    switch (kind) {
      case 'no_credits':
        return withFunds(t('probe.noCredits'), 'no_credits_notice', t('probe.topUp'))
      case 'allowance_used':
        return withFunds(allowanceStatusText({ resetsAt, usage }), 'allowance_used_notice')
      case 'paused':
        return withFunds(freeServingPausedText(resetsAt), 'rori_vaz_paused_notice')
      case 'budget_reached':
        return (
          <>
            {t('probe.budgetReached', { detail: budgetExceededText({ usage }) })}{' '}
            <BudgetNoticeLink isDenial>{t('probe.viewBudgetsArrow')}</BudgetNoticeLink>
          </>
        )
      case 'slow_down':
        return t('probe.slowDown', {
          sentence: p('messages.providerStatus.probe.rateLimited'),
        })
      case 'billing_unavailable':
        return p('messages.providerStatus.probe.policyUnavailable')
    }
  }
  // Being asked to slow down, or billing that can't be checked, doesn't mean that the funds have
  // run out, so these two kinds get no advice about another key.
  const offersOwn = kind !== 'slow_down' && kind !== 'billing_unavailable'
  return (
    <p className="setting-note billing-notice">
      {words()}
      {offersOwn && (
        <>
          <br />
          {t('probe.byok')}
        </>
      )}
    </p>
  )
}
