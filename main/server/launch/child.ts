import { type ChildProcess, spawn } from 'node:child_process'
import { diagnostic } from '../../../shared/diagnostics'
import { type LaunchHandOff, launchStdinLine } from '../../../shared/server-launch'
import { defer } from '../../system/defer'
import { messageOf } from '../../../node/fetch-error'
import { startable } from '../../../node/programs'
import { judgeServer, newAppChallenge, setServerTrust } from '../app-secret'
import { clearServerCredentials } from '../server-auth'
import { probeHealthOnce } from '../server-health'
import { openServerLog, type ServerLog } from '../server-log'
import {
  beginLaunch,
  noteChildGone,
  noteDown,
  noteHandedOff,
  noteSpawned,
  server,
} from '../server-state'
import { serverEnvironment } from './environment'
import { rememberServer } from './last-server'
import { ownerTokenFor } from './owner'
import { endWithApp } from '../../../node/process-tree'
import { type Stores, storesToServe } from './stores'

const LOG = 'main.server-process'
const HAND_OVER_PROBE_MS = 3000

export interface ServerCommand {
  readonly file: string
  readonly args: readonly string[]
  /** Null for the app's own working folder. */
  readonly cwd: string | null
}

/** One server process with all that belongs to it alone: a late event of another cannot decide it. */
export interface ServerChild {
  readonly process: ChildProcess
  readonly log: ServerLog
  readonly owner: string
  readonly stores: Stores
  /** By a clock that no correction of the time moves. */
  readonly startedAt: number
  /** Settles when the process exited or could not be spawned. */
  readonly over: Promise<void>
  /** Settles when no more output can come. */
  readonly silent: Promise<void>
  exited: boolean
  exitCode: number | null
  spawnError: string | null
}

/** Starts the server on the current stores, or answers why the system refused to spawn anything. */
export function spawnServer(
  command: ServerCommand,
  handOff: LaunchHandOff,
  clients: Readonly<Record<string, string>>,
): ServerChild | string {
  const { stores, environment } = storesToServe()
  const owner = ownerTokenFor(stores)
  diagnostic(LOG, 'INFO', 'server_build_kind_data_home')
  const env = serverEnvironment({
    stores: environment,
    accountDataRoot: stores.accountDataRoot,
    owner,
    cwd: command.cwd,
    clients,
  })
  const log = openServerLog()
  beginLaunch(stores, log)
  let child: ChildProcess
  try {
    const { file, args, options } = startable(command.file, command.args)
    child = spawn(file, args, {
      ...options,
      env,
      cwd: command.cwd ?? undefined,
      stdio: 'pipe',
      // A group of its own, so that a stop reaches what the server started too.
      detached: process.platform !== 'win32',
      windowsHide: true,
    })
  } catch (error) {
    noteSpawnError(log, error)
    return messageOf(error)
  }
  endWithApp(child)
  if (child.pid !== undefined) rememberServer({ port: server.port, pid: child.pid })
  noteSpawned(child)
  pipeOutput(child, log)
  // Ending the input at once gives a closed one to whatever the server starts.
  child.stdin?.on('error', (error) => {
    diagnostic(LOG, 'WARNING', 'server_app_secret_stdin_write_failed', error)
  })
  child.stdin?.end(launchStdinLine(handOff))
  return watch({ process: child, log, owner, stores, startedAt: performance.now() })
}

function pipeOutput(child: ChildProcess, log: ServerLog): void {
  for (const [from, to] of [
    [child.stdout, process.stdout],
    [child.stderr, process.stderr],
  ] as const) {
    from?.setEncoding('utf8')
    from?.on('data', (text: string) => {
      log.write(text)
      to.write(text)
    })
  }
  child.on('close', () => log.end())
}

function noteSpawnError(log: ServerLog, error: unknown): void {
  const type = error instanceof Error ? error.name : 'Error'
  log.write(`spawn failed: ${messageOf(error)}\n`)
  log.note('backend_spawn_failed', 'Backend process could not start', { error_type: type })
  diagnostic(LOG, 'ERROR', 'brisel_server_spawn_failed', error)
}

function watch(
  made: Pick<ServerChild, 'process' | 'log' | 'owner' | 'stores' | 'startedAt'>,
): ServerChild {
  const { settled: over, settle: end } = defer()
  const silent = new Promise<void>((resolve) => {
    made.process.on('close', () => resolve())
  })
  const outcome = { exited: false, exitCode: null, spawnError: null }
  const child: ServerChild = { ...made, over, silent, ...outcome }
  made.process.on('error', (error) => {
    // Also emitted when a signal could not be sent to a process that lives.
    if (made.process.pid !== undefined) return
    child.spawnError = error.message
    noteSpawnError(made.log, error)
    end()
  })
  made.process.on('exit', (code, signal) => {
    child.exited = true
    child.exitCode = code
    onExit(child, code, signal)
    end()
  })
  return child
}

function onExit(child: ServerChild, code: number | null, signal: string | null): void {
  // A replaced process that exits late changes nothing.
  if (server.latestChild !== child.process) return
  noteChildGone(child.process)
  if (code === 0 && server.started && !server.signalled.has(child.process)) void handOver(child)
  else noteServerDown(child, code, signal)
}

/** A launcher may go once its server answers. Whether one is left, only the port can tell. */
export async function handOver(child: ServerChild): Promise<void> {
  noteHandedOff()
  const challenge = newAppChallenge()
  const probe = await probeHealthOnce(server.port, HAND_OVER_PROBE_MS, challenge)
  const isWell = probe.owner === child.owner && judgeServer(probe, challenge) === 'protected'
  // Meanwhile it may have been stopped, or replaced.
  if (isWell || !server.handedOff || server.latestChild !== child.process) return
  noteServerDown(child, child.exitCode, null)
}

function noteServerDown(child: ServerChild, code: number | null, signal: string | null): void {
  const wasAskedFor = server.signalled.has(child.process)
  noteDown(code, wasAskedFor)
  if (wasAskedFor) return
  // Whatever takes the port next must get no token.
  setServerTrust('none')
  clearServerCredentials()
  if (code === 0) return
  const fields = {
    ...(code === null ? {} : { exit_code: code }),
    ...(signal === null ? {} : { exit_signal: signal }),
  }
  child.log.note('backend_exited', 'Backend process exited', fields)
  diagnostic(LOG, 'ERROR', 'backend_exited', fields)
}
