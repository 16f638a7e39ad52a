import { diagnostic } from '../../../shared/diagnostics'
import { IPC } from '../../../shared/ipc-channels'
import type { ServerStartResult, ServerToggleResult } from '../../../shared/ipc-records'
import {
  getServerDiagnostics,
  getServerOrigin,
  getServerPort,
  isServerRunning,
  isServerStarting,
  server,
} from '../../server/server-state'
import { stopServer } from '../../server/server-stop'
import { answer } from '../../system/ipc'
import { startServerAfterUpdate } from '../../updates/server/server-repair'

async function start(): Promise<ServerToggleResult> {
  const result = await startServerAfterUpdate()
  return {
    running: result.ok,
    port: result.port ?? getServerPort(),
    ...(result.ok ? {} : { error: result.reason }),
  }
}

/** Answers once the server is gone: a start right after must not race it for the port. */
async function stop(): Promise<{ readonly running: false; readonly port: number }> {
  await stopServer()
  return { running: false, port: getServerPort() }
}

async function restart(): Promise<ServerStartResult> {
  diagnostic('main.app', 'INFO', 'server_restart_requested')
  await stopServer()
  const result = await startServerAfterUpdate()
  if (result.ok) diagnostic('main.app', 'INFO', 'server_restarted_on_http_127_0_0_1')
  else diagnostic('main.app', 'ERROR', 'server_restart_failed')
  return result
}

export function registerServerHandlers(): void {
  answer('server:get-info', () => ({
    running: isServerRunning(),
    starting: isServerStarting(),
    port: getServerPort(),
    origin: getServerOrigin(),
    startedAt: server.lastStartAt,
  }))
  // A start under way counts as up: a second press takes it back.
  answer('server:toggle', () => (isServerRunning() || isServerStarting() ? stop() : start()))
  answer('server:start', start)
  answer('server:stop', stop)
  answer('server:get-diagnostics', getServerDiagnostics)
  answer(IPC.SERVER_RESTART, restart)
}
