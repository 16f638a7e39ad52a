import { diagnostic, type DiagnosticLevel } from '../../../shared/diagnostics'
import type { ConnectionAccount } from '../../../shared/ipc-records'
import { isOAuthEngine } from '../../keychain/connector-clients'
import { isAppSecretProtected } from '../../server/app-secret'
import { activeStoreRoot } from '../../server/server-state'
import { openQueues } from '../../../shared/queues'
import { notifyRenderer } from '../notify-renderer'
import { askServer, connectionPath } from '../server-requests'
import { clientPath, readClient } from './connector-spec'
import { type Grant, grants, keyOf } from './grants'
import { type Renewed, renewTokens, type SendSecret } from './refresh-request'

/**
 * Keeps the access tokens of connected accounts fresh while the app runs. The local server works with
 * them; what renews them never leaves this process.
 */
const REFRESH_INTERVAL_MS = 300_000
/** The network wakes a little later than the machine. */
const AFTER_SLEEP_MS = 5000
const PRE_REFRESH_WINDOW_MS = 1_800_000
/** Failures in a row before the person hears of it. */
const FAILURE_NOTIFY_THRESHOLD = 3
/** A keychain can read as empty for a while after the machine wakes. */
const MISSING_REFRESH_TOKEN_THRESHOLD = 3

/** On whose data the server works. Null: there is none that may get tokens. */
export const servedStore = (): string | null => (isAppSecretProtected() ? activeStoreRoot() : null)

/** What a loop reaches beyond itself. */
export interface RefreshWorld {
  readonly ask: typeof askServer
  readonly servedStore: typeof servedStore
  readonly grants: typeof grants
  readonly send?: SendSecret
  readonly notify: typeof notifyRenderer
}
const world: RefreshWorld = {
  ask: askServer,
  servedStore,
  grants,
  notify: notifyRenderer,
}

export interface RefreshedConnection extends ConnectionAccount {
  /** As ISO 8601. */
  readonly expiresAt: string
  readonly tokenUrl: string
  readonly tokenAuthStyle?: string
  /** There may be none, and then the connection lasts as long as its access token. */
  readonly refreshTokenOptional?: boolean
}

interface Loop {
  readonly connection: RefreshedConnection
  readonly world: RefreshWorld
  /** The data that the connection belongs to. No other account's server gets its tokens. */
  readonly store: string | null
  readonly timer: NodeJS.Timeout
  expiresAt: number
  /** When that was noted. A clock that shows less was set back since, and the expiry is too late by as much. */
  notedAt: number
  failures: number
  hasNotified: boolean
  missingTokens: number
  /** When the last of them was missed. */
  missedAt: number
}

export interface FreshToken {
  readonly access_token: string
  readonly expires_at: string
}

const loops = new Map<string, Loop>()
/** Accounts that are being disconnected: nothing may bring their tokens back. */
export const revokedConnections = new Set<string>()

const log = (level: DiagnosticLevel, event: string, ...values: readonly unknown[]) =>
  diagnostic('main.token-refresh', level, event, ...values)

// --- Loops -----------------------------------------------------------------------------------

/** One account has one loop; the connection that was started last gets its tokens. */
export function startRefreshLoop(connection: RefreshedConnection, outside = world): void {
  const { engine, accountEmail } = connection
  const key = keyOf(engine, accountEmail)
  stopRefreshLoop(engine, accountEmail)
  revokedConnections.delete(key)
  const timer = setInterval(tick, REFRESH_INTERVAL_MS, key)
  timer.unref()
  loops.set(key, {
    connection,
    world: outside,
    store: outside.servedStore(),
    timer,
    expiresAt: Date.parse(connection.expiresAt) || 0,
    notedAt: Date.now(),
    failures: 0,
    hasNotified: false,
    missingTokens: 0,
    missedAt: 0,
  })
  log('INFO', 'token_refresh_loop_started_expires_refresh_in_min')
  tick(key)
}

/** A renewal under way ends by itself. */
export function stopRefreshLoop(engine: string, accountEmail: string): void {
  const key = keyOf(engine, accountEmail)
  clearInterval(loops.get(key)?.timer)
  loops.delete(key)
}

export function stopAllRefreshLoops(): void {
  for (const { timer } of loops.values()) clearInterval(timer)
  loops.clear()
}

/** After a change of account: its connections have their own loops. */
export function stopForeignRefreshLoops(): void {
  for (const [key, loop] of loops) if (!isServed(loop)) stop(key, loop)
}

export const hasRefreshLoop = (engine: string, accountEmail: string): boolean =>
  loops.has(keyOf(engine, accountEmail))

/** Timers stand still while the machine sleeps, and tokens run out. */
export function refreshAfterSleep(): void {
  setTimeout(() => {
    for (const key of loops.keys()) tick(key)
  }, AFTER_SLEEP_MS).unref()
}

function tick(key: string): void {
  renewals
    .take(key, async () => {
      const loop = loops.get(key)
      if (!loop) return
      if (revokedConnections.has(key)) return stop(key, loop)
      log('INFO', 'token_refresh_tick_window_in_min')
      const now = Date.now()
      const isDue = now >= loop.expiresAt - PRE_REFRESH_WINDOW_MS
      if (isDue || now < loop.notedAt) await refresh(key, loop)
    })
    .catch((error: unknown) => log('ERROR', 'token_refresh_tick_failed', error))
}

/** Whatever the expiry says. Null when no token could be had. */
export function refreshAccessTokenNow(
  engine: string,
  accountEmail: string,
): Promise<FreshToken | null> {
  const key = keyOf(engine, accountEmail)
  return renewals.take(key, async () => {
    const loop = loops.get(key)
    return loop && !revokedConnections.has(key) ? refresh(key, loop) : null
  })
}

