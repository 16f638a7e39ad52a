import type { ProviderValidation } from '../../shared/ipc-records'
import { asRecord, isText, parseJson } from '../../shared/json'

/**
 * Phrases that mean a bad key. A bare mention of a key does not: a quota that is used up, or a model
 * that the key may not call, is not mended by a new one.
 */
const AUTH_SHAPED =
  /api[ _]?key(?: is)? (?:not valid|invalid)|(?:invalid|pass a valid) api[ _]?key/i

/** The message for people in a provider's error body, or null. */
export function extractProviderError(body: string): string | null {
  const parsed = parseJson(body)
  // Some providers wrap the error in a list.
  const answer = asRecord(Array.isArray(parsed) ? parsed[0] : parsed)
  const message = asRecord(answer['error'])['message'] ?? answer['message']
  return isText(message) ? message.trim() || null : null
}

export function refusal(status: number, body: string): ProviderValidation {
  return { ok: false, error: extractProviderError(body) ?? `HTTP ${status}` }
}

export function classifyOpenAICompatibleResult(status: number, body: string): ProviderValidation {
  if (status === 200 || status === 201) return { ok: true }
  const badKey =
    status === 401 || status === 403 || AUTH_SHAPED.test(extractProviderError(body) ?? '')
  return badKey ? { ok: false, error: 'Invalid API key' } : refusal(status, body)
}
