/*
 * Turns a typed address into a stored connection: it checks the request, the keychain and the
 * address, lets the person log in, stores record, settings and secrets, and then switches on the
 * tools that only read. Each connect remembers its attempt number and the server run it began in,
 * and compares both again after the login. A login that cannot be stored is revoked, and a
 * half-made connection is undone.
 */
import type { Requests } from '../../../shared/ipc-channels'
import { appSecretGeneration, isCustomMcpAvailable } from '../../server/app-secret'
import { activeStoreRoot } from '../../server/server-state'
import { loginFields, writeToolSwitch } from './custom-mcp-held'
import { checkKeychain, deletePart, writePart } from './custom-mcp-keychain'
import {
  CANCELLED,
  type CustomMcpConnectDeps,
  type CustomMcpLogin,
  defaultDeps,
  logIn,
  revokeUnstored,
} from './custom-mcp-login'
import { heldToken, startRefreshLoop, warn } from './custom-mcp-refresh'
import { isToolName, parseConnectRequest } from './custom-mcp-requests'
import { failure, refusal, SERVER_CHANGED, UNAVAILABLE } from './custom-mcp-result'
import {
  checkServerUrl,
  createConnection,
  deleteRecord,
  listTools,
  putAllowedTools,
  putHeld,
} from './custom-mcp-routes'
import {
  type CustomMcpSettings,
  forgetConnection,
  keepAccessWithoutRefresh,
  storeRefreshToken,
} from './custom-mcp-tokens'

/** Adds an MCP server that a person names by its address. */
type Connected = ReturnType<Requests['connections:custom-mcp-connect']>

/**
 * Each connect takes the next number, and a cancel marks all numbers so far. After three connects
 * a cancel sets `cancelledUpTo` to 3, so 1 to 3 end and a fourth runs on.
 */
let attempts = 0
let cancelledUpTo = 0

/** Ends every connect that runs now, also one whose browser has not opened yet. */
export function cancelCustomMcpConnects(): void {
  cancelledUpTo = attempts
}

export async function connectCustomMcp(
  options: unknown,
  deps: CustomMcpConnectDeps = defaultDeps(),
): Promise<Connected> {
  const request = parseConnectRequest(options)
  if (typeof request === 'string') return refusal('invalid_request', request)
  const storeRoot = activeStoreRoot()
  const run = appSecretGeneration()
  if (!isCustomMcpAvailable() || storeRoot === null) return UNAVAILABLE
  // This has to come before the first `await`, or a cancel right after the call would miss this
  // attempt.
  attempts += 1
  const attempt = attempts
  const isCancelled = () => attempt <= cancelledUpTo
  const isSameRun = () =>
    isCustomMcpAvailable() && activeStoreRoot() === storeRoot && appSecretGeneration() === run

  // Holds a login only while it is not stored, so that the catch can revoke it. After `store` it
  // is null again, and a later error leaves the login alone.
  let unstored: CustomMcpLogin | null = null
  try {
    await checkKeychain()
    const serverUrl = await checkServerUrl(request.url)
    if (!URL.canParse(request.url) || new URL(request.url).href !== serverUrl) {
      return refusal('invalid_url', 'The server URL is not in a form that can be used.')
    }
    if (isCancelled()) return CANCELLED
    const login = await logIn(serverUrl, { ...request, isCancelled }, deps)
    if (login && 'ok' in login) return login
    unstored = login
    // Nothing has been stored yet, so giving the login back is enough here.
    if (isCancelled() || !isSameRun()) {
      if (login) await revokeUnstored(login, deps.fetchFn)
      return isCancelled() ? CANCELLED : SERVER_CHANGED
    }
    const connection = { storeRoot, id: deps.newId(), label: request.label, serverUrl }
    await store(connection, login, deps)
    unstored = null
    const { id, label } = connection
    return { ok: true, id, label, serverUrl, ...(await switchOnReadOnlyTools(storeRoot, id)) }
  } catch (error) {
    if (unstored) await revokeUnstored(unstored, deps.fetchFn)
    return failure(error)
  }
}

