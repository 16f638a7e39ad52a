import { isCustomMcpId } from '../../../shared/custom-mcp'
import { isCustomMcpAvailable } from '../../server/app-secret'
import { listConnectionIds, writePart } from './custom-mcp-keychain'
import {
  heldToken,
  isGrantRefused,
  notifyRefused,
  startRefreshLoop,
  warn,
  withConnectionLock,
} from './custom-mcp-refresh'
import {
  type CustomMcpLoginFields,
  heldSummary,
  isConnectionMissing,
  listRecordIds,
  putHeld,
} from './custom-mcp-routes'
import {
  type CustomMcpLoginSettings,
  type CustomMcpSettings,
  customMcpFetch,
  forgetConnection,
  keptAccessToken,
  loginOf,
  readStoredSettings,
  readStoredTools,
  refreshedToken,
  revokeStoredGrant,
} from './custom-mcp-tokens'
import type { GuardedFetch } from './guarded-fetch'
import type { McpTokens } from './mcp-oauth'

/**
 * A server that has just started knows nothing of the added MCP servers. It is handed each one's
 * settings, its tools and a fresh token from the keychain.
 */
type HandOverOutcome = 'done' | 'retry' | 'unusable' | 'gone'

const RETRY_DELAYS_MS = [5000, 15_000, 60_000]
const RETRY_STEADY_MS = 5 * 60_000
/** No connection's id holds a colon. */
const LIST_RETRY_KEY = ':list'

const retries = new Map<string, NodeJS.Timeout>()

interface Run {
  readonly storeRoot: string
  readonly stillCurrent: () => boolean
  readonly fetchFn: GuardedFetch
}

/** Runs after each start of the server. Also clears up after connections whose record is gone. */
export async function syncCustomMcpConnections(
  storeRoot: string,
  stillCurrent: () => boolean,
  fetchFn = customMcpFetch(),
): Promise<void> {
  if (!isCustomMcpAvailable()) return
  for (const timer of retries.values()) clearTimeout(timer)
  retries.clear()
  await syncLists({ storeRoot, stillCurrent, fetchFn }, 0)
}

function retryLater(key: string, attempt: number, run: Run, again: () => Promise<void>): void {
  if (!run.stillCurrent()) return
  const timer = setTimeout(() => {
    retries.delete(key)
    if (run.stillCurrent() && isCustomMcpAvailable()) void again()
  }, RETRY_DELAYS_MS[attempt] ?? RETRY_STEADY_MS)
  timer.unref()
  retries.set(key, timer)
}

async function syncLists(run: Run, attempt: number): Promise<void> {
  let kept: readonly string[]
  let recorded: readonly string[]
  try {
    // In this order, a connection that is just being made has a record by now, if it has anything.
    kept = await listConnectionIds(run.storeRoot)
    recorded = (await listRecordIds()).filter(isCustomMcpId)
  } catch (error) {
    warn('custom_mcp_list_failed', error)
    retryLater(LIST_RETRY_KEY, attempt, run, () => syncLists(run, attempt + 1))
    return
  }
  for (const id of kept) {
    if (!run.stillCurrent()) return
    if (!recorded.includes(id)) await removeIfGone(run, id)
  }
  // Side by side: one slow login server must not keep the others waiting.
  if (run.stillCurrent()) await Promise.all(recorded.map((id) => handOver(run, id, 0)))
}

async function handOver(run: Run, id: string, attempt: number): Promise<void> {
  const { storeRoot, stillCurrent, fetchFn } = run
  const outcome = await handOverCustomConnection(storeRoot, id, stillCurrent, fetchFn)
  if (outcome === 'retry') retryLater(id, attempt, run, () => handOver(run, id, attempt + 1))
}

// --- What the server no longer has -----------------------------------------------------------

/** A list may skip a record that it could not read. Only a plain "missing" costs a login. */
async function removeIfGone({ storeRoot, fetchFn }: Run, id: string): Promise<void> {
  try {
    await heldSummary(id)
  } catch (error) {
    if (!isConnectionMissing(error)) return warn('custom_mcp_orphan_check_failed', error)
    await withConnectionLock(storeRoot, id, () => removeGoneConnection(storeRoot, id, fetchFn))
  }
}

/** A record can go without the app, and then nobody else has ended its login. */
async function removeGoneConnection(
  storeRoot: string,
  id: string,
  fetchFn: GuardedFetch,
): Promise<void> {
  await revokeStoredGrant(storeRoot, id, fetchFn).catch((error: unknown) =>
    warn('custom_mcp_revoke_failed', error),
  )
  await forgetConnection(storeRoot, id).catch((error: unknown) =>
    warn('custom_mcp_cleanup_failed', error),
  )
}

