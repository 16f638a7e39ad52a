import { diagnostic } from '../../shared/diagnostics'
import type { ServerStartResult } from '../../shared/ipc-records'
import { SERVER_START_CAP_MS } from '../../shared/server-status'
import { judgeServer, newAppChallenge, serverTrust } from './app-secret'
import { launchServer } from './launch/attempt'
import type { ServerCommand } from './launch/child'
import { clearPort } from './launch/clear-port'
import { currentOwnerToken } from './launch/owner'
import type { Stores } from './launch/stores'
import { holdRequestsForStart, releaseRequestsHeldForStart } from './request-hold'
import { probeHealthOnce } from './server-health'
import { withServerLifecycle } from './server-lifecycle'
import { ADOPTION_PROBE_MS, resolveServerPort } from './server-port'
import { getDevServerDir, getShippedServer } from './server-source'
import {
  beginAttempt,
  joinStart,
  moveToPort,
  noteWanted,
  server,
  startFailed,
} from './server-state'
import { stopServerUnlocked } from './server-stop'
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
/** The server that the hook ran for last, by its stores: each start makes them anew. */
let greeted: { readonly server: Stores | null; readonly done: Promise<void> } | null = null

/** Runs once for each server that started, before whoever asked for it goes on. One at a time. */
export function setServerStartedHook(hook: StartedHook): void {
  startedHook = hook
  greeted = null
}

/** Each change in a code task confirms the server, and must not wait for an account's service each time. */
function greet(hook: StartedHook): Promise<void> {
  if (greeted?.server !== server.running) greeted = { server: server.running, done: hook() }
  return greeted.done
}

/** Starts the local server, or confirms the one that runs. An expected failure is an answer. */
export async function startServer(options: StartOptions = {}): Promise<ServerStartResult> {
  noteWanted(true)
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
      await greet(startedHook)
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
  return joinStart(() => begin(options, reaps))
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
  else moveToPort(options.port)

  const refused = await clearPort(options.port !== undefined)
  if (refused) return refused
  beginAttempt()
  const command = await findServerCommand()
  if (typeof command === 'string') return startFailed('not-installed', command)
  return launchServer(command, { capMs, reaps })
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

/** What to run, or why nothing can be run. */
async function findServerCommand(): Promise<ServerCommand | string> {
  const source = getDevServerDir()
  if (source !== null) {
    const uv = await resolveUv()
    return uv === null
      ? `uv not found. Install uv first: ${UV_GUIDE}`
      : { file: uv, args: ['run', 'brisel-server'], cwd: source }
  }
  const shipped = getShippedServer()
  if (shipped !== null) {
    return { file: process.execPath, args: [shipped, '--without-practice'], cwd: null }
  }
  const binary = await getBriselServerBin()
  return binary === null
    ? 'brisel-server not installed. Run the installer to set up the backend.'
    : { file: binary, args: [], cwd: null }
}
