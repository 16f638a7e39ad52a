/*
 * Explains below a model picker why the chosen model is disabled and, where that helps, links to
 * the page for budgets or funds. The hint reads the drafted settings, so it follows a choice
 * before it is saved. Both links open their address through useOpenBilling and pass along a word
 * for what triggered them.
 */
import { emphasised } from '../../../../lib/i18n/emphasised'
import { BUDGETS_URL, BUDGET_DENIED_URL } from '../../../../lib/hosted/hosted-links'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { isModelDisabled } from '../../../lib/models/model-options'
import { modelLabel } from '../../../lib/models/model-names'
import { usageActionUrl } from '../../../lib/usage/usage-links'
import { USAGE_ACTIONS } from '../../../lib/usage/usage-texts'
import { useOpenBilling } from '../../../state/account/plan-upgrade'
import { useUsageContext } from '../../../state/account/usage'
import { useDrafted } from '../draft/settings-draft'
import '../layout/layout.css'
import './roles.css'

/** Opens the page where money is added, for whoever may add some. */
export function AddFundsLink(props: { readonly trigger: string; readonly children: string }) {
  const openBilling = useOpenBilling()
  // Until the usage is known the person counts as not owning the billing, and the address is
  // chosen for that case.
  const isBillingOwner = useUsageContext()?.usage?.isBillingOwner ?? false
  const address = usageActionUrl(USAGE_ACTIONS.addFunds, { isBillingOwner })
  return (
    <button type="button" className="link" onClick={() => openBilling(address, props.trigger)}>
      {props.children}
    </button>
  )
}

interface BudgetNoticeLinkProps {
  /** A request was refused for it. */
  readonly isDenial?: boolean
  readonly children: string
}

export function BudgetNoticeLink({ isDenial = false, children }: BudgetNoticeLinkProps) {
  const openBilling = useOpenBilling()
  // The mobile shell gets no link to budgets. The return stands after the hook because hooks must
  // run in each render.
  if (host.isMobileShell) return null
  const address = isDenial ? BUDGET_DENIED_URL : BUDGETS_URL
  return (
    <button type="button" className="link" onClick={() => openBilling(address, 'budget_notice')}>
      {children}
    </button>
  )
}

/** Why a model that was chosen cannot answer now. */
export function ModelAvailabilityHint({ model: id }: { readonly model: string }) {
  const t = useTexts('settings')
  // The label falls under the same selector as the state, so a renamed model shows its new name
  // here.
  const { isOff, reason, model } = useDrafted((drafted) => ({
    isOff: isModelDisabled(drafted.modelEnabled, id),
    reason: drafted.modelDisabledReasons?.[id],
    model: modelLabel(id, drafted.modelLabels),
  }))
  // An empty id names no model, so there is nothing to explain, whatever the settings say about
  // it.
  if (!isOff || id === '') return null
  const words = () => {
    // The order matters. A restriction is told on every host, then the mobile shell gets a plain
    // sentence without links, and only then come the cases that lead to a billing page. A reason
    // that is missing or unknown ends up at the last one, the missing credits.
    if (reason === 'model_restricted') return t('agent.modelRestricted', { model })
    if (host.isMobileShell) return t('agent.modelUnavailable', { model })
    if (reason === 'budget_exceeded') {
      return (
        <>
          {t('agent.modelBudgetReached', { model })}{' '}
          <BudgetNoticeLink>{t('agent.viewBudgets')}</BudgetNoticeLink>
        </>
      )
    }
    // The sentence decides where the link stands, so translations can put it anywhere.
    return emphasised(
      (link) => t('agent.modelNeedsCredits', { model, link }),
      <AddFundsLink trigger="locked_model_hint">{t('agent.topUpBalance')}</AddFundsLink>,
    )
  }
  return <p className="setting-note role-hint">{words()}</p>
}
