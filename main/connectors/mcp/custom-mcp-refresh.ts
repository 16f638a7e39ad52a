import { diagnostic } from '../../../shared/diagnostics'
import { appSecretGeneration, isCustomMcpAvailable } from '../../server/app-secret'
import { activeStoreRoot } from '../../server/server-state'
import { notifyRenderer } from '../notify-renderer'
import { isConnectionMissing, putHeld } from './custom-mcp-routes'
import { forgetConnection, readStoredSettings, refreshedToken } from './custom-mcp-tokens'
import type { GuardedFetch } from './guarded-fetch'
import { McpOAuthError, type McpTokens } from './mcp-oauth'

/**
 * Keeps the access tokens of added MCP servers fresh. Whatever changes a connection's tokens takes its
 * turn here, so that nobody uses or writes a refresh token that another has replaced.
 */
const LEAD_MS = 5 * 60_000
const MIN_DELAY_MS = 30_000
const NO_EXPIRY_DELAY_MS = 30 * 60_000
const RETRY_DELAYS_MS = [60_000, 5 * 60_000]
const RETRY_STEADY_MS = 15 * 60_000
/** A timer of the runtime that is set for longer than 24 days fires at once. */
const MAX_DELAY_MS = 24 * 60 * 60_000
/** The network wakes a little later than the machine. */
const AFTER_SLEEP_MS = 5000

interface Loop {
  readonly storeRoot: string
  readonly id: string
  /** The run of the server that it works for. The next run starts loops of its own. */
  readonly run: string | null
  readonly fetchFn: GuardedFetch
  timer: NodeJS.Timeout | null
  /** When the next refresh is due, by the clock on the wall. */
  dueAt: number
  failures: number
  stopped: boolean
}

const loops = new Map<string, Loop>()
const keyOf = (storeRoot: string, id: string) => `${storeRoot}|${id}`

/** Only the kind of an error is told: its words may hold an address. */
export const warn = (event: string, error?: unknown): void =>
  diagnostic('main.custom-mcp', 'WARNING', event, error)

// --- One at a time ---------------------------------------------------------------------------

/** The last task of each connection that runs or waits. */
const chains = new Map<string, Promise<unknown>>()

/** Runs once every earlier task of this connection has ended, well or badly. */
export function withConnectionLock<T>(
  storeRoot: string,
  id: string,
  run: () => Promise<T>,
): Promise<T> {
  const key = keyOf(storeRoot, id)
  const task = (chains.get(key) ?? Promise.resolve()).then(run)
  const settled = task.then(
    () => {},
    () => {},
  )
  chains.set(key, settled)
  void settled.then(() => {
    if (chains.get(key) === settled) chains.delete(key)
  })
  return task
}

// --- Loops -----------------------------------------------------------------------------------

/** @param expiresAt of the token that the server holds now */
export function startRefreshLoop(
  storeRoot: string,
  id: string,
  expiresAt: number | undefined,
  fetchFn: GuardedFetch,
): void {
  stopRefreshLoop(storeRoot, id)
  const run = appSecretGeneration()
  const loop = { storeRoot, id, run, fetchFn, timer: null, dueAt: 0, failures: 0, stopped: false }
  loops.set(keyOf(storeRoot, id), loop)
  schedule(loop, delayUntilRefresh(expiresAt))
}

/** A refresh that waits for its turn sees the stop, and does nothing. */
export function stopRefreshLoop(storeRoot: string, id: string): void {
  const loop = loops.get(keyOf(storeRoot, id))
  if (loop) stopLoop(loop)
}

export function stopAllCustomRefreshLoops(): void {
  for (const loop of loops.values()) stopLoop(loop)
}

/** Timers stand still while the machine sleeps, and tokens run out. */
export function refreshCustomAfterSleep(): void {
  for (const loop of loops.values()) {
    if (loop.timer) schedule(loop, Math.max(AFTER_SLEEP_MS, loop.dueAt - Date.now()))
  }
}

function stopLoop(loop: Loop): void {
  loop.stopped = true
  if (loop.timer) clearTimeout(loop.timer)
  const key = keyOf(loop.storeRoot, loop.id)
  if (loops.get(key) === loop) loops.delete(key)
}

function delayUntilRefresh(expiresAt: number | undefined): number {
  if (expiresAt === undefined) return NO_EXPIRY_DELAY_MS
  return Math.min(Math.max(expiresAt - LEAD_MS - Date.now(), MIN_DELAY_MS), MAX_DELAY_MS)
}

function schedule(loop: Loop, delayMs: number): void {
  if (loop.stopped) return
  if (loop.timer) clearTimeout(loop.timer)
  loop.dueAt = Date.now() + delayMs
  loop.timer = setTimeout(() => {
    loop.timer = null
    void withConnectionLock(loop.storeRoot, loop.id, () => refreshOnce(loop))
  }, delayMs)
  loop.timer.unref()
}

/** Not after a restart, a change of account or a stop. */
const isOwned = ({ stopped, storeRoot, run }: Loop): boolean =>
  !stopped &&
  isCustomMcpAvailable() &&
  activeStoreRoot() === storeRoot &&
  appSecretGeneration() === run

// --- One refresh -----------------------------------------------------------------------------

async function refreshOnce(loop: Loop): Promise<void> {
  const { storeRoot, id, fetchFn } = loop
  if (!isOwned(loop)) return stopLoop(loop)
  let label = id
  try {
    const settings = await readStoredSettings(storeRoot, id)
    label = settings?.label ?? id
    const tokens = settings && (await refreshedToken(storeRoot, id, settings, fetchFn))
    if (!tokens) return stopLoop(loop)
    if (!isOwned(loop)) return stopLoop(loop)
    await putHeld(id, heldToken(tokens))
    loop.failures = 0
    schedule(loop, delayUntilRefresh(tokens.expiresAt))
  } catch (error) {
    await afterFailure(loop, label, error)
  }
}

async function afterFailure(loop: Loop, label: string, error: unknown): Promise<void> {
  const { storeRoot, id } = loop
  if (isConnectionMissing(error)) {
    stopLoop(loop)
    await forgetConnection(storeRoot, id).catch((failed: unknown) =>
      warn('custom_mcp_cleanup_failed', failed),
    )
  } else if (isGrantRefused(error)) {
    warn('custom_mcp_refresh_refused', error)
    stopLoop(loop)
    notifyRefused(id, label)
  } else {
    warn('custom_mcp_refresh_failed', error)
    schedule(loop, RETRY_DELAYS_MS[loop.failures] ?? RETRY_STEADY_MS)
    loop.failures += 1
  }
}

/** Asking again would not help: the person must log in. */
export const isGrantRefused = (error: unknown): boolean =>
  error instanceof McpOAuthError && error.code === 'grant_refused'

export const notifyRefused = (id: string, label: string): void =>
  notifyRenderer({ engine: label, name: id, accountEmail: '', permanent: true })

/** A token as the server is handed it. */
export const heldToken = ({
  accessToken,
  expiresAt,
}: Pick<McpTokens, 'accessToken' | 'expiresAt'>) => ({
  access_token: accessToken,
  ...(expiresAt === undefined ? {} : { expires_at: new Date(expiresAt).toISOString() }),
})
