/**
 * Reads the claims of tokens that this process already holds. Nothing is verified here: the hosted
 * service decides what a token is good for.
 */
import { trimmedOrNull } from '../../shared/json'

type Claims = Readonly<Record<string, unknown>>

const isObject = (value: unknown): value is Claims => typeof value === 'object' && value !== null

export function decodeJwtPayload(token: string): unknown {
  try {
    return JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
  } catch {
    return null
  }
}

function claimsOf(token: string): Claims {
  const payload = decodeJwtPayload(token)
  return isObject(payload) ? payload : {}
}

export const accountIdFromToken = (token: string): string | null =>
  trimmedOrNull(claimsOf(token)['sub'])

/** What people call the account. Never tells accounts apart. */
export function accountLabelFromToken(token: string): string | null {
  const { email, preferred_username, name } = claimsOf(token)
  return trimmedOrNull(email) ?? trimmedOrNull(preferred_username) ?? trimmedOrNull(name)
}

export function activeOrgClaim(payload: unknown): unknown {
  if (!isObject(payload)) return undefined
  return (
    payload['active_organization'] ?? payload['activate_organization'] ?? payload['organization']
  )
}

/** The identity server writes an organisation as an object, as a text, or as a text of an object. */
export function orgIdFromClaim(value: unknown): string | null {
  const claim = isObject(value) ? (value['organization'] ?? value) : value
  if (typeof claim === 'string') {
    const text = claim.trim()
    try {
      return text ? orgIdFromClaim(JSON.parse(text)) : null
    } catch {
      return text
    }
  }
  if (!isObject(claim)) return null
  const id =
    claim['id'] ??
    claim['keycloak_id'] ??
    claim['organization_id'] ??
    claim['org_id'] ??
    claim['name']
  return typeof id === 'string' || typeof id === 'number' ? String(id) : null
}

export const activeOrgIdFromToken = (token: string): string | null =>
  orgIdFromClaim(activeOrgClaim(decodeJwtPayload(token)))
