import type { CodingToolStatus } from '../../shared/ipc-records'
import { isRecord, textOrNull } from '../../shared/json'
import { authHeader } from '../server/server-auth'
import { getServerOrigin, getServerPort } from '../server/server-state'
import { findOnPath } from '../server/uv-paths'

/** Whether the coding tool can be run on this machine. */
export async function detectClaudeCode(): Promise<CodingToolStatus> {
  const path = await findOnPath('claude')
  return { installed: path !== null, path }
}

const REQUEST_TIMEOUT_MS = 10_000

const ask = (path: string): Promise<Response> =>
  fetch(`${getServerOrigin()}/api/v1${path}`, {
    headers: authHeader(),
    signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
  })

interface InferenceKeyResult {
  readonly key: string | null
  /** The server's own words for why there is none. */
  readonly reason: string | null
}

/** The key of the hosted account, by which the tool reaches its models. Never rejects. */
export async function revealQuorlApiKey(): Promise<InferenceKeyResult> {
  const none = { key: null, reason: null }
  if (!getServerPort()) return none
  try {
    const current = await ask('/runtime-credential/quorl/inference-key')
    // An older server.
    const answer = current.status === 404 ? await ask('/settings/reveal-key/quorl') : current
    const body: unknown = await answer.json().catch(() => null)
    if (!isRecord(body)) return none
    if (answer.ok) return { key: textOrNull(body['value']), reason: null }
    const { detail } = body
    const isExplained = answer.status === 409 && isRecord(detail)
    return { key: null, reason: isExplained ? textOrNull(detail['message']) : null }
  } catch {
    return none
  }
}

/** Where that key is good: it was issued for one address. Never rejects. */
export async function revealQuorlBaseUrl(): Promise<string | null> {
  if (!getServerPort()) return null
  try {
    const answer = await ask('/settings/')
    const rows: unknown = answer.ok ? await answer.json() : null
    if (!Array.isArray(rows)) return null
    const row: unknown = rows.find((one) => isRecord(one) && one['key'] === 'quorl_url')
    return isRecord(row) ? textOrNull(row['value']) : null
  } catch {
    return null
  }
}
