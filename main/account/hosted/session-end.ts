import { diagnostic } from '../../../shared/diagnostics'
import { isRecord } from '../../../shared/json'
import { endsWithin } from '../../system/quit-flush'
import { getInstallationId } from '../../home/installation-id'
import { QUORL_AUTH_SERVICE_URL } from '../../home/quorl-urls'
import { bearer, endSession, readJson, timedFetch } from './identity-server'

/** What a sign-out ends at the hosted service. The person never waits for it. */
const REVOKE_TIMEOUT_MS = 5000
const END_SESSION_TIMEOUT_MS = 3000
const MAX_PAGES = 50
const KEYS_URL = `${QUORL_AUTH_SERVICE_URL}/api-keys/`

const warn = (event: string, detail?: unknown) =>
  diagnostic('main.quorl-auth', 'WARNING', event, detail)

/** The key first: taking it back needs the session. */
export async function revokeDeviceKeyAndEndSession(
  accessToken: string | null,
  refreshToken: string | null,
): Promise<void> {
  if (accessToken) await endsWithin(revokeDeviceKeys(accessToken), REVOKE_TIMEOUT_MS)
  if (!refreshToken) return
  try {
    const signal = AbortSignal.timeout(END_SESSION_TIMEOUT_MS)
    await (await endSession(refreshToken, signal)).body?.cancel()
  } catch (error) {
    warn('logout_keycloak_end_session_failed_or_timed_out', error)
  }
}

/** Each device has a key of its own, so that a sign-out here leaves the others signed in. */
async function revokeDeviceKeys(accessToken: string): Promise<void> {
  try {
    const name = `hub:vekko:${getInstallationId()}`
    const keys = (await listKeys(accessToken)).filter(
      (key) => key['name'] === name && key['prefix'] && key['revoked'] !== true,
    )
    for (const { prefix } of keys) await deleteKey(accessToken, String(prefix))
    if (keys.length > 0) {
      const event = 'logout_revoked_d_device_key_s'
      return diagnostic('main.quorl-auth', 'INFO', event, { count: keys.length })
    }
    warn(
      'logout_no_per_device_key_found_to_revoke_name_s_list_failed_key_already_gone_or_key_lives_in_another',
      { device_key_id: name },
    )
  } catch (error) {
    warn('logout_device_key_revoke_failed', error)
  }
}

async function listKeys(
  accessToken: string,
): Promise<readonly Readonly<Record<string, unknown>>[]> {
  const found: unknown[] = []
  let url: string | null = KEYS_URL
  for (let page = 0; url !== null && page < MAX_PAGES; page += 1) {
    const response: Response | null = await timedFetch(url, { headers: bearer(accessToken) }).catch(
      () => null,
    )
    const answer: unknown = response?.ok ? await readJson(response) : null
    if (Array.isArray(answer)) return answer.filter(isRecord)
    if (!isRecord(answer)) break
    if (Array.isArray(answer['results'])) found.push(...answer['results'])
    url = nextPage(answer['next'])
  }
  return found.filter(isRecord)
}

/** The service may name itself by another host; the token goes to the one that we know. */
function nextPage(next: unknown): string | null {
  if (typeof next !== 'string' || !URL.canParse(next, KEYS_URL)) return null
  return next === '' ? null : new URL(new URL(next, KEYS_URL).search, KEYS_URL).href
}

async function deleteKey(accessToken: string, prefix: string): Promise<void> {
  try {
    const url = `${KEYS_URL}${encodeURIComponent(prefix)}/`
    const response = await timedFetch(url, { method: 'DELETE', headers: bearer(accessToken) })
    await response.body?.cancel()
    if (!response.ok) warn('quorl_auth_key_delete_returned', { status: response.status })
  } catch {
    // It ends by itself in time.
  }
}
