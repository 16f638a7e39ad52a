import { assertOrganizationReady } from '../lib/organization/organizationTransition'
import { expectedOrganizationHeaders } from '../organizationRequestBoundary'
import { identityClient } from './client'

/** A token with less time left than this is renewed first. */
const MIN_VALIDITY_S = 30
const REFRESH_DEADLINE_MS = 5000

/** The token in hand, unless this page must not use it: it is for another organisation. */
function heldToken(): string | null {
  const { token } = identityClient
  if (token) expectedOrganizationHeaders(token)
  return token ?? null
}

function isHeldTokenGood(): boolean {
  try {
    return !identityClient.isTokenExpired()
  } catch {
    return false
  }
}

/** A slow identity server keeps nobody waiting whose token is still good. */
async function refreshWithDeadline(): Promise<void> {
  const refresh = identityClient.updateToken(MIN_VALIDITY_S)
  let timer: ReturnType<typeof setTimeout> | undefined
  const deadline = new Promise<'late'>((resolve) => {
    timer = setTimeout(() => resolve('late'), REFRESH_DEADLINE_MS)
  })
  const first = await Promise.race([refresh, deadline]).finally(() => clearTimeout(timer))
  if (first !== 'late') return
  if (isHeldTokenGood()) refresh.catch(() => undefined)
  else await refresh
}

/**
 * Null while nobody is signed in. Throws while the organisation changes, so that nothing is sent
 * for one that is about to go.
 */
export async function getAccessToken({ waitForRefresh = false } = {}): Promise<string | null> {
  assertOrganizationReady()
  if (!identityClient.authenticated) return null
  heldToken()
  // A failed renewal leaves the old token, which the server may still take.
  await (waitForRefresh ? identityClient.updateToken(MIN_VALIDITY_S) : refreshWithDeadline()).catch(
    () => undefined,
  )
  assertOrganizationReady()
  return heldToken()
}