interface NewConnection {
  readonly storeRoot: string
  readonly id: string
  readonly label: string
  readonly serverUrl: string
}

/** All of it, or nothing. */
async function store(
  connection: NewConnection,
  login: CustomMcpLogin | null,
  deps: CustomMcpConnectDeps,
): Promise<void> {
  const { storeRoot, id, label, serverUrl } = connection
  const client = login && { ...login, clientId: login.client.clientId }
  try {
    // The record comes first. A sync after a server start takes keychain parts without a record
    // for leftovers and would remove them, with the login.
    await createConnection({ id, label, server_url: serverUrl, ...(client && loginFields(client)) })
    await writeSettings(storeRoot, id, { serverUrl, label }, login)
    // A hand-over needs a tool list as well as settings, so an empty one stands here until the
    // read-only tools are known.
    await writePart(storeRoot, id, 'tools', '[]')
    if (!login) return
    await writeLogin(storeRoot, id, login)
    await putHeld(id, heldToken(login.tokens))
    if (login.tokens.refreshToken) {
      startRefreshLoop(storeRoot, id, login.tokens.expiresAt, deps.fetchFn)
    }
  } catch (error) {
    await undo(storeRoot, id)
    throw error
  }
}

async function undo(storeRoot: string, id: string): Promise<void> {
  // Both steps catch their own errors, so the record is deleted even when the keychain fails, and
  // `store` can still throw the first error.
  await forgetConnection(storeRoot, id).catch((error: unknown) =>
    warn('custom_mcp_undo_keychain_failed', error),
  )
  await deleteRecord(id).catch((error: unknown) => warn('custom_mcp_undo_record_failed', error))
}

/** Keeps what is no secret of a connection, with the login that it has now. */
export async function writeSettings(
  storeRoot: string,
  id: string,
  { serverUrl, label }: Pick<CustomMcpSettings, 'serverUrl' | 'label'>,
  login: CustomMcpLogin | null,
): Promise<void> {
  const settings: CustomMcpSettings = {
    serverUrl,
    label,
    ...(login && {
      resource: login.resource,
      authorizationServer: login.authorizationServer,
      clientId: login.client.clientId,
      authMethod: login.client.authMethod,
      ...(login.client.hasOfflineAccess && { hasOfflineAccess: true }),
    }),
  }
  await writePart(storeRoot, id, 'settings', JSON.stringify(settings))
}

/** Puts the secrets of a login in the place of those of an earlier one. */
export async function writeLogin(
  storeRoot: string,
  id: string,
  { client, tokens }: CustomMcpLogin,
): Promise<void> {
  // At a new login without a secret, the one from an earlier client would otherwise stay beside
  // the new client ID.
  if (client.clientSecret) await writePart(storeRoot, id, 'secret', client.clientSecret)
  else await deletePart(storeRoot, id, 'secret')
  await storeRefreshToken(storeRoot, id, tokens.refreshToken)
  await keepAccessWithoutRefresh(storeRoot, id, tokens)
}

/** What only reads may be used at once. The connection stands, whether this works or not. */
async function switchOnReadOnlyTools(storeRoot: string, id: string) {
  try {
    const tools = (await listTools(id)).filter(({ readOnly }) => readOnly)
    const names = tools.map(({ name }) => name).filter(isToolName)
    await switchTools(storeRoot, id, names, [])
    return { toolsOn: names.length, toolsUnavailable: false }
  } catch (error) {
    warn('custom_mcp_tools_not_switched_on', error)
    return { toolsOn: 0, toolsUnavailable: true }
  }
}

/** Where the server does not take the new list, the next start hands over the one before. */
export async function switchTools(
  storeRoot: string,
  id: string,
  names: readonly string[],
  before: readonly string[],
): Promise<void> {
  // The keychain goes first and is set back if the server refuses. The counting in
  // `writeToolSwitch` keeps a hand-over that runs meanwhile from sending its older list over this
  // one.
  await writeToolSwitch(storeRoot, id, names)
  try {
    await putAllowedTools(id, names)
  } catch (error) {
    await writeToolSwitch(storeRoot, id, before)
    throw error
  }
}
