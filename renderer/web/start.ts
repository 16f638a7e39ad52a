import {
  reconcileAccountLocalData,
  reconcileOrganizationLocalData,
  watchLocalOwners,
} from '../brisel/lib/account/account-data'
import { resetOnboardingChecklist } from '../brisel/lib/onboarding/checklist'
import { readUserClaims } from '../brisel/lib/account/user'
import {
  requestOrganizationReload,
  watchOrganizationTransition,
} from '../lib/organization/organizationTransition'
import { provideWebModules } from '../platform/host'
import { watchSharedSignOut } from './shared-sign-out'

/**
 * What a hosted page does before it shows anything: it finds out who is there, and puts away what
 * this browser kept for somebody else.
 */
export async function openHostedPage(): Promise<void> {
  watchOrganizationTransition()
  // Nobody else is there yet: what the person has begun stays for them.
  watchSharedSignOut(() => requestOrganizationReload({ clearTenantState: false }))
  const signIn = () => import('./sign-in')
  provideWebModules({
    signIn,
    boundary: () => import('../organizationRequestBoundary'),
    drivePicker: () => import('./drive-picker'),
  })
  if (!(await isForMembers())) return
  const { identityClient, signInAtStart } = await signIn()
  await signInAtStart()
  const user = readUserClaims(identityClient.token ?? null)
  if (!user?.sub) return
  if (reconcileAccountLocalData(user.sub, 'keep')) resetOnboardingChecklist()
  reconcileOrganizationLocalData(user.orgId)
  watchLocalOwners({ account: user.sub, organization: user.orgId }, requestOrganizationReload)
}

/** Somebody's own server lets everyone in who reaches it; a deployment asks who is there. */
async function isForMembers(): Promise<boolean> {
  const response = await fetch('/api/v1/health', { cache: 'no-store' }).catch(() => null)
  if (!response || response.status === 401) return response !== null
  const health: unknown = await response.json().catch(() => null)
  return typeof health === 'object' && health !== null && 'org_mode' in health && !!health.org_mode
}
