import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { diagnostic } from '../../../shared/diagnostics'
import { isRecord } from '../../../shared/json'
import { PROVIDER_ACCESS_SETTINGS } from '../../../shared/model-providers'
import { SERVER_START_CAP_MS } from '../../../shared/server-status'
import { endsWithin, registerQuitFlush } from '../../system/quit-flush'
import { cancelCurrentOAuth } from '../../connectors/oauth/oauth-service'
import { serverClearsPendingCredentials } from '../../server/launch/server-capability'
import { authHeader } from '../../server/server-auth'
import {
  activeStoreRoot,
  getServerOrigin,
  isServerRunning,
  isServerStarting,
} from '../../server/server-state'
import { replaceFileSync, updateRecordAtomic } from '../../../node/write-file-atomic'
import { accountDataHome, readActiveAccount } from '../../home/account-data'
import { briselEnvPathIn, briselHome, briselStatePathIn } from '../../home/brisel-home'
import { scrubEnvCredentials } from '../../home/logout-env'
import { markStoresForSignOut, storesToClearAtSignOut } from '../../home/pending-credential-clear'
import {
  beginQuorlCredentialSignOut,
  cancelScheduledRefresh,
  endQuorlCredentialSignOut,
  getRevokeToken,
} from '../quorl-auth'
import { forgetQuorlCredential } from '../quorl-credential'
import {
  resetQuorlResumeCredentialGate,
  settleQuorlResumeCredentialGate,
} from './quorl-resume-gate'
import { clearTokens, getRefreshToken } from '../token-store'
import { revokeDeviceKeyAndEndSession } from './session-end'
import { awaitSignOutSidecarFlush, startSignOutSidecarFlush } from './sign-out-restart'
import { beginSignOutRouting, endSignOutRouting } from './sign-out-routing'

/**
 * Takes every credential off this install. Agreed terms and personal choices stay. A step that fails
 * is noted and the next one follows: nobody may be left half signed in.
 */
const SERVER_TIMEOUT_MS = 5000

/** For servers that are too old to clear themselves, and cannot say what they hold. */
const DB_CREDENTIAL_KEYS = [
  ...PROVIDER_ACCESS_SETTINGS,
  'providers_json',
  'provider_status',
  'provider_status_details',
]

const warn = (event: string, detail?: unknown) =>
  diagnostic('main.sign-out', 'WARNING', event, detail)

/** The account's folder, from the beginning of a sign-out until its files hold no credential. */
let leaving: string | null = null

// Whoever quits while a slow service holds up their sign-out must not find themselves signed in.
registerQuitFlush(async () => {
  if (leaving === null) return
  clearTokens()
  await Promise.all([forgetQuorlCredential(null), forgetInFiles(leaving)])
  noteUnderWay(false)
})

/** Stands in the home for as long as a sign-out takes: until its end the session still opens everything. */
const noteFile = () => join(briselHome(), '.signing-out')

function noteUnderWay(isUnderWay: boolean): void {
  try {
    if (isUnderWay) replaceFileSync(noteFile(), '')
    else rmSync(noteFile(), { recursive: true, force: true })
  } catch (error) {
    warn('logout_could_not_be_noted', error)
  }
}

/** At the start of the app: whoever signed out before it was killed must not find themselves signed in. */
export async function finishQuorlSignOut(): Promise<void> {
  if (existsSync(noteFile())) await performQuorlSignOut()
}

/** Ends as soon as the credentials are gone. The server's restart and the services follow. */
export async function performQuorlSignOut(): Promise<void> {
  noteUnderWay(true)
  beginQuorlCredentialSignOut()
  beginSignOutRouting()
  try {
    // Before the sign-out changes whose folder is meant.
    leaving = markStores()
    await cleanUp(leaving)
  } finally {
    leaving = null
    noteUnderWay(false)
    endQuorlCredentialSignOut()
    void awaitSignOutSidecarFlush(SERVER_START_CAP_MS).then(endSignOutRouting)
  }
}

async function cleanUp(accountRoot: string): Promise<void> {
  const revokeToken = await getRevokeToken()
  // Only now: getting that one may have exchanged this one.
  const refreshToken = getRefreshToken()
  cancelScheduledRefresh()
  settleQuorlResumeCredentialGate(false)
  // While the session lives: the server gives its keys back with it.
  await attempt('logout_could_not_clear_the_verdile_credential', () =>
    forgetQuorlCredential(revokeToken),
  )
  void revokeDeviceKeyAndEndSession(revokeToken, refreshToken)
  // Its tab would sign the person in again.
  cancelCurrentOAuth()
  clearTokens()
  resetQuorlResumeCredentialGate()
  if (isServerRunning() || isServerStarting()) await clearServerSettings()
  await forgetInFiles(accountRoot)
  void startSignOutSidecarFlush()
}

async function attempt(event: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step()
  } catch (error) {
    warn(event, error)
  }
}

/** Answers the account's own folder. */
function markStores(): string {
  const home = briselHome()
  const session = readActiveAccount(home)
  const activeStore = activeStoreRoot()
  const clears = serverClearsPendingCredentials()
  try {
    const stores = storesToClearAtSignOut(home, session, activeStore, clears)
    markStoresForSignOut(home, stores, activeStore, clears)
  } catch (error) {
    warn('logout_could_not_mark_stores_for_their_credential_clear', error)
  }
  return accountDataHome(home, session)
}

// --- What the server keeps -------------------------------------------------------------------

const settingsUrl = (name: string) => `${getServerOrigin()}/api/v1/settings/${name}`

async function ask(method: 'POST' | 'DELETE', name: string): Promise<Response> {
  const response = await fetch(settingsUrl(name), {
    method,
    headers: { 'Content-Type': 'application/json', ...authHeader() },
    signal: AbortSignal.timeout(SERVER_TIMEOUT_MS),
  })
  await response.body?.cancel()
  return response
}

async function clearServerSettings(): Promise<void> {
  try {
    const { ok, status } = await ask('POST', 'logout')
    if (ok) return
    warn('logout_post_settings_logout_returned', { status })
  } catch (error) {
    warn('logout_post_settings_logout_failed', error)
  }
  diagnostic('main.sign-out', 'INFO', 'logout_falling_back_to_individual_delete_requests')
  const deletions = DB_CREDENTIAL_KEYS.map((key) => ask('DELETE', key))
  await endsWithin(Promise.allSettled(deletions), SERVER_TIMEOUT_MS)
}

// --- What the account's files keep -----------------------------------------------------------

async function forgetInFiles(accountRoot: string): Promise<void> {
  await attempt('logout_failed_to_scrub_credential_keys_from_env_best_effort', () =>
    scrubEnvCredentials(briselEnvPathIn(accountRoot)),
  )
  await attempt('logout_failed_to_clear_provider_state', () =>
    clearStoredProviderState(accountRoot),
  )
}

const PROVIDER_STATE: readonly string[] = [
  'providers',
  'modelMode',
  'modelOverrides',
  'providerStatus',
  'providerStatusDetails',
]

export const clearStoredProviderState = (accountRoot: string): Promise<void> =>
  updateRecordAtomic(briselStatePathIn(accountRoot), (state) => {
    if (!isRecord(state['preferences'])) return null
    const kept = Object.entries(state['preferences']).filter(
      ([key]) => !PROVIDER_STATE.includes(key),
    )
    return { ...state, preferences: Object.fromEntries(kept) }
  })
