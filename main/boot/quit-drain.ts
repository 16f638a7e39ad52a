import { diagnostic } from '../../shared/diagnostics'
import { SERVER_STOP_CEILING_MS } from '../server/server-stop'
import { endsWithin, holdQuitWriters, runQuitFlushes } from './quit-flush'

const MAINTENANCE_CEILING_MS = 8000
const REAP_CEILING_MS = 2000

/** What has to end before the process may. */
export interface QuitWork {
  /** Ends the timers that would begin new work: token refreshes and the like. */
  readonly stopTimers: () => void
  readonly updateMaintenanceIdle: () => Promise<void>
  readonly stopServer: () => Promise<void>
  /** Kills the server without waiting for whatever holds its queue. */
  readonly forceReapServer: () => Promise<void>
}

const warn = (event: string) => diagnostic('main.app', 'WARNING', event)

async function drain(work: QuitWork): Promise<void> {
  work.stopTimers()
  holdQuitWriters()
  if (!(await endsWithin(work.updateMaintenanceIdle(), MAINTENANCE_CEILING_MS))) {
    warn(
      'updater_update_maintenance_did_not_drain_before_the_quit_ceiling_an_on_quit_shell_install_may_overla',
    )
  }
  if (!(await endsWithin(work.stopServer(), SERVER_STOP_CEILING_MS))) {
    warn('server_stop_did_not_finish_before_the_quit_ceiling_force_reaping_the_sidecar')
    await endsWithin(work.forceReapServer(), REAP_CEILING_MS)
  }
  if (!(await runQuitFlushes())) warn('token_store_flush_did_not_finish_before_quit')
}

/**
 * The one way out. Whoever asks again joins the drain that is running: ending the process half-way
 * would leave a server on its port and lose the last writes.
 */
export function createQuit(work: QuitWork, end: () => Promise<void>): () => Promise<void> {
  let quitting: Promise<void> | null = null
  return () => (quitting ??= drain(work).then(end, end))
}
