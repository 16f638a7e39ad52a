import { CUSTOM_MCP_ENGINE } from '../../shared/custom-mcp'
import { diagnostic } from '../../shared/diagnostics'
import type { AccessMode, AccessModeResult } from '../../shared/ipc-records'
import { isText } from '../../shared/json'
import {
  deleteMcpAccessMode,
  getMcpAccessMode,
  isMcpAccessModeMigrated,
  markMcpAccessModeMigrated,
  setMcpAccessMode,
} from '../keychain/keychain-service'
import { servedStore } from './oauth/token-refresh'
import { askServer, connectionPath, recordIn } from './server-requests'

/**
 * What the tools of a connection may do. The keychain decides: code of the agent could write the
 * server's own files, and so raise its rights.
 */
export interface AccessModes {
  readonly get: typeof getMcpAccessMode
  readonly set: typeof setMcpAccessMode
  readonly remove: typeof deleteMcpAccessMode
  readonly isMigrated: typeof isMcpAccessModeMigrated
  readonly markMigrated: typeof markMcpAccessModeMigrated
}
export interface ModesWorld {
  readonly ask: typeof askServer
  readonly servedStore: typeof servedStore
  readonly modes: AccessModes
}
export const modesWorld: ModesWorld = {
  ask: askServer,
  servedStore,
  modes: {
    get: getMcpAccessMode,
    set: setMcpAccessMode,
    remove: deleteMcpAccessMode,
    isMigrated: isMcpAccessModeMigrated,
    markMigrated: markMcpAccessModeMigrated,
  },
}

const warn = (event: string, error: unknown) =>
  diagnostic('main.mcp-app-held', 'WARNING', event, error)

export const isAccessMode = (value: unknown): value is AccessMode =>
  value === 'read' || value === 'write' || value === 'none'

/** How often the person has changed a connection's mode, so that nothing older is sent after it. */
const changes = new Map<string, number>()
const changeKey = (store: string, engine: string, name: string) => `${store}|${engine}:${name}`

/** Null where the keychain cannot say: what it doesn't hold is never handed over. */
export async function modeOf(
  store: string,
  engine: string,
  name: string,
  { fallback, modes }: { readonly fallback?: unknown; readonly modes: AccessModes },
): Promise<AccessMode | null> {
  try {
    const stored = await modes.get(store, engine, name)
    if (isAccessMode(stored)) return stored
    const mode = isAccessMode(fallback) ? fallback : 'read'
    await modes.set(store, engine, name, mode)
    return mode
  } catch (error) {
    warn('mcp_app_held_keychain_access_mode_failed', error)
    return null
  }
}

/** A later connection of that name begins anew. */
export async function forgetAccessMode(
  engine: string,
  name: string,
  outside = modesWorld,
): Promise<void> {
  const store = outside.servedStore()
  if (store !== null) await outside.modes.remove(store, engine, name)
}

/** The keychain first: a server that starts meanwhile gets the new mode. */
export async function setConnectionAccessMode(
  engine: string,
  name: string,
  mode: AccessMode,
  outside = modesWorld,
): Promise<AccessModeResult> {
  if (engine === CUSTOM_MCP_ENGINE) {
    return { ok: false, reason: 'Custom MCP servers switch tools one by one.' }
  }
  const store = outside.servedStore()
  if (store === null) return { ok: false, reason: 'The backend is not running.' }
  const key = changeKey(store, engine, name)
  changes.set(key, (changes.get(key) ?? 0) + 1)
  const previous = await outside.modes.get(store, engine, name).catch(() => null)
  await outside.modes.set(store, engine, name, mode)
  const path = `${connectionPath(engine, name)}/access-mode`
  const body = { access_mode: mode }
  const response = await outside
    .ask(path, { method: 'PATCH', body, withAppSecret: true })
    .catch((error: unknown) => warn('mcp_app_held_access_mode_request_failed', error))
  if (response?.ok) return { ok: true, access_mode: mode }
  if (isAccessMode(previous)) await outside.modes.set(store, engine, name, previous)
  else await outside.modes.remove(store, engine, name)
  if (!response) return { ok: false, reason: 'Could not change tool access.' }
  const { detail } = await recordIn(response)
  const { status } = response
  return {
    ok: false,
    status,
    reason: isText(detail) ? detail : `Could not change tool access (${status}).`,
  }
}

/** Answers whether the person has changed the mode since. */
export function latestNow(store: string, engine: string, name: string): () => boolean {
  const key = changeKey(store, engine, name)
  const seen = changes.get(key)
  return () => changes.get(key) === seen
}