// --- What it is handed -----------------------------------------------------------------------

export const handOverCustomConnection = (
  storeRoot: string,
  id: string,
  stillCurrent: () => boolean,
  fetchFn: GuardedFetch,
): Promise<HandOverOutcome> =>
  withConnectionLock(storeRoot, id, async () => {
    try {
      return await handOverInTurn({ storeRoot, stillCurrent, fetchFn }, id)
    } catch (error) {
      if (!isConnectionMissing(error)) {
        warn('custom_mcp_hand_over_failed', error)
        return 'retry'
      }
      await removeGoneConnection(storeRoot, id, fetchFn)
      return 'gone'
    }
  })

async function handOverInTurn(run: Run, id: string): Promise<HandOverOutcome> {
  const { storeRoot, stillCurrent, fetchFn } = run
  const seenChanges = toolChanges(storeRoot, id)
  const settings = await readStoredSettings(storeRoot, id)
  const tools = await readStoredTools(storeRoot, id)
  if (!settings || !tools) return 'unusable'
  const login = loginOf(settings)
  const token = login ? await tokenFor(run, id, settings) : null
  if (!stillCurrent()) return 'done'
  await putHeld(id, {
    server_url: settings.serverUrl,
    label: settings.label,
    ...(login && loginFields(login)),
    // A switch since then sends its own list, and an older one must not overtake it.
    ...(toolChanges(storeRoot, id) === seenChanges && { allowed_tools: tools }),
    ...(token?.kind === 'token' && heldToken(token.tokens)),
    // The server then asks for a new login, which it must not do while a network is away.
    ...(token?.kind === 'refused' && { access_token: '' }),
  })
  if (token?.kind === 'token' && token.isRefreshed) {
    startRefreshLoop(storeRoot, id, token.tokens.expiresAt, fetchFn)
  }
  if (token?.kind === 'refused') notifyRefused(id, settings.label)
  return token?.kind === 'failed' ? 'retry' : 'done'
}

type TokenOutcome =
  | {
      readonly kind: 'token'
      readonly tokens: Pick<McpTokens, 'accessToken' | 'expiresAt'>
      readonly isRefreshed: boolean
    }
  /** Only the person can restore the login. */
  | { readonly kind: 'refused' }
  | { readonly kind: 'failed' }

async function tokenFor(
  { storeRoot, fetchFn }: Run,
  id: string,
  settings: CustomMcpSettings,
): Promise<TokenOutcome> {
  try {
    const fresh = await refreshedToken(storeRoot, id, settings, fetchFn)
    if (fresh) return { kind: 'token', tokens: fresh, isRefreshed: true }
  } catch (error) {
    warn('custom_mcp_refresh_failed', error)
    return { kind: isGrantRefused(error) ? 'refused' : 'failed' }
  }
  const kept = await keptAccessToken(storeRoot, id)
  return kept ? { kind: 'token', tokens: kept, isRefreshed: false } : { kind: 'refused' }
}

export const loginFields = ({
  resource,
  authorizationServer: { authorizationEndpoint, tokenEndpoint, revocationEndpoint },
  clientId,
}: Omit<CustomMcpLoginSettings, 'authMethod'>): CustomMcpLoginFields => ({
  resource,
  authorization_endpoint: authorizationEndpoint,
  token_endpoint: tokenEndpoint,
  ...(revocationEndpoint === undefined ? {} : { revocation_endpoint: revocationEndpoint }),
  client_id: clientId,
})

// --- Switching tools -------------------------------------------------------------------------

/** How often a connection's tools were switched. */
const changes = new Map<string, number>()
const keyOf = (storeRoot: string, id: string) => `${storeRoot}|${id}`
const toolChanges = (storeRoot: string, id: string) => changes.get(keyOf(storeRoot, id)) ?? 0
const countToolChange = (storeRoot: string, id: string) =>
  changes.set(keyOf(storeRoot, id), toolChanges(storeRoot, id) + 1)

/** Counted before and after, so that a hand-over which read meanwhile leaves the tools alone. */
export async function writeToolSwitch(
  storeRoot: string,
  id: string,
  tools: readonly string[],
): Promise<void> {
  countToolChange(storeRoot, id)
  try {
    await writePart(storeRoot, id, 'tools', JSON.stringify(tools))
  } finally {
    countToolChange(storeRoot, id)
  }
}
