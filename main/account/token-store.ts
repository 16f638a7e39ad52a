import { diagnostic } from '../../shared/diagnostics'
import { IPC } from '../../shared/ipc-channels'
import { folderPath } from '../../shell/application'
import { registerQuitFlush } from '../system/quit-flush'
import { push } from '../system/ipc'
import {
  clearActiveAccountRecord,
  clearInMemorySessionQuarantine,
  markActiveAccountUnresolved,
  markSessionUnresolvedInMemory,
  readActiveAccount,
  writeActiveAccountSync,
} from '../home/account-data'
import { accountDataRoot, briselHome } from '../home/brisel-home'
import { accountIdFromToken, activeOrgIdFromToken } from './jwt'
import { secrets } from '../keychain/secrets'
import {
  awaitOrganization,
  awaitsOrganization,
  claimOrgRoot,
  markOrganizationUnresolvedInMemory,
  readActiveOrg,
  readOrgClaim,
  signedInOrg,
  writeActiveOrgSync,
} from '../home/org-stores'
import { claimDefaultRoot } from '../home/ownership'
import { openTokenFiles, type TokenFiles } from '../keychain/token-files'

/**
 * The hosted session. Every sign-in, renewal and sign-out passes through here, so it is also where
 * the account and its organisation are written down, on which all data folders depend. Memory
 * changes at once; the refresh token's file follows.
 */
const LOG = 'main.token-store'
/**
 * A token counts as expired a little early, so that it outlives the request that carries it. One that lives
 * shorter than that would never be fresh: it counts for half of its life.
 */
const EXPIRY_MARGIN_MS = 60_000

interface Session {
  readonly accessToken: string | null
  readonly expiresAt: number
  readonly lifetimeMs: number
  readonly refreshToken: string | null
}
const NO_SESSION: Session = { accessToken: null, expiresAt: 0, lifetimeMs: 0, refreshToken: null }

let session = NO_SESSION
let version = 0
let isLoaded = false
let hasWarned = false
let files: TokenFiles | null = null
let loading: Promise<void> | null = null

const warn = (event: string, error?: unknown) => diagnostic(LOG, 'WARNING', event, error)
const fail = (event: string, error?: unknown) => diagnostic(LOG, 'ERROR', event, error)

/** Opened late: the app's name decides where its folders lie. */
const tokenFiles = () =>
  (files ??= openTokenFiles(
    { userData: folderPath('userData'), home: briselHome(), platform: process.platform },
    secrets,
  ))

registerQuitFlush(() => flushTokenStore())

/** Reads the session of the last run. Never rejects. */
export function initTokenStore(): Promise<void> {
  loading ??= load()
  return loading
}

async function load(): Promise<void> {
  try {
    const refreshToken = await tokenFiles().load()
    // A sign-out counts, even if its session's file could not be removed.
    if (readActiveAccount(briselHome()).kind === 'signed-out') tokenFiles().clear()
    else if (refreshToken) session = { ...session, refreshToken }
  } catch (error) {
    warn('token_store_startup_load_failed', error)
  }
  isLoaded = true
}

export const flushTokenStore = (): Promise<void> => files?.flush() ?? Promise.resolve()

export const getAccessToken = (): string | null => session.accessToken

/** Rises with every sign-in, renewal and sign-out: a slow request can see that it was overtaken. */
export const getTokenStoreVersion = (): number => version

export const isAccessTokenExpired = (): boolean =>
  Date.now() > session.expiresAt - Math.min(EXPIRY_MARGIN_MS, session.lifetimeMs / 2)

export function getRefreshToken(): string | null {
  if (!isLoaded && session.refreshToken === null && !hasWarned) {
    hasWarned = true
    warn('token_store_read_before_init')
  }
  return session.refreshToken
}

interface Occasion {
  /** Whichever organisation the token names, while the data of another is in use. */
  readonly staysInOrganization?: boolean
  /** The organisation is chosen later, and the token names any of them. */
  readonly isSigningIn?: boolean
}

/** @param refreshToken empty where the exchange brought none */
export function saveTokens(
  accessToken: string,
  lifetimeS: number,
  refreshToken: string,
  occasion: Occasion = {},
): void {
  version += 1
  session = {
    accessToken,
    expiresAt: Date.now() + lifetimeS * 1000,
    lifetimeMs: lifetimeS * 1000,
    refreshToken: refreshToken || session.refreshToken,
  }
  if (refreshToken) tokenFiles().save(refreshToken)
  recordAccount(accountIdFromToken(accessToken) ?? accountIdFromToken(refreshToken))
  // Its folder lies in the account's, which is settled only now.
  followOrganization(accessToken, occasion)
  push(IPC.VERDILE_AUTH_CHANGED, { authenticated: true })
}

