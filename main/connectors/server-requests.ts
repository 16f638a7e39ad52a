import type { Refusal } from '../../shared/ipc-records'
import { asRecord, type JsonRecord } from '../../shared/json'
import { appSecretHeader, isAppSecretProtected, serverTrust } from '../server/app-secret'
import { authHeader } from '../server/server-auth'
import { getServerOrigin } from '../server/server-state'

export interface ServerRequest {
  readonly method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  readonly body?: object
  /** For routes that no code of the agent may use. */
  readonly withAppSecret?: boolean
  /** Null for as long as it takes. */
  readonly timeoutMs?: number | null
}
export type AskServer = (path: string, request?: ServerRequest) => Promise<Response>

const TIMEOUT_MS = 30_000

/** A request of this process to the local server. Rejects when no answer comes. */
export const askServer: AskServer = (path, request = {}) => {
  const { method = 'GET', body, withAppSecret = false, timeoutMs = TIMEOUT_MS } = request
  return fetch(`${getServerOrigin()}/api/v1${path}`, {
    method,
    headers: {
      ...(body && { 'Content-Type': 'application/json' }),
      ...authHeader(),
      ...(withAppSecret && appSecretHeader()),
    },
    ...(body && { body: JSON.stringify(body) }),
    ...(timeoutMs !== null && { signal: AbortSignal.timeout(timeoutMs) }),
  })
}

export const connectionPath = (engine: string, name: string): string =>
  `/connectors/connections/${encodeURIComponent(engine)}/${encodeURIComponent(name)}`

/** The object of an answer, or an empty one. */
export async function recordIn(response: Response): Promise<JsonRecord> {
  const value: unknown = await response.json().catch(() => null)
  return asRecord(value)
}

/** Why tokens cannot be sent to the server now. Null: they can. */
export function refusalOfServer(): Refusal | null {
  if (isAppSecretProtected()) return null
  return {
    ok: false,
    reason:
      serverTrust() === 'untrusted'
        ? 'The backend could not be verified. Restart Brisel and try again.'
        : 'The backend is not running.',
  }
}
