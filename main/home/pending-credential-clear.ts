import { appendFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'
import {
  accountDataHome,
  type ActiveAccount,
  readAccountClaim,
  recordedIncumbent,
} from './account-data'
import { listOrgSegments, ORGS_DIR, orgStoreRoot, readActiveOrg } from './org-stores'

/**
 * A sign-out leaves a marker in each store whose server was not there to forget its keys; the server
 * clears them at its next start there. A marker that no server consumes would later cost the person
 * keys entered since, so the home also keeps whether the installed server reads markers at all.
 */
const LOG = 'main.pending-credential-clear'

const PENDING_CLEAR_MARKER = '.pending-credential-clear'
/** Names a server that reads markers, in its health answer. */
export const PENDING_CLEAR_CAPABILITY = 'pending-credential-clear'
/** Begins the line of a server that stopped because it could not finish a clear. */
export const PENDING_CLEAR_FAILURE_LOG = 'pending credential clear failed'

const READS_MARKERS = '.server-clears-pending-credentials'
const IGNORES_MARKERS = '.server-ignores-pending-credentials'
/** The stores that were marked before any server had said whether it reads markers. */
const UNCONFIRMED = '.pending-credential-clear-unconfirmed'

const STORE_DATABASE = 'brisel.db'

export const hasPendingCredentialClear = (storeRoot: string): boolean =>
  existsSync(join(storeRoot, PENDING_CLEAR_MARKER))

export function recordServerClearsPendingCredentials(home: string, clears: boolean): void {
  const [said, other] = clears ? [READS_MARKERS, IGNORES_MARKERS] : [IGNORES_MARKERS, READS_MARKERS]
  try {
    writeFileSync(join(home, said), '', { mode: 0o600 })
    rmSync(join(home, other), { force: true })
  } catch (error) {
    const event = 'server_could_not_record_whether_the_backend_clears_a_pending_store'
    diagnostic(LOG, 'WARNING', event, error)
  }
}

/** Null when no server has answered since the install. */
export function installedServerClearsPendingCredentials(home: string): boolean | null {
  if (existsSync(join(home, READS_MARKERS))) return true
  return existsSync(join(home, IGNORES_MARKERS)) ? false : null
}

/** Takes back the markers that the server which now answers would never consume. */
export function settleUnconfirmedClears(home: string, clears: boolean): void {
  const list = join(home, UNCONFIRMED)
  if (!existsSync(list)) return
  try {
    const stores = clears ? [] : readFileSync(list, 'utf8').split('\n').filter(Boolean)
    for (const store of stores) rmSync(join(store, PENDING_CLEAR_MARKER), { force: true })
    rmSync(list)
  } catch (error) {
    const event = 'server_could_not_settle_the_stores_marked_before_the_backend_answered'
    diagnostic(LOG, 'WARNING', event, error)
  }
}

/** Before another server takes the installed one's place. */
export function forgetServerClearsPendingCredentials(home: string): void {
  for (const name of [READS_MARKERS, IGNORES_MARKERS]) {
    try {
      rmSync(join(home, name), { force: true })
    } catch (error) {
      const event = 'server_could_not_forget_what_the_replaced_backend_said_about_pending_stores'
      diagnostic(LOG, 'WARNING', event, error)
    }
  }
}

// --- At a sign-out ---------------------------------------------------------------------------

const storesOf = (accountRoot: string): readonly string[] => [
  accountRoot,
  ...listOrgSegments(accountRoot).map((name) => join(accountRoot, ORGS_DIR, name)),
]

/** The stores that belong to the session for certain. */
function candidatesOf(home: string, session: ActiveAccount): readonly string[] {
  const accountRoot = accountDataHome(home, session)
  if (session.kind !== 'unknown') return storesOf(accountRoot)
  const claim = readAccountClaim(home)
  const isIncumbents = claim.kind === 'claimed' && claim.accountId === recordedIncumbent(home)
  if (accountRoot === home && isIncumbents) return storesOf(home)
  // Others' organisations may lie in that root too.
  return [orgStoreRoot(accountRoot, readActiveOrg(accountRoot))]
}

/**
 * Which stores a sign-out leaves keys in. To be asked before the sign-out changes the session's
 * record. `clears` says whether the installed server reads markers; null when it never said.
 */
export function storesToClearAtSignOut(
  home: string,
  session: ActiveAccount,
  activeStore: string | null,
  clears: boolean | null,
): readonly string[] {
  if (clears === false) return []
  const stores = candidatesOf(home, session).filter((root) =>
    existsSync(join(root, STORE_DATABASE)),
  )
  if (activeStore === null || stores.includes(activeStore)) return stores
  // A server that only starts there may not have made its database yet.
  const accountRoot = accountDataHome(home, session)
  const isInAccount =
    activeStore === accountRoot || dirname(activeStore) === join(accountRoot, ORGS_DIR)
  return isInAccount ? [...stores, activeStore] : stores
}

export function markStoresForSignOut(
  home: string,
  stores: readonly string[],
  activeStore: string | null,
  clears: boolean | null,
): void {
  // A marker that nobody could take back would one day cost somebody new keys.
  if (clears === null && !holdUnconfirmedClears(home, stores)) return
  for (const store of stores) {
    try {
      // Any other folder would look like a new store.
      if (store === activeStore) mkdirSync(store, { recursive: true, mode: 0o700 })
      writeFileSync(join(store, PENDING_CLEAR_MARKER), '', { mode: 0o600 })
    } catch (error) {
      diagnostic(LOG, 'WARNING', 'logout_could_not_mark_a_store_for_its_credential_clear_s', error)
    }
  }
}

function holdUnconfirmedClears(home: string, stores: readonly string[]): boolean {
  if (stores.length === 0) return true
  try {
    const lines = stores.map((store) => `${store}\n`).join('')
    appendFileSync(join(home, UNCONFIRMED), lines, { mode: 0o600 })
    return true
  } catch (error) {
    const event = 'logout_could_not_record_the_stores_marked_before_the_backend_answered'
    diagnostic(LOG, 'WARNING', event, error)
    return false
  }
}
