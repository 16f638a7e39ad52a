/*
 * Signs a person in to the hosted service in two separate steps. signIn runs the browser flow and
 * leaves the tokens in the token store; finalizeSignIn later reads the access token from there,
 * settles the organisation, writes the account's files and hands the credential to the local
 * server. The server's stores are compared with the current ones before the organisation is chosen
 * and again after it is recorded. Failed file and setting writes are logged, so that the steps
 * after them still run.
 */
import { diagnostic } from '../../../shared/diagnostics'
import type { QuorlOrg, Refusal, SignInResult } from '../../../shared/ipc-records'
import { oauthConnect } from '../../connectors/oauth/oauth-service'
import { checkInstallStatus } from '../../server/installer'
import {
  ensureSidecarOnCurrentAccountRoot,
  sidecarIsOnCurrentStores,
} from '../../server/server-accounts'
import { authHeader } from '../../server/server-auth'
import { startServer } from '../../server/server-process'
import {
  fetchHealth,
  getServerOrigin,
  isServerRunning,
  isServerStarting,
} from '../../server/server-state'
import { stopServer } from '../../server/server-stop'
import { messageOf } from '../../../node/fetch-error'
import { updateFileAtomic, updateRecordAtomic } from '../../../node/write-file-atomic'
import { briselEnvPath, briselStatePath, ensureAccountDataRoot } from '../../home/brisel-home'
import { scheduleRefresh } from '../quorl-auth'
import { syncQuorlCredential, syncUsableQuorlCredential } from '../quorl-credential'
import { settleQuorlResumeCredentialGate } from './quorl-resume-gate'
import { QUORL_API_HOST } from '../../home/quorl-urls'
import { clearTokens, getAccessToken, recordOrganization, saveTokens } from '../token-store'
import {
  CLIENT_ID,
  DEFAULT_TOKEN_LIFETIME_S,
  KEYCLOAK_AUTH_URL,
  KEYCLOAK_REGISTRATION_URL,
  KEYCLOAK_TOKEN_URL,
  timedFetch,
} from './identity-server'
import { type OrgWish, selectEntitledOrg } from './organization-choice'
import {
  buildQuorlEnvContent,
  quorlSignInSettingWrites,
  runsOwnEndpoint,
  withHostedProvider,
} from './sign-in-settings'
import { awaitSignOutSidecarFlush } from './sign-out-restart'

/** Long enough to find the e-mail that confirms a new account. */
const SIGNUP_CALLBACK_TIMEOUT_MS = 1_800_000
/** A sign-out before this may still restart the server. */
const SIGN_OUT_FLUSH_SIGN_IN_WAIT_MS = 30_000
const HEALTH_TIMEOUT_MS = 3000

const SCOPES = ['openid', 'profile', 'email', 'organization', 'offline_access']

const app = (level: 'WARNING' | 'ERROR', event: string, error?: unknown) =>
  diagnostic('main.app', level, event, error)
const note = (level: 'INFO' | 'WARNING', event: string, detail?: unknown) =>
  diagnostic('main.quorl-auth', level, event, detail)

// --- Signing in ------------------------------------------------------------------------------

/**
 * Sends the person to the identity server in their own browser, and keeps the session that comes
 * back. It changes no setting: they may still choose a provider's key.
 */
export async function signIn({ isNew }: { readonly isNew: boolean }): Promise<SignInResult> {
  // Only a registration passes its own time limit, 1 800 000 ms or 30 minutes; otherwise the key
  // is left out altogether.
  const result = await oauthConnect({
    clientId: CLIENT_ID,
    authUrl: isNew ? KEYCLOAK_REGISTRATION_URL : KEYCLOAK_AUTH_URL,
    tokenUrl: KEYCLOAK_TOKEN_URL,
    scopes: SCOPES,
    ...(isNew ? { callbackTimeoutMs: SIGNUP_CALLBACK_TIMEOUT_MS } : {}),
  })
  // A failed flow is handed back before anything is stored here.
  if (!result.ok) return result
  const { access_token: accessToken, refresh_token: refreshToken = '' } = result
  // Only a missing lifetime takes the default; a reported 0 stays 0.
  const lifetimeS = result.expires_in ?? DEFAULT_TOKEN_LIFETIME_S
  if (!refreshToken) {
    app(
      'WARNING',
      'verdile_auth_keycloak_returned_no_refresh_token_session_will_not_persist_across_restarts',
    )
    // One that is still held is of the session before, and would bring that one back.
    clearTokens()
  }
  saveTokens(accessToken, lifetimeS, refreshToken, { isSigningIn: true })
  // A lifetime of 300 s plans the renewal after 240 000 ms, a minute before the token ends.
  // Lifetimes of 70 s or less all get the 10 000 ms floor.
  scheduleRefresh(lifetimeS)
  return { ok: true, access_token: accessToken }
}

export type Finalized =
  | { readonly ok: true; readonly organization: QuorlOrg | null; readonly dataRootChanged: boolean }
  | Refusal

