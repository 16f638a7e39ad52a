import type { ChildProcess } from 'node:child_process'
import { diagnostic } from '../../shared/diagnostics'
import { clearAppSecret } from './app-secret'
import { endServersOnPort, killProcessOnPort } from './launch/port-holders'
import { endTree, killTree } from '../../node/process-tree'
import { authHeader, clearServerCredentials } from './server-auth'
import { withServerLifecycle } from './server-lifecycle'
import {
  beginStop,
  getServerOrigin,
  leaveServer,
  noteChildGone,
  noteReap,
  noteSignalled,
  noteStoppedWithoutChild,
  noteWanted,
  server,
} from './server-state'

const LOG = 'main.server-process'
const PREPARE_SHUTDOWN_TIMEOUT_MS = 1000
const REVOKE_TURN_KEYS_TIMEOUT_MS = 4000
const SIGTERM_GRACE_MS = 6000
const SIGKILL_GRACE_MS = 1500

/** The longest that a stop takes once it has its turn. */
export const SERVER_STOP_CEILING_MS =
  Math.max(PREPARE_SHUTDOWN_TIMEOUT_MS, REVOKE_TURN_KEYS_TIMEOUT_MS) +
  SIGTERM_GRACE_MS +
  SIGKILL_GRACE_MS

interface Farewell {
  readonly path: string
  readonly timeoutMs: number
  /** An older server that lacks the route has nothing to do there. */
  readonly mayBeMissing: boolean
  readonly refused: string
  readonly failed: string
}

const FAREWELLS: readonly Farewell[] = [
  {
    path: '/api/v1/coding/runtime/prepare-shutdown',
    timeoutMs: PREPARE_SHUTDOWN_TIMEOUT_MS,
    mayBeMissing: false,
    refused: 'coding_shutdown_checkpoint_returned_http',
    failed: 'coding_could_not_checkpoint_active_tasks_before_shutdown',
  },
  {
    path: '/api/v1/runtime-credential/quorl/prepare-shutdown',
    timeoutMs: REVOKE_TURN_KEYS_TIMEOUT_MS,
    mayBeMissing: true,
    refused: 'turn_key_revoke_before_stop_returned_http',
    failed: 'turn_key_revoke_before_stop_failed',
  },
]

async function sendFarewell(farewell: Farewell): Promise<void> {
  try {
    const response = await fetch(getServerOrigin() + farewell.path, {
      method: 'POST',
      headers: authHeader(),
      signal: AbortSignal.timeout(farewell.timeoutMs),
    })
    await response.body?.cancel()
    if (response.ok || (farewell.mayBeMissing && response.status === 404)) return
    diagnostic(LOG, 'WARNING', farewell.refused, { status: response.status })
  } catch (error) {
    diagnostic(LOG, 'WARNING', farewell.failed, error)
  }
}

/** Lets the server save its work and give back its keys. A stop goes on whatever comes of it. */
async function prepareServerForStop(): Promise<void> {
  if (server.started) await Promise.all(FAREWELLS.map(sendFarewell))
}

async function stopWithoutChild(): Promise<void> {
  const { handedOff, port } = server
  if (handedOff) await prepareServerForStop()
  clearServerCredentials()
  noteStoppedWithoutChild()
  if (handedOff) await endServersOnPort(port)
}

async function stopChild(child: ChildProcess): Promise<void> {
  noteSignalled(child)
  await prepareServerForStop()
  clearServerCredentials()
  leaveServer()
  await endTree(child, SIGTERM_GRACE_MS, SIGKILL_GRACE_MS)
  noteChildGone(child)
}

/** For callers that already have their turn in the lifecycle queue. */
export async function stopServerUnlocked(): Promise<void> {
  beginStop()
  clearAppSecret()
  await (server.child ? stopChild(server.child) : stopWithoutChild())
}

/** Stops the server and waits until it is gone. Never throws for an unhealthy one. */
export function stopServer(): Promise<void> {
  noteWanted(false)
  return withServerLifecycle(stopServerUnlocked)
}

/** The last resort of a quit: waits for no turn and asks nobody. A start under way ends with it. */
export async function forceReapServer(): Promise<void> {
  const { child, handedOff, port } = server
  noteReap()
  clearServerCredentials()
  leaveServer()
  if (child) {
    noteSignalled(child)
    await killTree(child, 'SIGKILL')
  }
  // Before there is a server of ours, another home's may be on the port.
  if (child || handedOff) await killProcessOnPort(port, 'SIGKILL')
  if (child) noteChildGone(child)
}
