/** What product analytics is told of a signed-in person: what the access token says, and no more. */
import { BUILD_HOSTED_DOMAIN } from '../../../../shared/build-channel.gen'
import { isRecord, type JsonRecord, textOrNull } from '../../../../shared/json'
import { organizationOfClaim } from '../../../lib/token-payload'

/** Those who make the product use it too; their events are told apart. */
const STAFF_DOMAIN = BUILD_HOSTED_DOMAIN

export interface PersonProperties {
  readonly email?: string
  readonly name?: string
  readonly organization_id?: string
  readonly organization_name?: string
  readonly plan_tier?: string
  readonly is_free_tier?: boolean
  readonly is_internal?: boolean
}

export interface Person {
  readonly subject: string
  readonly properties: PersonProperties
}

const textIfAny = (value: unknown): string | undefined => textOrNull(value) ?? undefined

/** @param currentTier what the account's usage said last; roles are renewed less often */
export function planTierFromRoles(roles: readonly string[], currentTier: string | null): string {
  if (roles.includes('staff')) return 'staff'
  if (roles.includes('team')) return 'team'
  if (currentTier) return currentTier
  return roles.includes('pro') || roles.includes('pro-hub') ? 'pro' : 'free'
}

/** Null when the token names nobody. */
export function personFromClaims(
  claims: JsonRecord | null,
  currentTier: string | null,
): Person | null {
  const subject = textIfAny(claims?.sub)
  if (!claims || !subject) return null
  const { realm_access: access, activate_organization: claim } = claims
  const organization = organizationOfClaim(claim)
  const roles =
    isRecord(access) && Array.isArray(access.roles)
      ? access.roles.map((role) => String(role).toLowerCase())
      : null
  const email = textIfAny(claims.email)?.toLowerCase()
  const tier = roles ? planTierFromRoles(roles, currentTier) : undefined
  const properties = {
    email,
    name: textIfAny(claims.name),
    organization_id: textIfAny(organization?.id),
    organization_name: textIfAny(organization?.name),
    plan_tier: tier,
    is_free_tier: tier === undefined ? undefined : tier === 'free',
    is_internal: Boolean(email?.endsWith(`@${STAFF_DOMAIN}`) || roles?.includes('staff')),
  }
  return { subject, properties }
}
