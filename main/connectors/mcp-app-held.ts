/*
 * Gives the local server the access tokens and access modes of connections whose method is "mcp".
 * A sync lists the connections, then for each one settles the mode, renews the token and sends
 * both in one PUT; a sign-in sends its new token the same way. Whatever fails is tried again by
 * timers kept in one shared map, which the next sync clears. Work begun for an earlier server
 * start stops at the generation checks.
 */
import { CUSTOM_MCP_ENGINE } from '../../shared/custom-mcp'
import { diagnostic } from '../../shared/diagnostics'
import type { AccessMode } from '../../shared/ipc-records'
import { isText, type JsonRecord } from '../../shared/json'
import { appSecretGeneration } from '../server/app-secret'
import { latestNow, modeOf, type ModesWorld, modesWorld } from './access-modes'
import { readBuiltInMethod } from './oauth/connector-spec'
import { fieldsOf, listConnections } from './oauth/resume-refresh'
import {
  type FreshToken,
  hasRefreshLoop,
  refreshAccessTokenNow,
  startRefreshLoop,
} from './oauth/token-refresh'
import { connectionPath, recordIn } from './server-requests'

/**
 * Connections to a service's own tool server. The local server holds their tokens, and what their
 * tools may do, in memory alone: it gets both after each start.
 */
const RETRY_DELAYS_MS = [5000, 15_000, 60_000] as const
/**
 * Used from the fourth retry on: the waits are 5, 15 and 60 seconds, then 5 minutes each time.
 */
const RETRY_STEADY_MS = 300_000

const warn = (event: string, ...values: readonly unknown[]) =>
  diagnostic('main.mcp-app-held', 'WARNING', event, ...values)

/**
 * What this code needs from outside, passed as a parameter so that tests can replace it.
 */
export interface HeldWorld extends ModesWorld {
  readonly generation: typeof appSecretGeneration
  readonly hasLoop: typeof hasRefreshLoop
  readonly startLoop: typeof startRefreshLoop
  readonly refreshNow: typeof refreshAccessTokenNow
}
const world: HeldWorld = {
  ...modesWorld,
  generation: appSecretGeneration,
  hasLoop: hasRefreshLoop,
  startLoop: startRefreshLoop,
  refreshNow: refreshAccessTokenNow,
}

// --- Handing over ----------------------------------------------------------------------------

/** Right after a sign-in, with the token that it brought. */
export async function handOverAfterConnect(
  engine: string,
  name: string,
  accessToken: string,
  expiresAt: string,
  outside = world,
): Promise<void> {
  const store = outside.servedStore()
  if (store === null) return
  // Taken before the keychain is read, so that a change made during that wait is noticed too.
  const isLatest = latestNow(store, engine, name)
  const mode = await modeOf(store, engine, name, { modes: outside.modes })
  const token = { access_token: accessToken, expires_at: expiresAt }
  await put(engine, name, { token, mode: () => (isLatest() ? mode : null) }, outside)
}

/** The mode is asked for at the moment of sending: a change since then sends its own. */
async function put(
  engine: string,
  name: string,
  held: { readonly token: FreshToken | null; readonly mode: () => AccessMode | null },
  { ask }: HeldWorld,
): Promise<boolean> {
  // Null drops the field from the body instead of sending null, and the PATCH that follows the
  // person's change carries the mode.
  const mode = held.mode()
  const body = { ...held.token, ...(mode && { access_mode: mode }) }
  // With neither token nor mode there is nothing to send, which counts as success and so causes no
  // retry by itself.
  if (Object.keys(body).length === 0) return true
  const path = `${connectionPath(engine, name)}/app-held`
  const response = await ask(path, { method: 'PUT', body, withAppSecret: true })
  if (!response.ok) warn('mcp_app_held_put_failed', { status: response.status })
  return response.ok
}

interface Run {
  readonly store: string
  /** False once the server has started again. */
  readonly isCurrent: () => boolean
  readonly isMigrated: boolean
  readonly outside: HeldWorld
}
/**
 * The result of one hand-over: "gone" means nothing is left to do here, "retry" asks for another
 * attempt.
 */
interface HandedOver {
  readonly outcome: 'done' | 'retry' | 'gone'
  readonly isModeKept: boolean
  /** A retry for the mode alone needs no other one. */
  readonly hasToken?: boolean
}

async function handOver(
  engine: string,
  name: string,
  run: Run,
  hasToken = false,
): Promise<HandedOver> {
  const { store, outside } = run
  // A connection that isn't handed over counts as having its mode kept, or it would hold back the
  // migration marker for the whole store.
  const gone = { outcome: 'gone', isModeKept: true } as const
  if (engine === CUSTOM_MCP_ENGINE) return gone
  try {
    const response = await outside.ask(connectionPath(engine, name))
    if (response.status === 404) return gone
    if (!response.ok) return { outcome: 'retry', isModeKept: false }
    const detail = await recordIn(response)
    if (detail['method'] !== 'mcp') return gone
    const fields = fieldsOf(detail)
    const isLatest = latestNow(store, engine, name)
    // The server's own record of the mode is considered only before migration, and modeOf uses it
    // only if the keychain has none.
    const fallback = run.isMigrated ? undefined : fields['_access_mode']
    const mode = await modeOf(store, engine, name, { fallback, modes: outside.modes })
    const token = hasToken ? null : await tokenFor(engine, name, fields, outside)
    // Renewing the token may have taken long; a newer start has its own sync, so this one sends
    // nothing.
    if (!run.isCurrent()) return gone
    const held = {
      token: token === 'failed' ? null : token,
      mode: () => (isLatest() ? mode : null),
    }
    const isSent = await put(engine, name, held, outside)
    // A mode that was read but withheld because of a newer change still counts as done. An
    // unreadable mode or a failed token asks for a retry.
    const isDone = isSent && mode !== null && token !== 'failed'
    return {
      outcome: isDone ? 'done' : 'retry',
      isModeKept: mode !== null,
      hasToken: isSent && token !== 'failed',
    }
  } catch (error) {
    warn('mcp_app_held_sync_failed_for_connection', error)
    return { outcome: 'retry', isModeKept: false }
  }
}

