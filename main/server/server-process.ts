import { diagnostic } from '../../shared/diagnostics'
import { englishApp } from '../../shared/i18n/english'
import type { ServerStartResult } from '../../shared/ipc-records'
import { SERVER_START_CAP_MS } from '../../shared/server-status'
import { hasPendingCredentialClear } from '../account/pending-credential-clear'
import { judgeServer, newAppChallenge, serverTrust } from './app-secret'
import { endServersOnPort, findPortHolders, isPortFree } from './launch/port-holders'
import { holdRequestsForStart, releaseRequestsHeldForStart } from './request-hold'
import { launchServer, type ServerCommand } from './launch/attempt'
import { lastServerPort } from './launch/last-port'
import { type HealthProbe, probeHealthOnce } from './server-health'
import { withServerLifecycle } from './server-lifecycle'
import { currentOwnerToken, isOwnerTokenOurs } from './launch/owner'
import { ADOPTION_PROBE_MS, moveToFreePort, resolveServerPort } from './server-port'
import { getDevServerDir } from './server-source'
import { server, startFailed } from './server-state'
import { stopServerUnlocked } from './server-stop'
import { currentStores } from './launch/stores'
import { getBriselServerBin, resolveUv } from './uv-paths'

const LOG = 'main.server-process'
const UV_GUIDE = 'https://docs.astral.sh/uv/getting-started/installation/'
/** What requests wait beyond the start's own cap: the port must be cleared first. */
const HOLD_MARGIN_MS = 60_000

export interface StartOptions {
  /** Pins the port instead of resolving it. */
  readonly port?: number
  readonly readyTimeoutMs?: number
}

type StartedHook = () => Promise<void>
let startedHook: StartedHook | null = null

/** Runs after every successful start, before the start's caller goes on. One at a time. */
export function setServerStartedHook(hook: StartedHook): void {
  startedHook = hook
}

/** Starts the local server, or confirms the one that runs. An expected failure is an answer. */
export async function startServer(options: StartOptions = {}): Promise<ServerStartResult> {
  // A quit also ends the starts that still wait for their turn.
  const { reaps } = server
  const result = await withServerLifecycle(async () => {
    try {
      return await startServerUnlocked(options, reaps)
    } finally {
      releaseRequestsHeldForStart()
    }
  })
  // Outside the queue: its requests to the server must not hold up a stop or a quit.
  if (result.ok && startedHook) {
    try {
      await startedHook()
    } catch (error) {
      diagnostic(LOG, 'WARNING', 'server_post_start_hook_failed', error)
    }
  }
  return result
}

async function startServerUnlocked(
  options: StartOptions,
  reaps: number,
): Promise<ServerStartResult> {
  if (server.started && !server.handedOff) return { ok: true, port: server.port }
  server.pendingStart ??= begin(options, reaps).finally(() => {
    server.pendingStart = null
    server.starting = null
  })
  return server.pendingStart
}

async function begin(options: StartOptions, reaps: number): Promise<ServerStartResult> {
  const capMs = options.readyTimeoutMs ?? SERVER_START_CAP_MS
  if (server.started) {
    if (await handedOffServerIsWell()) return { ok: true, port: server.port }
    const event = 'server_adopted_instance_on_port_is_no_longer_healthy_starting_a_replacement'
    diagnostic(LOG, 'WARNING', event)
    holdRequestsForStart(capMs + HOLD_MARGIN_MS)
    await stopServerUnlocked()
  }
  holdRequestsForStart(capMs + HOLD_MARGIN_MS)
  if (options.port === undefined) await resolveServerPort()
  else server.port = options.port

  const refused = (await clearLastPort()) ?? (await clearPort(options.port !== undefined))
  if (refused) return refused
  resetDiagnostics()
  const command = await findServerCommand()
  if (typeof command === 'string') return startFailed('not-installed', command)
  return launchServer(command, { capMs, reaps })
}

function resetDiagnostics(): void {
  server.lastStartAt = Date.now()
  server.log = null
  server.lastErrorKind = null
  server.portHolderPid = null
  server.lastStopIntentional = null
  server.handedOff = false
}