export function clearTokens(): void {
  clearInMemorySessionQuarantine()
  version += 1
  session = NO_SESSION
  tokenFiles().clear()
  try {
    writeActiveAccountSync(briselHome(), null)
  } catch (error) {
    warn('token_store_could_not_record_the_sign_out', error)
  }
  push(IPC.VERDILE_AUTH_CHANGED, { authenticated: false })
}

// --- Whose session it is ---------------------------------------------------------------------

function recordAccount(accountId: string | null): void {
  if (accountId === null) {
    warn('token_store_the_signed_in_tokens_name_no_account')
    return quarantineSession()
  }
  try {
    if (!isRecorded(accountId)) writeActiveAccountSync(briselHome(), accountId)
  } catch (error) {
    warn('token_store_could_not_record_the_signed_in_account', error)
    return quarantineSession()
  }
  try {
    claimDefaultRoot(briselHome(), accountId)
  } catch (error) {
    warn('token_store_could_not_settle_the_account_data_root', error)
  }
  clearInMemorySessionQuarantine()
}

/** A renewal has nothing new to write: on a full disk it would cost the person their own data. */
function isRecorded(accountId: string): boolean {
  const session = readActiveAccount(briselHome())
  return session.kind === 'signed-in' && session.accountId === accountId
}

/** A record that still names the account before would open that account's data to this session. */
function quarantineSession(): void {
  const home = briselHome()
  try {
    return markActiveAccountUnresolved(home)
  } catch (error) {
    warn('token_store_could_not_mark_the_session_unresolved', error)
  }
  markSessionUnresolvedInMemory()
  try {
    clearActiveAccountRecord(home)
  } catch (error) {
    const event =
      'token_store_could_not_clear_the_signed_in_account_record_this_session_may_resolve_onto_another_accou'
    fail(event, error)
  }
}

function followOrganization(accessToken: string, occasion: Occasion): void {
  const root = accountDataRoot()
  if (occasion.isSigningIn || awaitsOrganization(root)) {
    letSignInChoose(root, activeOrgIdFromToken(accessToken))
  }
  if (awaitsOrganization(root)) return
  if (!occasion.staysInOrganization || readActiveOrg(root) === null) recordOrganization(accessToken)
}

function letSignInChoose(root: string, signedInTo: string | null): void {
  try {
    awaitOrganization(root, signedInTo)
  } catch (error) {
    warn('token_store_could_not_hold_the_data_root_for_the_chosen_organization', error)
  }
}

/** Makes the organisation that a token names the one whose data is used. */
export function recordOrganization(accessToken: string): void {
  const orgId = activeOrgIdFromToken(accessToken)
  if (orgId !== null) settleOrganization(orgId)
}

/** Works as this organisation from now on. Data that belongs to none becomes its own. */
function settleOrganization(orgId: string): void {
  const root = accountDataRoot()
  try {
    const claim = readOrgClaim(root)
    if (claim.kind !== 'claimed' && claimOrgRoot(root, orgId).kind !== 'claimed') {
      fail(
        'token_store_could_not_record_which_organization_owns_this_data_root_organizations_on_this_account_ma',
      )
    }
    if (readActiveOrg(root) !== orgId) writeActiveOrgSync(root, orgId)
  } catch (error) {
    warn('token_store_could_not_record_the_active_organization', error)
    forgetOrganization(root)
  }
}

/** Before another organisation is entered: what is there stays with the one that is left. */
export function keepDataWithOrganization(accessToken: string): void {
  const root = accountDataRoot()
  const orgId = readActiveOrg(root) ?? signedInOrg(root) ?? activeOrgIdFromToken(accessToken)
  if (orgId !== null && readOrgClaim(root).kind === 'unclaimed') settleOrganization(orgId)
}

/** The account has taken over another root, and goes on there as the organisation that it was in. */
export function carryOrganization(formerRoot: string): void {
  const orgId = readActiveOrg(formerRoot)
  if (orgId !== null) settleOrganization(orgId)
  else if (awaitsOrganization(formerRoot)) {
    letSignInChoose(accountDataRoot(), signedInOrg(formerRoot))
  } else if (session.accessToken !== null) recordOrganization(session.accessToken)
}

/** Leads to an empty root instead of that of the organisation before. */
function forgetOrganization(root: string): void {
  try {
    writeActiveOrgSync(root, null)
  } catch (error) {
    markOrganizationUnresolvedInMemory()
    const event =
      'token_store_could_not_record_or_clear_the_active_organization_this_session_may_read_another_organiza'
    fail(event, error)
  }
}