/** Null: the connection can have none now. */
async function tokenFor(
  engine: string,
  name: string,
  { status, account_email: accountEmail, expires_at: expiresAt }: JsonRecord,
  outside: HeldWorld,
): Promise<FreshToken | 'failed' | null> {
  // Neither case would be helped by a retry, so the answer is null and not 'failed': the mode can
  // still be sent alone.
  if (status === 'needs_reconnect' || !isText(accountEmail)) return null
  if (!outside.hasLoop(engine, accountEmail)) {
    const method = await readBuiltInMethod(engine, outside.ask).catch(() => null)
    if (!method) return 'failed'
    const { token_url: tokenUrl, supports_refresh: refreshes, ...oauth } = method.oauth
    if (!tokenUrl || refreshes === false) return null
    // Without a known expiry the current time stands in, so the token is taken as already due.
    outside.startLoop({
      engine,
      name,
      accountEmail,
      expiresAt: isText(expiresAt) ? expiresAt : new Date().toISOString(),
      tokenUrl,
      tokenAuthStyle: oauth.token_auth_style,
      refreshTokenOptional: oauth.refresh_token_optional === true,
    })
  }
  return (await outside.refreshNow(engine, accountEmail)) ?? 'failed'
}

// --- After each start of the server ----------------------------------------------------------

/** Stands for the list itself among the connections, whose names hold a colon. */
const LIST = '__list__'
/**
 * Pending timers, by engine and name or by LIST, so that a new sync can cancel them all.
 */
const retries = new Map<string, NodeJS.Timeout>()

export async function syncAppHeldMcpConnections(outside = world): Promise<void> {
  const store = outside.servedStore()
  if (store === null) return
  // The full sync below covers everything that these retries were waiting for.
  for (const timer of retries.values()) clearTimeout(timer)
  retries.clear()
  const generation = outside.generation()
  const isCurrent = () => outside.generation() === generation
  await handOverAll({ store, isCurrent, outside }, 0)
}

async function handOverAll(run: Omit<Run, 'isMigrated'>, attempt: number): Promise<void> {
  const { store, isCurrent, outside } = run
  // Unless the keychain says that it is still needed, the vault's own file has no say.
  const marker = await outside.modes.isMigrated(store).catch((error: unknown) => {
    warn('mcp_app_held_migration_marker_unreadable', error)
    return null
  })
  // Only a clear false opens the way for the old record: an unreadable marker (null) counts as
  // migrated, so a locked keychain can't let that record raise rights.
  const full = { ...run, isMigrated: marker !== false }
  let connections: Awaited<ReturnType<typeof listConnections>>
  try {
    connections = await listConnections(outside.ask)
  } catch (error) {
    warn('mcp_app_held_list_failed', error)
    retryLater(LIST, attempt, isCurrent, () => handOverAll(run, attempt + 1))
    return
  }
  try {
    let areModesKept = true
    for (const { engine, name } of connections) {
      // Connections are handled one after another, so a restart midway ends the loop before the
      // next one.
      if (!isCurrent()) return
      const result = await handOver(engine, name, full)
      areModesKept &&= result.isModeKept
      retryConnection(engine, name, full, result, 0)
    }
    // The marker is set only when every mode has been kept; set too early, it would shut out the
    // old record for a connection still waiting.
    const isFirst = marker === false && attempt === 0
    if (isFirst && areModesKept && isCurrent()) await outside.modes.markMigrated(store)
  } catch (error) {
    warn('mcp_app_held_sync_failed', error)
  }
}

function retryConnection(
  engine: string,
  name: string,
  run: Run,
  { outcome, hasToken }: HandedOver,
  attempt: number,
): void {
  if (outcome !== 'retry') return
  // Carries hasToken into the next attempt: if the token arrived but the mode was unreadable, the
  // retry sends the mode without renewing the token. Each failure raises the attempt and with it
  // the delay.
  retryLater(`${engine}:${name}`, attempt, run.isCurrent, async () => {
    retryConnection(engine, name, run, await handOver(engine, name, run, hasToken), attempt + 1)
  })
}

function retryLater(
  key: string,
  attempt: number,
  isCurrent: () => boolean,
  step: () => Promise<void>,
): void {
  if (!isCurrent()) return
  const timer = setTimeout(() => {
    // Removed before the step runs, since the step may store a new timer under the same key.
    retries.delete(key)
    if (isCurrent()) void step()
  }, RETRY_DELAYS_MS[attempt] ?? RETRY_STEADY_MS)
  // A waiting retry alone doesn't keep the process alive.
  timer.unref()
  retries.set(key, timer)
}
