import { isRecord, isString, isText, type JsonRecord, parseJson } from '../../../shared/json'
import { proxyFor } from '../../../node/proxy'
import {
  deleteConnection,
  deletePart,
  type McpPart,
  readPart,
  writePart,
} from './custom-mcp-keychain'
import { createGuardedFetch, type GuardedFetch } from './guarded-fetch'
import {
  AUTH_METHODS,
  type McpAuthMethod,
  type McpAuthorizationServer,
  type McpClient,
  type McpTokens,
  refreshTokens,
  revokeToken,
} from './mcp-oauth'

/** What the keychain's parts of a connection mean, and what is done with the tokens among them. */

/** The one way to a person's MCP servers and their login servers. It uses no proxy, and says so. */
export const customMcpFetch = (): GuardedFetch =>
  createGuardedFetch({ proxyConfigured: async ({ href }) => (await proxyFor(href)) !== null })

export interface CustomMcpLoginSettings {
  readonly resource: string
  readonly authorizationServer: McpAuthorizationServer
  readonly clientId: string
  readonly authMethod: McpAuthMethod
  readonly hasOfflineAccess?: true
}
/** A server without a login has an address and a name, and no more. */
export interface CustomMcpSettings extends Partial<CustomMcpLoginSettings> {
  readonly serverUrl: string
  readonly label: string
}

const readJson = async (storeRoot: string, id: string, part: McpPart): Promise<unknown> =>
  parseJson((await readPart(storeRoot, id, part)) ?? '')

export async function readStoredSettings(
  storeRoot: string,
  id: string,
): Promise<CustomMcpSettings | null> {
  const value = await readJson(storeRoot, id, 'settings')
  return isRecord(value) && isSettings(value) ? value : null
}

function isSettings(value: JsonRecord): value is JsonRecord & CustomMcpSettings {
  if (!isString(value['serverUrl']) || !isString(value['label'])) return false
  const server = value['authorizationServer']
  if (server === undefined) return true
  return (
    isRecord(server) &&
    [server['issuer'], server['authorizationEndpoint'], server['tokenEndpoint']].every(isString) &&
    ['undefined', 'string'].includes(typeof server['revocationEndpoint']) &&
    isString(value['resource']) &&
    isString(value['clientId']) &&
    AUTH_METHODS.some((method) => method === value['authMethod'])
  )
}

/** The login that settings name, whole or not at all. */
export function loginOf({
  resource,
  authorizationServer,
  clientId,
  authMethod,
}: CustomMcpSettings): CustomMcpLoginSettings | null {
  return resource === undefined || !authorizationServer || !clientId || !authMethod
    ? null
    : { resource, authorizationServer, clientId, authMethod }
}

export async function readStoredTools(
  storeRoot: string,
  id: string,
): Promise<readonly string[] | null> {
  const value = await readJson(storeRoot, id, 'tools')
  return Array.isArray(value) && value.every(isString) ? value : null
}

// --- Tokens ----------------------------------------------------------------------------------

/**
 * Refresh tokens that the keychain did not take. Each replaced one that is spent, so the connection
 * hangs on them until the keychain takes something again.
 */
const unsaved = new Map<string, string>()
const keyOf = (storeRoot: string, id: string) => `${storeRoot}|${id}`

const refreshTokenOf = async (storeRoot: string, id: string): Promise<string | null> =>
  unsaved.get(keyOf(storeRoot, id)) ?? readPart(storeRoot, id, 'refresh')

/** Puts the token of a new login, which may have none, in place of an earlier one. */
export async function storeRefreshToken(
  storeRoot: string,
  id: string,
  token: string | undefined,
): Promise<void> {
  const key = keyOf(storeRoot, id)
  if (token === undefined) await deletePart(storeRoot, id, 'refresh')
  else {
    unsaved.set(key, token)
    await writePart(storeRoot, id, 'refresh', token)
  }
  unsaved.delete(key)
}

