/*
 * Carries out one install from freezing the update to the quit, and undoes its steps when the quit
 * does not come. The server stops first, then the writers are held and flushed, and the installer
 * is launched last. It all runs inside the maintenance and server lifecycle wrappers.
 */
import { diagnostic, type DiagnosticLevel } from '../../../shared/diagnostics'
import { withServerLifecycle } from '../../server/server-lifecycle'
import { startServer } from '../../server/server-process'
import { isServerRunning } from '../../server/server-state'
import { forceReapServer, SERVER_STOP_CEILING_MS, stopServer } from '../../server/server-stop'
import { endsWithin, holdQuitWriters, runQuitFlushes } from '../../system/quit-flush'
import { withUpdateMaintenance } from '../update-maintenance'
import type { ShellAutoUpdater } from './shell-auto-updater'
import type { InstallSource } from './shell-update-state'

const FORCE_REAP_MS = 2000

const log = (level: DiagnosticLevel, event: string, error?: unknown) =>
  diagnostic('main.shell-auto-update-runtime', level, `shell_updater_${event}`, error)

/** What an install ends, and brings back when it does not go ahead. */
const localServer = {
  isRunning: isServerRunning,
  start: startServer,
  stop: stopServer,
  reap: forceReapServer,
}

/**
 * Hands the app over to the installer. Running tasks end in good order, and nothing is written while the
 * app is replaced. True when the app is quitting for it.
 */
export const installShell = (
  updater: ShellAutoUpdater,
  source: InstallSource,
  server = localServer,
): Promise<boolean> =>
  withUpdateMaintenance(() => withServerLifecycle(() => installInTurn(updater, source, server)))

async function installInTurn(
  updater: ShellAutoUpdater,
  source: InstallSource,
  server: typeof localServer,
): Promise<boolean> {
  // Nothing has been stopped yet, so a refusal needs no undoing.
  if (!updater.beginInstall(source)) return false
  // Read before the stop: a server that was not running is not started after a failed install.
  const wasRunning = server.isRunning()
  // Does nothing until the writers are held, so the way back can call it wherever the failure
  // came.
  let resumeWriters = () => {}
  try {
    await stopForInstall(server)
    resumeWriters = holdQuitWriters()
    if (!(await runQuitFlushes())) log('WARNING', 'quit_flush_did_not_finish')
    // Writers stay held and the server stays down, as the app is quitting.
    if (await updater.launchInstall()) return true
  } catch (error) {
    updater.abortInstall(error)
  }
  resumeWriters()
  if (wasRunning) await restart(server)
  return false
}

async function stopForInstall(server: typeof localServer): Promise<void> {
  const stopped = server.stop()
  if (await endsWithin(stopped, SERVER_STOP_CEILING_MS)) return stopped
  log('WARNING', 'sidecar_did_not_stop_before_the_install_ceiling_force_reaping_it')
  // Whether the reaping ended in time is not looked at: the install goes on after 2000 ms at the
  // latest.
  await endsWithin(server.reap(), FORCE_REAP_MS)
}

/**
 * Logs both a refused start and a thrown one, so the caller still gets its false.
 */
async function restart(server: typeof localServer): Promise<void> {
  try {
    const started = await server.start()
    if (!started.ok) log('ERROR', 'sidecar_did_not_restart_after_the_aborted_install')
  } catch (error) {
    log('ERROR', 'sidecar_restart_after_the_aborted_install_threw', error)
  }
}
