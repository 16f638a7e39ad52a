import type { PostResult } from '../../shared/ipc-records'
import { parseJson } from '../../shared/json'
import { askServer, refusalOfServer } from './server-requests'

/**
 * Sends what the page asks for to routes that no code of the agent may use. What the server says
 * comes back as it is. There is no time limit: publishing an app builds it first.
 */
export async function postWithAppSecret(
  route: string,
  body: object,
  { ask = askServer, refusal = refusalOfServer } = {},
): Promise<PostResult> {
  const refused = refusal()
  if (refused) return refused
  try {
    const response = await ask(route, {
      method: 'POST',
      body,
      withAppSecret: true,
      timeoutMs: null,
    })
    const text = await response.text().catch(() => '')
    if (response.ok) return { ok: true, data: parseJson(text) ?? null }
    const retryAfter = response.headers.get('Retry-After')
    return { ok: false, status: response.status, text, retryAfter }
  } catch {
    return { ok: false, reason: 'The backend is not running.' }
  }
}