/** A login that brings no refresh token lasts as long as its one token, which is then kept. */
export async function keepAccessWithoutRefresh(
  storeRoot: string,
  id: string,
  {
    accessToken,
    refreshToken,
    expiresAt = null,
  }: Omit<McpTokens, 'expiresAt'> & {
    readonly expiresAt?: number | null
  },
): Promise<void> {
  if (refreshToken !== undefined) return deletePart(storeRoot, id, 'access')
  await writePart(storeRoot, id, 'access', JSON.stringify({ accessToken, expiresAt }))
}

const MAX_DATE_MS = 8.64e15

/** The kept token, while it is good. */
export async function keptAccessToken(
  storeRoot: string,
  id: string,
  clock = Date.now,
): Promise<Pick<McpTokens, 'accessToken' | 'expiresAt'> | null> {
  const kept = await readJson(storeRoot, id, 'access')
  if (!isRecord(kept) || !isText(kept['accessToken'])) return null
  const { accessToken, expiresAt } = kept
  if (expiresAt === null) return { accessToken }
  const isGood =
    typeof expiresAt === 'number' && expiresAt > Math.max(0, clock()) && expiresAt <= MAX_DATE_MS
  return isGood ? { accessToken, expiresAt } : null
}

export async function storedClient(
  storeRoot: string,
  id: string,
  { clientId, authMethod, hasOfflineAccess }: CustomMcpSettings,
): Promise<McpClient | undefined> {
  if (!clientId || !authMethod) return undefined
  const clientSecret = await readPart(storeRoot, id, 'secret')
  return {
    clientId,
    authMethod,
    ...(clientSecret && { clientSecret }),
    ...(hasOfflineAccess && { hasOfflineAccess }),
  }
}

/**
 * Fresh tokens, or null where there is no login to refresh. Call it under the connection's lock: a
 * login server may hand out a new refresh token each time, and it is stored before anything else.
 */
export async function refreshedToken(
  storeRoot: string,
  id: string,
  settings: CustomMcpSettings,
  fetchFn: GuardedFetch,
): Promise<McpTokens | null> {
  const login = loginOf(settings)
  const refreshToken = login && (await refreshTokenOf(storeRoot, id))
  const client = refreshToken && (await storedClient(storeRoot, id, settings))
  if (!login || !refreshToken || !client) return null
  const { authorizationServer, resource } = login
  const tokens = await refreshTokens(
    authorizationServer,
    client,
    { refreshToken, resource },
    fetchFn,
  )
  const next = tokens.refreshToken ?? refreshToken
  if (next !== refreshToken || unsaved.has(keyOf(storeRoot, id))) {
    await storeRefreshToken(storeRoot, id, next)
  }
  return tokens
}

/** Ends a stored login at its server. True once that has confirmed it. */
export async function revokeStoredGrant(
  storeRoot: string,
  id: string,
  fetchFn: GuardedFetch,
): Promise<boolean> {
  const settings = await readStoredSettings(storeRoot, id)
  const client = settings && (await storedClient(storeRoot, id, settings))
  if (!settings?.authorizationServer || !client) return false
  const token = await storedToken(storeRoot, id)
  return token !== null && revokeToken(settings.authorizationServer, client, token, fetchFn)
}

async function storedToken(storeRoot: string, id: string) {
  const refresh = await refreshTokenOf(storeRoot, id)
  if (refresh !== null) return { token: refresh, hint: 'refresh_token' } as const
  // An old token may live on at the server, so its time does not matter here.
  const kept = await readJson(storeRoot, id, 'access')
  return isRecord(kept) && isText(kept['accessToken'])
    ? ({ token: kept['accessToken'], hint: 'access_token' } as const)
    : null
}

/** Leaves nothing of a connection on this machine. Throws while something of it remains. */
export async function forgetConnection(storeRoot: string, id: string): Promise<void> {
  await deleteConnection(storeRoot, id)
  unsaved.delete(keyOf(storeRoot, id))
}
