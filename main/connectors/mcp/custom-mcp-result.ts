/*
 * Turns errors thrown while connecting a server into refusals, plain records with a code and a
 * reason, beside two ready-made ones. The error's class decides how much of it passes through.
 */
import type { CustomMcpRefusal } from '../../../shared/ipc-records'
import { CustomMcpKeychainError } from './custom-mcp-keychain'
import { CustomMcpRouteError } from './custom-mcp-routes'
import { GuardedFetchError } from './guarded-fetch'
import { McpOAuthError } from './mcp-oauth'

export const refusal = (code: string, reason: string): CustomMcpRefusal => ({
  ok: false,
  code,
  reason,
})

export const UNAVAILABLE = refusal(
  'unavailable',
  'Custom MCP servers are not available on this server.',
)
export const SERVER_CHANGED = refusal(
  'server_changed',
  'The app switched accounts or restarted its server during the login.',
)

/** What the page is told of an error. The code chooses the words that a person reads. */
export function failure(error: unknown): CustomMcpRefusal {
  if (error instanceof GuardedFetchError || error instanceof McpOAuthError) {
    return refusal(error.code, error.message)
  }
  if (error instanceof CustomMcpKeychainError) return refusal('keychain_unavailable', error.message)
  if (error instanceof CustomMcpRouteError) {
    // A 409 that names `custom_mcp_unavailable` gets the same code as `UNAVAILABLE`. Other
    // refusals keep the route's own name, and one without a name becomes `server_error`.
    const isOff = error.status === 409 && error.error === 'custom_mcp_unavailable'
    return refusal(isOff ? 'unavailable' : (error.error ?? 'server_error'), error.message)
  }
  return refusal('failed', 'Could not connect the server.')
}
