/*
 * Answers a person's requests about an added MCP server: its summary, its tools, a new login and
 * its removal. `atConnection` checks the request, picks the active store and turns rejections into
 * refusals, so the handlers only deal with a `Target`. A new login runs in the browser without the
 * connection's lock, and takes it only to replace what is stored and held. Removal holds the lock
 * from start to end, so neither crosses a token refresh.
 */
import type { Requests } from '../../../shared/ipc-channels'
import { isCustomMcpId } from '../../../shared/custom-mcp'
import type { CustomMcpRefusal } from '../../../shared/ipc-records'
import { isRecord } from '../../../shared/json'
import { appSecretGeneration, isCustomMcpAvailable } from '../../server/app-secret'
import { activeStoreRoot } from '../../server/server-state'
import { switchTools, writeLogin, writeSettings } from './custom-mcp-connect'
import { loginFields } from './custom-mcp-held'
import {
  type CustomMcpConnectDeps,
  type CustomMcpLogin,
  defaultDeps,
  logIn,
  revokeUnstored,
} from './custom-mcp-login'
import {
  heldToken,
  startRefreshLoop,
  stopRefreshLoop,
  warn,
  withConnectionLock,
} from './custom-mcp-refresh'
import { confirmedHosts, INVALID_HOSTS, toolNames } from './custom-mcp-requests'
import { failure, refusal, SERVER_CHANGED, UNAVAILABLE } from './custom-mcp-result'
import { deleteRecord, heldSummary, listTools, putHeld } from './custom-mcp-routes'
import {
  type CustomMcpSettings,
  forgetConnection,
  readStoredSettings,
  readStoredTools,
  revokeStoredGrant,
  storedClient,
} from './custom-mcp-tokens'

/** What a person does with an MCP server that was added: its tools, a new login, its end. */
type Answer<Name extends string> = `connections:custom-mcp-${Name}` extends infer Channel
  ? Channel extends keyof Requests
    ? ReturnType<Requests[Channel]>
    : never
  : never

/**
 * Fixed when the request arrives. The active store can change during a long login, so
 * `replaceLogin` compares it again.
 */
interface Target {
  readonly storeRoot: string
  readonly id: string
}

export const customMcpAvailable = (): boolean =>
  isCustomMcpAvailable() && activeStoreRoot() !== null

/** Answers for the connection that a request names. No error leaves it as an exception. */
async function atConnection<T>(
  request: unknown,
  run: (target: Target, request: Readonly<Record<string, unknown>>) => Promise<T>,
): Promise<T | CustomMcpRefusal> {
  // The id becomes part of keychain account names and lock keys, so its form is checked before
  // anything uses it.
  if (!isRecord(request) || !isCustomMcpId(request['id'])) {
    return refusal('invalid_request', 'A custom connection id is required.')
  }
  const storeRoot = activeStoreRoot()
  if (!isCustomMcpAvailable() || storeRoot === null) return UNAVAILABLE
  // `catch` sees rejections only, so `run` has to return a promise and not throw before it does.
  return run({ storeRoot, id: request['id'] }, request).catch(failure)
}

export const customSummary = (request: unknown): Promise<Answer<'summary'>> =>
  atConnection(request, async ({ id }) => ({ ok: true, ...(await heldSummary(id)) }))

export const listCustomTools = (request: unknown): Promise<Answer<'tools'>> =>
  atConnection(request, async ({ id }) => ({ ok: true, tools: await listTools(id) }))

export const setCustomTools = (request: unknown): Promise<Answer<'set-tools'>> =>
  atConnection(request, async ({ storeRoot, id }, { tools: given }) => {
    const tools = toolNames(given)
    if (!tools) return refusal('invalid_request', 'Tools must be a list of at most 500 names.')
    // The stored list is read first because `switchTools` takes the state before the change along
    // with the new one.
    const before = await readStoredTools(storeRoot, id)
    if (!before) return refusal('unusable', 'This connection needs reconnecting.')
    await switchTools(storeRoot, id, tools, before)
    return { ok: true, tools }
  })

// --- A new login -----------------------------------------------------------------------------

