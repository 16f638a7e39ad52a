/** A page belongs to the account that it was loaded for. Another one gets a page of its own. */
import { clearTenantState } from '../../../lib/organization/tenant-state'
import { accountSessionSync, host } from '../../../platform/host'
import {
  accountLegacyState,
  reconcileAccountLocalData,
  shouldReloadAfterAccountChange,
} from '../../lib/account/account-data'
import { resetOnboardingChecklist } from '../../lib/onboarding/checklist'
import { readUserClaims } from '../../lib/account/user'

/** Null while nobody is signed in. */
let seen: string | null | undefined
let lastAccount: string | null = null

async function followAccount(reload: () => void): Promise<void> {
  const token = await host.getAccessToken().catch(() => null)
  const account = readUserClaims(token)?.sub ?? null
  if (account === seen) return
  const previous = lastAccount
  seen = account
  lastAccount = account ?? lastAccount

  const state = account ? accountLegacyState(account, accountSessionSync()) : 'keep'
  // Whoever leaves still owns what is kept here, and it goes when another one comes.
  const isPurged = reconcileAccountLocalData(account ?? previous, state)
  if (isPurged) resetOnboardingChecklist()
  if (!shouldReloadAfterAccountChange(previous, account, isPurged)) return
  clearTenantState()
  reload()
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchAccount(reload = () => window.location.reload()): () => void {
  void followAccount(reload)
  return host.onVerdileAuthChanged(() => void followAccount(reload))
}
