import { requestOrganizationReload } from './lib/organization/organizationTransition'
import { decodeTokenPayload, organizationOfClaim } from './lib/token-payload'

/**
 * Keeps a hosted page bound to the organisation that it was loaded for: every request names it, and
 * a token or an answer for another one reloads the page instead of being used.
 */
export const EXPECTED_ORGANIZATION_HEADER = 'X-Brisel-Expected-Organization-Id'
export const ORGANIZATION_RELOAD_HEADER = 'X-Brisel-Organization-Reload'

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

let pinned: string | null = null

export function organizationIdFromToken(token: unknown): string | null {
  const id = organizationOfClaim(decodeTokenPayload(token)?.['activate_organization'])?.['id']
  return typeof id === 'string' && UUID.test(id.trim()) ? id.trim() : null
}

/** The headers that go with a token. Throws when the token is for another organisation. */
export function expectedOrganizationHeaders(token: string): Readonly<Record<string, string>> {
  const organization = organizationIdFromToken(token)
  pinned ??= organization
  if (organization && organization !== pinned) {
    requestOrganizationReload()
    throw new Error('The active organization changed; reload required')
  }
  return pinned ? { [EXPECTED_ORGANIZATION_HEADER]: pinned } : {}
}

/** Whether an answer asks for a reload, which then has begun. */
export function handleOrganizationBoundaryResponse(response: Pick<Response, 'headers'>): boolean {
  const demand = response.headers.get(ORGANIZATION_RELOAD_HEADER)
  if (demand?.trim().toLowerCase() !== 'required') return false
  requestOrganizationReload()
  return true
}
