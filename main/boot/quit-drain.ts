import { diagnostic } from '../../shared/diagnostics'
import { SERVER_STOP_CEILING_MS } from '../server/server-stop'
import { endsWithin, holdQuitWriters, runQuitFlushes } from '../system/quit-flush'

const MAINTENANCE_CEILING_MS = 8000
/** Enough for a warm start to end, so that the stop can follow in good order. */
const START_GRACE_MS = 1500
const REAP_CEILING_MS = 2000
/** A page that hangs keeps nobody from quitting. */
const PAGE_CEILING_MS = 1500

/** What has to end before the process may. */
export interface QuitWork {
  /** Ends what would begin or go on with other work: refreshes, an installation. */
  readonly stopWork: () => void
  /** Lets the page write down what was typed last, while the server can still take it. */
  readonly savePage: () => Promise<void>
  readonly updateMaintenanceIdle: () => Promise<void>
  readonly stopServer: () => Promise<void>
  readonly isServerStarting: () => boolean
  /** Kills the server without waiting for whatever holds its queue. */
  readonly forceReapServer: () => Promise<void>
}

const warn = (event: string) => diagnostic('main.app', 'WARNING', event)

async function drain(work: QuitWork): Promise<void> {
  work.stopWork()
  holdQuitWriters()
  if (!(await endsWithin(work.savePage(), PAGE_CEILING_MS))) warn('page_did_not_save_before_quit')
  if (!(await endsWithin(work.updateMaintenanceIdle(), MAINTENANCE_CEILING_MS))) {
    warn(
      'updater_update_maintenance_did_not_drain_before_the_quit_ceiling_an_on_quit_shell_install_may_overla',
    )
  }
  await stopServer(work)
  if (!(await runQuitFlushes())) warn('token_store_flush_did_not_finish_before_quit')
}

async function stopServer(work: QuitWork): Promise<void> {
  const stopped = work.stopServer()
  // The stop waits for its turn behind a start, which may take minutes and has nothing to lose.
  const waitsForStart = !(await endsWithin(stopped, START_GRACE_MS)) && work.isServerStarting()
  if (!waitsForStart && (await endsWithin(stopped, SERVER_STOP_CEILING_MS - START_GRACE_MS))) return
  warn('server_stop_did_not_finish_before_the_quit_ceiling_force_reaping_the_sidecar')
  await endsWithin(work.forceReapServer(), REAP_CEILING_MS)
}

/**
 * The one way out. Whoever asks again joins the drain that is running: ending the process half-way
 * would leave a server on its port and lose the last writes.
 */
export function createQuit(work: QuitWork, end: () => Promise<void>): () => Promise<void> {
  let quitting: Promise<void> | null = null
  return () => (quitting ??= drain(work).then(end, end))
}
