import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'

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
