import type { ChildProcess } from 'node:child_process'
import type {
  ServerDiagnostics,
  ServerStartFailureKind,
  ServerStartResult,
} from '../../shared/ipc-records'
import type { JsonRecord } from '../../shared/json'
import { readOrgClaim, signedInOrg } from '../home/org-stores'
import { readHealth, SERVER_HOST } from './server-health'
import type { ServerLog } from './server-log'
import type { Stores } from './launch/stores'

export const DEFAULT_PORT = 26866

/** Hears of each server that ended by itself or could not be started, once. */
type LossHook = (wasRunning: boolean) => void
let lossHook: LossHook = () => {}

export function setServerLossHook(hook: LossHook): void {
  lossHook = hook
}

/** All that the main process knows of the local server. */
interface ServerState {
  /** The supervised child; null when there is none, or once its exit was seen. */
  child: ChildProcess | null
  /** The last child that was spawned. Only its exit may change anything here. */
  latestChild: ChildProcess | null
  /** Children that we signalled ourselves: their exit is never a crash, however late it comes. */
  readonly signalled: WeakSet<ChildProcess>
  started: boolean
  /** The launcher handed the server over and exited, so there is no child to watch. */
  handedOff: boolean
  pendingStart: Promise<ServerStartResult> | null
  /** Rises with every forced reap, so that a start under way sees that it must not spawn. */
  reaps: number
  /** Whether a start was asked for last, and no stop: nobody brings back what people stopped. */
  isWanted: boolean

  port: number
  portResolved: boolean
  /** The person or the caller named this port: it is never exchanged for another. */
  portPinned: boolean

  running: Stores | null
  starting: Stores | null

  log: ServerLog | null
  lastError: string | null
  lastErrorKind: ServerStartFailureKind | null
  portHolderPid: number | null
  lastExitCode: number | null
  lastStartAt: number | null
  lastStopIntentional: boolean | null
}

const state: ServerState = {
  child: null,
  latestChild: null,
  signalled: new WeakSet(),
  started: false,
  handedOff: false,
  pendingStart: null,
  reaps: 0,
  isWanted: false,
  port: DEFAULT_PORT,
  portResolved: false,
  portPinned: false,
  running: null,
  starting: null,
  log: null,
  lastError: null,
  lastErrorKind: null,
  portHolderPid: null,
  lastExitCode: null,
  lastStartAt: null,
  lastStopIntentional: null,
}

/** For reading. It changes by the steps below alone, which only the modules that start and stop it take. */
export const server: Readonly<ServerState> = state

// --- Where it listens ------------------------------------------------------------------------

export function moveToPort(port: number, isPinned = state.portPinned): void {
  state.port = port
  state.portPinned = isPinned
}

/** From now on the port stays, until the next stop. */
export function settlePort(): void {
  state.portResolved = true
}

// --- A start, from its beginning to its outcome ----------------------------------------------

/** Whoever asks for a start while one is under way gets that one's outcome. */
export function joinStart(begin: () => Promise<ServerStartResult>): Promise<ServerStartResult> {
  state.pendingStart ??= begin().finally(() => {
    state.pendingStart = null
    state.starting = null
  })
  return state.pendingStart
}

/** What the help panel says of the run before no longer holds. */
export function beginAttempt(): void {
  state.lastStartAt = Date.now()
  state.log = null
  state.lastErrorKind = null
  state.portHolderPid = null
  state.lastStopIntentional = null
  state.handedOff = false
}

export function beginLaunch(stores: Stores, log: ServerLog): void {
  state.starting = stores
  state.log = log
}

export function noteSpawned(child: ChildProcess): void {
  state.child = child
  state.latestChild = child
}

export function noteProved(stores: Stores): void {
  state.started = true
  state.running = stores
  state.lastStopIntentional = null
  state.lastError = null
  state.lastErrorKind = null
  state.portHolderPid = null
}

