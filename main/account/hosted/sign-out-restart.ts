import { flagOrNull } from '../../../shared/json'
import { diagnostic } from '../../../shared/diagnostics'
import { SERVER_START_CAP_MS } from '../../../shared/server-status'
import { endsWithin } from '../../system/quit-flush'
import { holdRequestsForStart, releaseRequestsHeldForStart } from '../../server/request-hold'
import { withServerLifecycle } from '../../server/server-lifecycle'
import { startServer } from '../../server/server-process'
import { fetchHealth, isServerRunning, isServerStarting } from '../../server/server-state'
import { stopServer } from '../../server/server-stop'

/**
 * A server that has run with an account's keys is started anew after the sign-out. That takes its
 * time, which nobody who signs out has to wait for.
 */
const HEALTH_TIMEOUT_MS = 3000

export interface RestartSteps {
  readonly isServerUp: () => boolean
  readonly stopServer: () => Promise<unknown>
  readonly startServer: () => Promise<unknown>
  /** Null when the server does not say. */
  readonly isConfigured: () => Promise<boolean | null>
}

const realSteps: RestartSteps = {
  isServerUp: () => isServerRunning() || isServerStarting(),
  stopServer,
  startServer,
  async isConfigured() {
    const ready = (await fetchHealth(HEALTH_TIMEOUT_MS))?.['config_ready']
    return flagOrNull(ready)
  },
}

let pending: Promise<void> | null = null

/** A second sign-out joins the restart that is under way. Never rejects. */
export function startSignOutSidecarFlush(steps = realSteps): Promise<void> {
  pending ??= restart(steps).finally(() => {
    pending = null
  })
  return pending
}

/** Waits for the restart, if there is one. It goes on after the limit. */
export async function awaitSignOutSidecarFlush(
  timeoutMs: number,
): Promise<'idle' | 'settled' | 'timeout'> {
  if (!pending) return 'idle'
  return (await endsWithin(pending, timeoutMs)) ? 'settled' : 'timeout'
}

const log = (level: 'INFO' | 'WARNING' | 'ERROR', event: string, error?: unknown) =>
  diagnostic('main.sign-out-restart', level, event, error)

async function restart(steps: RestartSteps): Promise<void> {
  if (!steps.isServerUp()) return
  try {
    // In one turn, so that nothing starts a server with the old keys in between.
    await withServerLifecycle(async () => {
      // A key typed by now would go to the old server, and be cleared by the new one.
      holdRequestsForStart(SERVER_START_CAP_MS)
      await steps.stopServer()
      await steps.startServer()
    })
  } catch (error) {
    return log('WARNING', 'logout_server_restart_failed', error)
  } finally {
    releaseRequestsHeldForStart()
  }
  const isConfigured = await steps.isConfigured().catch(() => null)
  if (isConfigured) {
    log('ERROR', 'logout_bug_config_ready_is_still_true_after_logout_credentials_survived_in_db')
  } else if (isConfigured === false) {
    log('INFO', 'logout_verified_config_ready_is_false_after_restart')
  }
}
