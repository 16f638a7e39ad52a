import { diagnostic } from '../../shared/diagnostics'
import { startServer } from './server-process'
import { isServerRunning, isServerStarting, server } from './server-state'
import { stopServer } from './server-stop'
import { currentStores, sameStores } from './launch/stores'

/** Whether the running server serves the account and organisation of this moment. */
export const sidecarIsOnCurrentStores = (): boolean =>
  server.running !== null && sameStores(server.running, currentStores())

/** Moves a running server onto the current stores. False also when none runs or one is starting. */
export async function ensureSidecarOnCurrentAccountRoot(): Promise<boolean> {
  if (!isServerRunning() || isServerStarting()) return false
  if (sidecarIsOnCurrentStores()) return true
  diagnostic(
    'main.server-process',
    'INFO',
    'server_running_on_another_account_data_root_restarting',
  )
  try {
    await stopServer()
    const { ok } = await startServer()
    return ok && sidecarIsOnCurrentStores()
  } catch (error) {
    const event = 'server_could_not_move_the_sidecar_onto_this_account_root'
    diagnostic('main.server-process', 'WARNING', event, error)
    return false
  }
}
