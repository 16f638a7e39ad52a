import { textOrNull, type JsonRecord } from '../../../../shared/json'
import { decodeTokenPayload, organizationOfClaim } from '../../../lib/token-payload'
import { hashOf } from '../digest'

export interface OrganizationClaims {
  readonly org: string | null
  readonly orgId: string | null
  readonly orgIsPersonal: boolean
}

/** The signed-in person, as the hosted access token tells. */
export interface CurrentUser extends OrganizationClaims {
  readonly name: string | null
  readonly email: string | null
  readonly username: string | null
  readonly sub: string | null
  readonly picture: string | null
}

export function readOrganizationClaims(claims: JsonRecord): OrganizationClaims {
  const organization = organizationOfClaim(
    claims['activate_organization'] ?? claims['active_organization'] ?? claims['organization'],
  )
  if (!organization) return { org: null, orgId: null, orgIsPersonal: false }
  const name = textOrNull(organization['name'])
  const sub = textOrNull(claims['sub'])
  const orgIsPersonal = sub !== null && name === `personal_${sub}`
  return {
    org: orgIsPersonal ? 'Personal' : (textOrNull(organization['displayName']) ?? name),
    orgId: textOrNull(organization['id']) ?? name,
    orgIsPersonal,
  }
}

export function readUserClaims(token: string | null): CurrentUser | null {
  const claims = decodeTokenPayload(token)
  if (!claims) return null
  const names = [claims['given_name'], claims['family_name']].flatMap(
    (part) => textOrNull(part) ?? [],
  )
  return {
    name: textOrNull(claims['name']) ?? (names.join(' ') || null),
    email: textOrNull(claims['email']),
    username: textOrNull(claims['preferred_username']),
    sub: textOrNull(claims['sub']),
    picture: textOrNull(claims['picture']),
    ...readOrganizationClaims(claims),
  }
}

/**
 * The same for as long as the same person works in the same organisation.
 * @planned
 */
export const userKey = (user: CurrentUser | null): string =>
  user ? [user.sub, user.email, user.orgId ?? user.org].filter(Boolean).join(':') : 'signed-out'

const firstOf = (text: string): string => (Array.from(text)[0] ?? '').toUpperCase()

export function userInitials(user: CurrentUser | null): string {
  const words = user?.name?.split(/\s+/).filter((word) => word !== '') ?? []
  return words.slice(0, 2).map(firstOf).join('') || firstOf(user?.email ?? '') || '?'
}

/** The colours of people's badges. Each stays with its person. */
const PALETTE = [
  '#D99A1C',
  '#5F8AD9',
  '#C46FB0',
  '#5FB87A',
  '#D97A5F',
  '#8F7FD9',
  '#C9563F',
] as const

/** @public for lists of people */
export const avatarColor = (name: string | null | undefined): string =>
  PALETTE[hashOf(name ?? '') % PALETTE.length] ?? PALETTE[0]

/**
 * Mixed with the page's own colours, so that it fits every look.
 * @public for lists of people
 */
export function avatarStyle(name: string | null | undefined) {
  const colour = avatarColor(name)
  return {
    background: `color-mix(in srgb, ${colour} 20%, var(--surface))`,
    color: `color-mix(in srgb, ${colour} 60%, var(--ink))`,
  }
}
