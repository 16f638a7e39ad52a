import type { ChildProcess } from 'node:child_process'
import type {
  ServerDiagnostics,
  ServerStartFailureKind,
  ServerStartResult,
} from '../../shared/ipc-records'
import type { JsonRecord } from '../../shared/json'
import { readOrgClaim } from '../home/org-stores'
import { readHealth, SERVER_HOST } from './server-health'
import type { ServerLog } from './server-log'
import type { Stores } from './launch/stores'

export const DEFAULT_PORT = 26866

/**
 * All that the main process knows of the local server. Only the modules that start, stop and place
 * it write here; everyone else asks through the functions below.
 */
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

export const server: ServerState = {
  child: null,
  latestChild: null,
  signalled: new WeakSet(),
  started: false,
  handedOff: false,
  pendingStart: null,
  reaps: 0,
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

/** Keeps why a start failed for the help panel, and answers it. Without a port there is no server. */
export function startFailed(
  kind: ServerStartFailureKind | null,
  reason: string,
  at: { readonly port?: number; readonly portHolderPid?: number | null } = {},
): ServerStartResult {
  server.lastError = reason
  server.lastErrorKind = kind
  server.portHolderPid = at.portHolderPid ?? null
  return at.port === undefined ? { ok: false, reason } : { ok: false, reason, port: at.port }
}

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
  return claim.kind === 'claimed' ? claim.orgId : null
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
