import { isRecord, parseJson, type JsonRecord } from '../../shared/json'

/**
 * Reads the claims of a token that was issued to this page. Nothing is verified: what a token is
 * good for is the server's to say.
 */
export function decodeTokenPayload(token: unknown): JsonRecord | null {
  const part = typeof token === 'string' ? token.split('.')[1] : undefined
  if (!part || part.length % 4 === 1) return null
  try {
    const binary = atob(part.replaceAll('-', '+').replaceAll('_', '/'))
    const bytes = Uint8Array.from(binary, (character) => character.charCodeAt(0))
    const payload: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
    return isRecord(payload) ? payload : null
  } catch {
    return null
  }
}

/** The organisation of a claim, which some identity servers write as JSON in a text. */
export function organizationOfClaim(claim: unknown): JsonRecord | null {
  const organization = typeof claim === 'string' ? parseJson(claim) : claim
  return isRecord(organization) ? organization : null
}