/** Only the loop that asks: a new sign-in may have started another one meanwhile. */
function stop(key: string, loop: Loop): void {
  clearInterval(loop.timer)
  if (loops.get(key) === loop) loops.delete(key)
}

// --- One at a time ---------------------------------------------------------------------------

/** Renewals of an account wait for each other: a token that is redeemed twice costs the whole grant. */
const renewals = openQueues()

/** For a change of the account's grant: no renewal begins before it has ended. */
export const betweenRefreshes = <T>(
  engine: string,
  accountEmail: string,
  step: () => Promise<T>,
): Promise<T> => renewals.take(keyOf(engine, accountEmail), step)

/** Resolves when no renewal of the account is under way. */
export const refreshesSettled = (engine: string, accountEmail: string): Promise<void> =>
  renewals.ended(keyOf(engine, accountEmail))

// --- One renewal -----------------------------------------------------------------------------

/** A token is redeemed only when its successor can be delivered. */
async function refresh(key: string, loop: Loop): Promise<FreshToken | null> {
  const { connection, world: outside } = loop
  const { engine, accountEmail } = connection
  if (!isServed(loop)) {
    log('INFO', 'token_refresh_skipped_no_trusted_server')
    return null
  }
  const client = await clientOf(engine, outside)
  if (!client) return null
  try {
    const grant = await outside.grants.read(engine, accountEmail)
    if (!grant) return await withoutGrant(key, loop)
    loop.missingTokens = 0
    const { tokenUrl, tokenAuthStyle } = connection
    const renewal = { tokenUrl, tokenAuthStyle, refreshToken: grant.token, client }
    const renewed = await renewTokens(renewal, outside.send)
    return await take(key, loop, grant, renewed)
  } catch (error) {
    countFailure(loop, error)
    return null
  }
}

const isServed = ({ store, world: outside }: Loop): boolean =>
  store !== null && outside.servedStore() === store

async function clientOf(engine: string, { ask }: RefreshWorld) {
  if (!isOAuthEngine(engine)) {
    log('ERROR', 'token_refresh_no_credentials_configured_for_engine')
    return null
  }
  try {
    const response = await ask(clientPath(engine))
    if (response.ok) return await readClient(response)
    log('ERROR', 'token_refresh_credentials_endpoint_returned_for', { status: response.status })
  } catch (error) {
    log('ERROR', 'token_refresh_failed_to_fetch_credentials_for', error)
  }
  return null
}

/** Only where there may be none has the connection come to its end: a keychain can read as empty for a while. */
async function withoutGrant(key: string, loop: Loop): Promise<null> {
  log('ERROR', 'token_refresh_no_refresh_token_in_keychain_for')
  const now = Date.now()
  if (!loop.connection.refreshTokenOptional || now < loop.expiresAt) return null
  // A server that has just started is given tokens at once, and again a few seconds later.
  if (Math.abs(now - loop.missedAt) < REFRESH_INTERVAL_MS / 2) return null
  loop.missedAt = now
  loop.missingTokens += 1
  if (loop.missingTokens < MISSING_REFRESH_TOKEN_THRESHOLD) return null
  await endConnection(key, loop)
  return null
}

async function take(
  key: string,
  loop: Loop,
  grant: Grant,
  renewed: Renewed,
): Promise<FreshToken | null> {
  const { engine, accountEmail } = loop.connection
  if (renewed.kind === 'refused') {
    // A sign-in meanwhile has its own grant, of which this says nothing.
    if (grant.isCurrent()) await endConnection(key, loop)
    return null
  }
  // First of all: the one before is spent. A disconnect that waits for this needs it, too.
  if (renewed.refreshToken) {
    await loop.world.grants.renew(engine, accountEmail, grant, renewed.refreshToken)
  }
  if (revokedConnections.has(key) || !grant.isCurrent()) return null
  const fresh = {
    access_token: renewed.accessToken,
    expires_at: new Date(renewed.expiresAt).toISOString(),
  }
  await deliver(loop, fresh)
  // Not before it has arrived: else the server would work with the old one until it runs out.
  for (const current of [loop, loops.get(key)]) {
    if (!current) continue
    current.expiresAt = renewed.expiresAt
    current.notedAt = Date.now()
    current.failures = 0
    current.hasNotified = false
  }
  log('INFO', 'token_refresh_refreshed_new_expiry')
  return fresh
}

/** A connection that is gone needs nothing more. */
async function deliver(loop: Loop, body: FreshToken | { readonly status: string }): Promise<void> {
  // Another account's server may run by now, with a connection of the same name.
  if (!isServed(loop)) throw new Error('The server does not take tokens now')
  const { engine, name } = loop.connection
  const path = `${connectionPath(engine, name)}/token`
  const response = await loop.world.ask(path, { method: 'PATCH', body, withAppSecret: true })
  if (response.ok || response.status === 404) return
  throw Object.assign(new Error('The server refused the token'), { status: response.status })
}

/** Only a new sign-in helps. */
async function endConnection(key: string, loop: Loop): Promise<void> {
  await deliver(loop, { status: 'needs_reconnect' })
  notify(loop, true)
  stop(key, loop)
}

function countFailure(loop: Loop, error: unknown): void {
  loop.failures += 1
  log('ERROR', 'token_refresh_refresh_failed_for_attempt', { count: loop.failures }, error)
  if (loop.failures < FAILURE_NOTIFY_THRESHOLD || loop.hasNotified) return
  loop.hasNotified = true
  notify(loop, false)
}

function notify({ connection, world: outside }: Loop, permanent: boolean): void {
  const { engine, name, accountEmail } = connection
  outside.notify({ engine, name, accountEmail, permanent })
}