export const reconnectCustom = (
  request: unknown,
  deps: CustomMcpConnectDeps = defaultDeps(),
): Promise<Answer<'reconnect'>> =>
  atConnection(request, async (target, { confirmedLoginHosts }) => {
    const hosts = confirmedHosts(confirmedLoginHosts)
    if (hosts === 'invalid') return refusal('invalid_request', INVALID_HOSTS)
    // Noted before the browser opens. `replaceLogin` compares it later to notice a server that was
    // restarted in the meantime.
    const run = appSecretGeneration()
    const settings = await readStoredSettings(target.storeRoot, target.id)
    if (!settings) {
      const reason = 'This connection has no usable settings; remove it and add it again.'
      return refusal('unusable', reason)
    }
    // With a stored client, `logIn` neither registers a new one nor asks the person to confirm a
    // registration host.
    const client = await storedClient(target.storeRoot, target.id, settings)
    const login = await logIn(
      settings.serverUrl,
      {
        ...(client && { client }),
        ...(settings.authorizationServer && {
          expectedIssuer: settings.authorizationServer.issuer,
        }),
        ...(hosts && { confirmedLoginHosts: hosts }),
      },
      deps,
    )
    // Null means that the server asks for no login, so what is stored stays as it is.
    if (!login) return { ok: true }
    // A refusal carries `ok`, a finished login doesn't. The refusal may also be the list of hosts
    // to confirm, with which the person asks again.
    if ('ok' in login) return login
    // The lock is taken only now, so refreshes of the old token aren't held up while the browser
    // is open.
    return withConnectionLock(target.storeRoot, target.id, () =>
      replaceLogin({ ...target, settings, run }, login, deps),
    )
  })

interface Reconnecting extends Target {
  readonly settings: CustomMcpSettings
  readonly run: string | null
}

/** The old login is left to run out: to revoke it may end the new one as well. */
async function replaceLogin(
  { storeRoot, id, settings, run }: Reconnecting,
  login: CustomMcpLogin,
  { fetchFn }: CustomMcpConnectDeps,
): Promise<Answer<'reconnect'>> {
  // Checked inside the lock, because waiting for a turn takes time as well. A login made for
  // another run or store is revoked and not written.
  if (!customMcpAvailable() || appSecretGeneration() !== run || activeStoreRoot() !== storeRoot) {
    await revokeUnstored(login, fetchFn)
    return SERVER_CHANGED
  }
  try {
    // The connection may have been removed while the browser was open.
    await heldSummary(id)
  } catch (error) {
    await revokeUnstored(login, fetchFn)
    throw error
  }
  const { client, tokens } = login
  // The keychain comes before the server: if `putHeld` fails, the new login is already stored.
  await writeSettings(storeRoot, id, settings, login)
  await writeLogin(storeRoot, id, login)
  await putHeld(id, { ...loginFields({ ...login, ...client }), ...heldToken(tokens) })
  // Starting replaces a loop that runs already. Without a refresh token there is nothing to renew,
  // and the old loop has to end.
  if (tokens.refreshToken) startRefreshLoop(storeRoot, id, tokens.expiresAt, fetchFn)
  else stopRefreshLoop(storeRoot, id)
  return { ok: true }
}

// --- The end ---------------------------------------------------------------------------------

export const disconnectCustom = (
  request: unknown,
  deps: CustomMcpConnectDeps = defaultDeps(),
): Promise<Answer<'disconnect'>> =>
  atConnection(request, ({ storeRoot, id }) =>
    // A refresh under way saves its new token first: that is the one to revoke.
    withConnectionLock(storeRoot, id, async () => {
      // This also clears the timer, so no refresh starts once the entries are gone.
      stopRefreshLoop(storeRoot, id)
      // Comes before the stored login is forgotten. A failure here doesn't keep the connection
      // alive; the answer just says `revoked: false`.
      const revoked = await revokeStoredGrant(storeRoot, id, deps.fetchFn).catch(
        (error: unknown) => {
          warn('custom_mcp_revoke_failed', error)
          return false
        },
      )
      try {
        await forgetConnection(storeRoot, id)
      } catch (error) {
        // The record stays, so the person can try again.
        return { ...failure(error), code: 'keychain_unavailable' }
      }
      // Last, and only once the keychain entries are gone: a record without a login can be removed
      // again, but entries without a record would have nothing to name them.
      await deleteRecord(id)
      return { ok: true, revoked }
    }),
  )