/** Makes the hosted service the provider, as the organisation that pays. */
export async function finalizeSignIn(wish: OrgWish): Promise<Finalized> {
  const refuse = (event: string, reason: string, error?: unknown): Refusal => {
    app('ERROR', event, error)
    return { ok: false, reason }
  }
  const token = getAccessToken()
  if (token === null) {
    return refuse(
      'verdile_finalize_no_cached_access_token_login_may_not_have_completed',
      'No cached Verdile access token.',
    )
  }
  // Before the server is asked for anything: it may be on its way down.
  if ((await awaitSignOutSidecarFlush(SIGN_OUT_FLUSH_SIGN_IN_WAIT_MS)) === 'timeout') {
    app('WARNING', 'verdile_finalize_sign_out_sidecar_restart_still_running_continuing')
  }
  // The checks below ask isServerRunning, which a server still on its way up might not satisfy, so
  // its start is awaited first.
  if (isServerStarting()) await startServer()
  // Must be read before ensureSidecarOnCurrentAccountRoot, which can move the server and so erase
  // the difference. It is joined to the commit's own answer at the end, so a move at either point
  // reaches the caller.
  const wasElsewhere = isServerRunning() && !sidecarIsOnCurrentStores()
  if (isServerRunning() && !(await ensureSidecarOnCurrentAccountRoot())) {
    return refuse(
      'verdile_finalize_could_not_move_the_sidecar_onto_this_account_root',
      "Could not open this account's data. Restart Brisel and try again.",
    )
  }
  const selection = await selectEntitledOrg(token, wish)
  if (selection.token === null) {
    return refuse('verdile_finalize_could_not_select_an_organization', selection.error)
  }
  // The commit compares the server with the current stores once more, so the organisation has to
  // be recorded before it.
  recordOrganization(selection.token)
  try {
    const { dataRootChanged } = await commitQuorlSignIn()
    return {
      ok: true,
      organization: selection.organization,
      dataRootChanged: dataRootChanged || wasElsewhere,
    }
  } catch (error) {
    const why = messageOf(error)
    return refuse(
      'verdile_finalize_commitquorlsignin_failed',
      `Failed to save Verdile settings: ${why}`,
      error,
    )
  }
}

// --- Making it count -------------------------------------------------------------------------

interface Commit {
  /** The server moved to the data of another account or organisation. */
  readonly dataRootChanged: boolean
}

const isServerUp = () => isServerRunning() || isServerStarting()

/** Throws only where nothing at all could record the sign-in. */
async function commitQuorlSignIn(): Promise<Commit> {
  // A failed env write comes back as a value. It is thrown only when no server is installed;
  // otherwise the settings can still reach the server by request.
  const { keepsProvider, error } = await writeSettings()
  if (!(await checkInstallStatus()).vekkoInstalled) {
    if (error) throw error
    note('INFO', 'quorl_auth_server_not_installed_sign_in_will_sync_after_the_install')
    return { dataRootChanged: false }
  }
  const dataRootChanged = isServerUp() && !sidecarIsOnCurrentStores()
  if (dataRootChanged) {
    note('INFO', 'quorl_auth_sign_in_moves_the_server_to_other_stores')
    await stopServer()
  }
  // After a move the server is down and starts here on the current stores. One that is already up,
  // or still starting, is left alone.
  if (!isServerUp()) await startServer()
  // What startServer resolves to is not used, so the state is asked again before anything is sent.
  if (isServerUp()) await tellServer(keepsProvider)
  else note('WARNING', 'quorl_auth_sidecar_unavailable_sign_in_will_sync_on_its_next_start')
  return { dataRootChanged }
}

interface Written {
  readonly keepsProvider: boolean
  readonly error?: unknown
}

async function writeSettings(): Promise<Written> {
  ensureAccountDataRoot()
  let keepsProvider = false
  const failures: unknown[] = []
  // The callback reads the old text before replacing it, because keepsProvider depends on what the
  // file said before the sign-in. An absent file counts as empty text. If the update fails before
  // the callback runs, keepsProvider stays false.
  await updateFileAtomic(briselEnvPath(), (text) => {
    keepsProvider = runsOwnEndpoint(text ?? '', QUORL_API_HOST)
    return buildQuorlEnvContent(text ?? '', QUORL_API_HOST)
  }).catch((error: unknown) => {
    note('WARNING', 'quorl_auth_env_write_failed', error)
    failures.push(error)
  })
  // A failure here is logged but not added to failures, so the error returned below can only come
  // from the env file.
  await updateRecordAtomic(briselStatePath(), withHostedProvider).catch((error: unknown) =>
    note('WARNING', 'quorl_auth_state_write_failed', error),
  )
  return { keepsProvider, error: failures[0] }
}

/**
 * The credential first: without it, the provider that the person had stays in force instead of one
 * that cannot answer.
 */
async function tellServer(keepsProvider: boolean): Promise<void> {
  if (!(await syncUsableQuorlCredential({ invalidateCatalog: true }))) {
    return note('WARNING', 'quorl_auth_credential_did_not_arrive_keeping_the_prior_provider')
  }
  // Reached only once a usable credential has arrived, so turns held at the gate do not leave
  // without one.
  settleQuorlResumeCredentialGate(true)
  // Written one after another, in the order given; a failed write does not stop the next.
  for (const [key, value] of quorlSignInSettingWrites(QUORL_API_HOST, keepsProvider)) {
    await writeSetting(key, value)
  }
  const health = await fetchHealth(HEALTH_TIMEOUT_MS)
  // Only an explicit false leads to a second handover. With no health answer, or one without
  // config_ready, the value is undefined and the sign-in counts as done.
  if (health?.['config_ready'] !== false) return
  note('WARNING', 'quorl_auth_server_is_not_ready_after_the_sign_in_handing_over_again')
  await syncQuorlCredential()
}

/**
 * Never rejects: an error status and a failed request both end as a warning, which lets the loop
 * in tellServer go on.
 */
async function writeSetting(key: string, value: string): Promise<void> {
  try {
    const response = await timedFetch(`${getServerOrigin()}/api/v1/settings/${key}`, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/json', ...authHeader() },
      body: JSON.stringify({ value }),
    })
    // Only the status matters, and cancelling the unread body frees the connection.
    await response.body?.cancel()
    if (!response.ok) {
      note('WARNING', 'quorl_auth_setting_write_returned', { status: response.status })
    }
  } catch (error) {
    note('WARNING', 'quorl_auth_setting_write_failed', error)
  }
}
