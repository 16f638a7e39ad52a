import { type ChildProcess, spawn } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { diagnostic } from '../../../shared/diagnostics'
import type { ServerStartResult } from '../../../shared/ipc-records'
import { type LaunchHandOff, launchStdinLine } from '../../../shared/server-launch'
import { PENDING_CLEAR_FAILURE_LOG } from '../../account/pending-credential-clear'
import {
  decideStartWait,
  serverStartRefusal,
  startFailureMessage,
  type StartWaitStep,
} from '../../updates/update-logic'
import { judgeServer, newAppChallenge, newAppSecret, setServerTrust } from '../app-secret'
import { rememberServerPort } from './last-port'
import { findPortHolders, killProcessOnPort } from './port-holders'
import { endTree, endWithApp } from './process-tree'
import { releaseRequestsHeldForStart } from '../request-hold'
import {
  clearServerCredentials,
  newServerCredentials,
  publishServerCredentials,
} from '../server-auth'
import { noteServerClearsPendingCredentials } from './server-capability'
import { serverEnvironment } from './environment'
import { type HealthProbe, probeHealthOnce } from '../server-health'
import { openServerLog, type ServerLog } from '../server-log'
import { ownerTokenFor } from './owner'
import { server, startFailed } from '../server-state'
import { type Stores, storesToServe } from './stores'

const LOG = 'main.server-process'
const HEALTH_POLL_INTERVAL_MS = 250
/** A warm start takes less than a second: there, a quarter of one would be felt. */
const EAGER_POLL_INTERVAL_MS = 40
const EAGER_FOR_MS = 1000
const HEALTH_PROBE_TIMEOUT_MS = 1000
/** A dying process's last words may arrive after the news of its exit. */
const LAST_WORDS_MS = 250
const FAILED_TERM_GRACE_MS = 2000
const FAILED_KILL_GRACE_MS = 1000

const UNTRUSTED_SERVER_ERROR =
  'The backend did not prove it was started by this app, so it was stopped.'
const REAPED_ERROR = 'The backend was stopped while it was starting.'

export interface ServerCommand {
  readonly file: string
  readonly args: readonly string[]
  /** Null for the app's own working folder. */
  readonly cwd: string | null
}

/** One launch with all that belongs to it alone: a late event of another cannot decide it. */
interface Attempt {
  readonly child: ChildProcess
  readonly log: ServerLog
  readonly owner: string
  readonly stores: Stores
  readonly startedAt: number
  /** Settles when the child exited or could not be spawned. */
  readonly over: Promise<void>
  /** Settles when no more output can come. */
  readonly silent: Promise<void>
  exited: boolean
  exitCode: number | null
  spawnError: string | null
}

/** Spawns the server and waits until it is proved to be the one of this very launch. */
export async function launchServer(
  command: ServerCommand,
  { capMs, reaps }: { readonly capMs: number; readonly reaps: number },
): Promise<ServerStartResult> {
  // From here to the spawn nothing waits, so a quit cannot slip in between.
  if (server.reaps !== reaps) return startFailed(null, REAPED_ERROR, { port: server.port })
  const credentials = newServerCredentials()
  const attempt = spawnServer(command, { appSecret: newAppSecret(), ...credentials })
  if (typeof attempt === 'string') {
    const failure = { kind: 'spawn-error', spawnError: attempt, elapsedMs: 0 } as const
    const reason = startFailureMessage({ ...failure, exitCode: null, refusal: null })
    return startFailed('spawn-error', reason, { port: server.port })
  }

  const { step, probe, challenge } = await waitForHealth(attempt, capMs)
  if (step.action === 'fail') return failed(attempt, step.kind)
  const verdict = judgeServer(probe, challenge)
  setServerTrust(verdict, probe)
  if (verdict !== 'protected') return failed(attempt, 'untrusted')

  publishServerCredentials(credentials)
  releaseRequestsHeldForStart()
  server.started = true
  server.running = attempt.stores
  server.handedOff = attempt.exited
  server.lastStopIntentional = null
  server.lastError = null
  server.lastErrorKind = null
  server.portHolderPid = null
  noteServerClearsPendingCredentials(probe.clearsPendingCredentials)
  diagnostic(LOG, 'INFO', 'server_healthy_on_port_after_ms')
  return { ok: true, port: server.port }
}

// --- The process -----------------------------------------------------------------------------