async function handedOffServerIsWell(): Promise<boolean> {
  const challenge = newAppChallenge()
  const probe = await probeHealthOnce(server.port, ADOPTION_PROBE_MS, challenge)
  return (
    probe.state === 'compatible' &&
    probe.owner === currentOwnerToken() &&
    judgeServer(probe, challenge) === serverTrust()
  )
}

// --- The port --------------------------------------------------------------------------------

/** Ends what a killed app left on another port: two servers on the same stores would damage them. */
async function clearLastPort(): Promise<ServerStartResult | null> {
  const port = lastServerPort()
  if (port === null || port === server.port || (await isPortFree(port))) return null
  const { owner } = await probeHealthOnce(port, ADOPTION_PROBE_MS)
  if (owner === null || !isOwnerTokenOurs(owner)) return null
  return (await endServersOnPort(port)) ? null : orphanRemains(port, 'not-spawned')
}

/**
 * Makes room on the port, or leaves it to a program that is not ours. Answers the failure when
 * neither can be done.
 */
async function clearPort(pinned: boolean): Promise<ServerStartResult | null> {
  const { port } = server
  if (await isPortFree(port)) return null

  const probe = await probeHealthOnce(port, ADOPTION_PROBE_MS)
  const isForeign = probe.owner !== null && !isOwnerTokenOurs(probe.owner)
  if (!isForeign) {
    const refusal = whyNotAdopted(probe)
    if (await endServersOnPort(port)) {
      diagnostic(LOG, 'INFO', 'server_reaped_an_orphan_holding_port_before_spawn_pid')
      return null
    }
    // Two servers on the same stores would damage them.
    if (refusal) return orphanRemains(port, refusal)
  }
  if (!pinned && (await moveToFreePort())) return null

  const [pid] = await findPortHolders(port)
  const holder = pid === undefined ? '?' : String(pid)
  const reason = englishApp('serverStatus.portHeld', { pid: holder, port: String(port) })
  return startFailed(null, reason, { port, portHolderPid: pid ?? null })
}

/**
 * A server that already runs is never adopted: only the process that spawned it knows the values it
 * was launched with. Null when the server on the port is not provably that of the current stores.
 */
function whyNotAdopted(probe: HealthProbe): 'credential-clear' | 'not-spawned' | null {
  if (probe.state !== 'compatible' || probe.owner !== currentOwnerToken()) return null
  if (hasPendingCredentialClear(currentStores().storeRoot)) {
    const event =
      'server_not_adopting_the_running_instance_its_store_has_a_pending_credential_clear'
    diagnostic(LOG, 'INFO', event)
    return 'credential-clear'
  }
  diagnostic(LOG, 'INFO', 'server_replacing_a_running_instance_this_process_did_not_spawn')
  return 'not-spawned'
}

async function orphanRemains(
  port: number,
  refusal: 'credential-clear' | 'not-spawned',
): Promise<ServerStartResult> {
  diagnostic(LOG, 'ERROR', 'server_pid')
  const [pid] = await findPortHolders(port)
  const failed = `The previous Brisel server on port ${port} could not be stopped`
  const details = { port, portHolderPid: pid ?? null }
  return refusal === 'credential-clear'
    ? startFailed(refusal, `${failed}, so its saved keys could not be cleared.`, details)
    : startFailed(null, `${failed}.`, details)
}

// --- The program -----------------------------------------------------------------------------

/** What to run, or why nothing can be run. */
async function findServerCommand(): Promise<ServerCommand | string> {
  const source = getDevServerDir()
  if (source !== null) {
    const uv = await resolveUv()
    return uv === null
      ? `uv not found. Install uv first: ${UV_GUIDE}`
      : { file: uv, args: ['run', 'brisel-server'], cwd: source }
  }
  const binary = getBriselServerBin()
  return binary === null
    ? 'brisel-server not installed. Run the installer to set up the backend.'
    : { file: binary, args: [], cwd: null }
}