/** Keeps why a start failed for the help panel, and answers it. Without a port there is no server. */
export function startFailed(
  kind: ServerStartFailureKind | null,
  reason: string,
  at: { readonly port?: number; readonly portHolderPid?: number | null } = {},
): ServerStartResult {
  state.lastError = reason
  state.lastErrorKind = kind
  state.portHolderPid = at.portHolderPid ?? null
  lossHook(false)
  return at.port === undefined ? { ok: false, reason } : { ok: false, reason, port: at.port }
}

/** For the help panel, where nobody asked for the stop that it would else speak of. */
export function noteUnrecovered(reason: string): void {
  state.lastError = reason
}

// --- Its end ---------------------------------------------------------------------------------

/** Before any signal: the exit must count as asked for. */
export function noteSignalled(child: ChildProcess): void {
  state.signalled.add(child)
}

/** The process that launched the server is gone, and the server may live. */
export function noteHandedOff(): void {
  state.handedOff = true
}

/** Until then the child keeps its place, so that no start spawns a second one. */
export function noteChildGone(child: ChildProcess): void {
  if (state.child === child) state.child = null
}

/** The server ended, by itself or because we wanted it to. */
export function noteDown(exitCode: number | null, wasAskedFor: boolean): void {
  const isLost = state.started && !wasAskedFor
  leaveServer()
  state.handedOff = false
  state.lastExitCode = exitCode
  state.lastStopIntentional = wasAskedFor
  if (isLost) lossHook(true)
}

/** From here on nobody is sent to it, though it may take a while to end. */
export function leaveServer(): void {
  state.started = false
  state.running = null
}

/** At once, however long the start or the stop then waits for its turn. */
export function noteWanted(isWanted: boolean): void {
  state.isWanted = isWanted
}

/** The next start may take another port. */
export function beginStop(): void {
  state.portResolved = false
}

/** There was no process of ours to wait for. */
export function noteStoppedWithoutChild(): void {
  leaveServer()
  state.handedOff = false
  state.lastStopIntentional = true
}

/** A start that is under way sees it, and spawns nothing. */
export function noteReap(): void {
  state.reaps += 1
  state.isWanted = false
}

// --- What others ask -------------------------------------------------------------------------

export const isServerRunning = (): boolean =>
  server.started && (server.handedOff || server.child !== null)

export const isServerStarting = (): boolean => server.pendingStart !== null

export const getServerPort = (): number => server.port

export const getServerOrigin = (): string => `http://${SERVER_HOST}:${server.port}`

/** What the server says of itself now, or null when it doesn't answer. */
export const fetchHealth = (timeoutMs = 800): Promise<JsonRecord | null> =>
  readHealth(server.port, timeoutMs)

/**
 * Null also while a start is still under way.
 * @public The in-app browser registers there.
 */
export const runningServerPort = (): number | null => (isServerRunning() ? server.port : null)

/** The stores of the running server, or of the one that starts. */
const servedStores = (): Stores | null => (isServerRunning() ? server.running : server.starting)

/** Sign-out marks the stores that no server clears. */
export const activeStoreRoot = (): string | null => servedStores()?.storeRoot ?? null
export const activeAccountDataRoot = (): string | null => servedStores()?.accountDataRoot ?? null

/** The organisation that pays for the server's turns. */
export function getRunningSidecarOrgId(): string | null {
  const stores = servedStores()
  if (!stores) return null
  if (stores.orgId !== null) return stores.orgId
  const claim = readOrgClaim(stores.storeRoot)
  return claim.kind === 'claimed' ? claim.orgId : signedInOrg(stores.storeRoot)
}

export const getServerDiagnostics = (): ServerDiagnostics => ({
  running: isServerRunning(),
  starting: isServerStarting(),
  port: server.port,
  lastError: server.lastError,
  lastErrorKind: server.lastErrorKind,
  portHolderPid: server.portHolderPid,
  lastExitCode: server.lastExitCode,
  lastStartAt: server.lastStartAt,
  recentLog: server.log?.tail() ?? '',
  lastStopIntentional: server.lastStopIntentional,
})