/** The spawned attempt, or why the system refused to spawn anything. */
function spawnServer(command: ServerCommand, handOff: LaunchHandOff): Attempt | string {
  const { stores, environment } = storesToServe()
  server.starting = stores
  const owner = ownerTokenFor(stores)
  diagnostic(LOG, 'INFO', 'server_build_kind_data_home')
  const env = serverEnvironment({
    stores: environment,
    accountDataRoot: stores.accountDataRoot,
    owner,
    cwd: command.cwd,
  })
  const log = openServerLog()
  server.log = log
  rememberServerPort(server.port)
  let child: ChildProcess
  try {
    child = spawn(command.file, command.args, {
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
  server.child = child
  server.latestChild = child
  pipeOutput(child, log)
  // Ending the input at once gives a closed one to whatever the server starts.
  child.stdin?.on('error', (error) => {
    diagnostic(LOG, 'WARNING', 'server_app_secret_stdin_write_failed', error)
  })
  child.stdin?.end(launchStdinLine(handOff))
  return watch({ child, log, owner, stores, startedAt: Date.now() })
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

const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error)

function noteSpawnError(log: ServerLog, error: unknown): void {
  const type = error instanceof Error ? error.name : 'Error'
  log.write(`spawn failed: ${messageOf(error)}\n`)
  log.note('backend_spawn_failed', 'Backend process could not start', { error_type: type })
  diagnostic(LOG, 'ERROR', 'brisel_server_spawn_failed', error)
}

type Made = Pick<Attempt, 'child' | 'log' | 'owner' | 'stores' | 'startedAt'>

function watch(made: Made): Attempt {
  let end = () => {}
  const over = new Promise<void>((resolve) => {
    end = resolve
  })
  const silent = new Promise<void>((resolve) => {
    made.child.on('close', () => resolve())
  })
  const outcome = { exited: false, exitCode: null, spawnError: null }
  const attempt: Attempt = { ...made, over, silent, ...outcome }
  made.child.on('error', (error) => {
    // Also emitted when a signal could not be sent to a child that lives.
    if (made.child.pid !== undefined) return
    attempt.spawnError = error.message
    noteSpawnError(made.log, error)
    end()
  })
  made.child.on('exit', (code, signal) => {
    attempt.exited = true
    attempt.exitCode = code
    onExit(attempt, code, signal)
    end()
  })
  return attempt
}

function onExit(attempt: Attempt, code: number | null, signal: string | null): void {
  const { child } = attempt
  // A replaced child that exits late changes nothing.
  if (server.latestChild !== child) return
  server.child = null
  if (code === 0 && server.started && !server.signalled.has(child)) {
    // A launcher may go once its server answers. Whether one is left, only the port can tell.
    server.handedOff = true
    void confirmHandOver(attempt)
    return
  }
  noteServerDown(attempt, code, signal)
}

async function confirmHandOver(attempt: Attempt): Promise<void> {
  const challenge = newAppChallenge()
  const probe = await probeHealthOnce(server.port, HEALTH_PROBE_TIMEOUT_MS, challenge)
  const isWell = probe.owner === attempt.owner && judgeServer(probe, challenge) === 'protected'
  // Meanwhile it may have been stopped, or replaced.
  if (isWell || !server.handedOff || server.latestChild !== attempt.child) return
  noteServerDown(attempt, 0, null)
}

function noteServerDown({ child, log }: Attempt, code: number | null, signal: string | null): void {
  const wasAskedFor = server.signalled.has(child)
  server.started = false
  server.handedOff = false
  server.running = null
  server.lastExitCode = code
  server.lastStopIntentional = wasAskedFor
  if (wasAskedFor) return
  // Whatever takes the port next must get no token.
  setServerTrust('none')
  clearServerCredentials()
  if (code === 0) return
  const fields = {
    ...(code === null ? {} : { exit_code: code }),
    ...(signal === null ? {} : { exit_signal: signal }),
  }
  log.note('backend_exited', 'Backend process exited', fields)
  diagnostic(LOG, 'ERROR', 'backend_exited', fields)
}

// --- The wait --------------------------------------------------------------------------------

interface Waited {
  readonly step: Exclude<StartWaitStep, { readonly action: 'poll' }>
  readonly probe: HealthProbe
  readonly challenge: string
}

async function waitForHealth(attempt: Attempt, capMs: number): Promise<Waited> {
  for (;;) {
    const isFresh = Date.now() - attempt.startedAt < EAGER_FOR_MS
    const pause = isFresh ? EAGER_POLL_INTERVAL_MS : HEALTH_POLL_INTERVAL_MS
    await Promise.race([sleep(pause), attempt.over])
    const challenge = newAppChallenge()
    const probe = await probeHealthOnce(server.port, HEALTH_PROBE_TIMEOUT_MS, challenge)
    const isOurs = probe.owner === attempt.owner
    const step = decideStartWait({
      healthy: isOurs && probe.state === 'compatible',
      incompatible: (isOurs || probe.owner === null) && probe.state === 'incompatible',
      spawnError: attempt.spawnError,
      exited: attempt.exited,
      elapsedMs: Date.now() - attempt.startedAt,
      capMs,
    })
    if (step.action !== 'poll') return { step, probe, challenge }
  }
}

type FailureKind = Extract<StartWaitStep, { readonly action: 'fail' }>['kind']

/** Leaves nothing of the attempt behind, neither process nor credentials, and tells why. */
async function failed(
  attempt: Attempt,
  why: FailureKind | 'untrusted',
): Promise<ServerStartResult> {
  const { child, log } = attempt
  const elapsedMs = Date.now() - attempt.startedAt
  const { port } = server
  diagnostic(LOG, 'ERROR', 'server_start_failed_on_port')
  if (attempt.exited) await Promise.race([attempt.silent, sleep(LAST_WORDS_MS)])
  server.signalled.add(child)
  await endTree(child, FAILED_TERM_GRACE_MS, FAILED_KILL_GRACE_MS)
  if (why === 'untrusted') await killProcessOnPort(port)
  const [holder] = await findPortHolders(port)
  if (server.child === child) server.child = null
  clearServerCredentials()

  const details = { port, portHolderPid: holder ?? null }
  if (why === 'untrusted') return startFailed(null, UNTRUSTED_SERVER_ERROR, details)
  const output = log.tail()
  const kind =
    why === 'exited' && output.includes(PENDING_CLEAR_FAILURE_LOG) ? 'credential-clear' : why
  const refusal = serverStartRefusal(output)
  const { exitCode, spawnError } = attempt
  const reason = startFailureMessage({ kind, exitCode, spawnError, elapsedMs, refusal })
  return startFailed(kind, reason, details)
}
