import { setTimeout as sleep } from 'node:timers/promises'
import { diagnostic } from '../../../shared/diagnostics'
import type {
  BuiltInOAuthOptions,
  BuiltInOAuthResult,
  OAuthConnectResult,
  Refusal,
} from '../../../shared/ipc-records'
import { asRecord, asText, isText } from '../../../shared/json'
import { isOAuthEngine } from '../../keychain/connector-clients'
import { handOverAfterConnect } from '../mcp-app-held'
import { askServer, recordIn, refusalOfServer } from '../server-requests'
import {
  type BuiltInMethod,
  clientPath,
  type ConnectorClientValues,
  type ConnectorOAuthBlock,
  readBuiltInMethod,
  readClient,
  textsIn,
} from './connector-spec'
import { grants } from './grants'
import { fetchAccountIdentity, IDENTIFIED_BY_SERVER } from './oauth-identity'
import { oauthConnect } from './oauth-service'
import { lifetimeOf } from './refresh-request'
import { betweenRefreshes, servedStore, startRefreshLoop } from './token-refresh'

const IDENTITY_RETRY_MS = 500
/** Of the services that join scopes with something else than a blank. */
const SCOPE_SEPARATORS: Readonly<Record<string, string>> = { slack: ',' }

export interface ConnectWorld {
  readonly ask: typeof askServer
  readonly refusalOfServer: typeof refusalOfServer
  readonly servedStore: typeof servedStore
  readonly signIn: typeof oauthConnect
  readonly identify: typeof fetchAccountIdentity
  readonly grants: typeof grants
  readonly startLoop: typeof startRefreshLoop
  readonly handOver: typeof handOverAfterConnect
}
const world: ConnectWorld = {
  ask: askServer,
  refusalOfServer,
  servedStore,
  signIn: oauthConnect,
  identify: fetchAccountIdentity,
  grants,
  startLoop: startRefreshLoop,
  handOver: handOverAfterConnect,
}

type Answer = Exclude<BuiltInOAuthResult, { readonly ok: true }>
const refuse = (reason: string): Refusal => ({ ok: false, reason })
const NO_SERVER = refuse('The backend is not running.')

/** Connects an account with the app's own client. No secret of it reaches the page. */
export async function connectBuiltIn(
  { engine, name, extraFields }: BuiltInOAuthOptions,
  onSignedIn: () => void,
  outside = world,
): Promise<BuiltInOAuthResult> {
  const store = outside.servedStore()
  const client = await readClientValues(engine, outside)
  if ('ok' in client) return client
  const method = await readBuiltInMethod(engine, outside.ask).catch(() => null)
  if (!method) return refuse(`Could not load connector spec for "${engine}".`)
  const { oauth } = method
  if (!oauth.auth_url || !oauth.token_url || !oauth.scopes) {
    return refuse(`Connector spec for "${engine}" is missing OAuth configuration.`)
  }

  const tokens = await outside.signIn(signInOptions(engine, client, oauth))
  if (!tokens.ok) return tokens
  if (!hasRequiredTokens(tokens, oauth)) return refuse('OAuth flow did not return tokens.')
  onSignedIn()
  // The way through the browser takes minutes: another account may have come meanwhile.
  const storeNow = outside.servedStore()
  if (store !== null && storeNow === null) return NO_SERVER
  if (store !== null && storeNow !== store) return refuse('cancelled')
  const refusal = IDENTIFIED_BY_SERVER.includes(engine) ? outside.refusalOfServer() : null
  if (refusal) return refusal
  const identity = await identify(engine, tokens, outside)
  if (!identity.email) return refuse(identity.reason || 'Could not retrieve account email.')

  return save(
    { engine, name, tokens, method, identity, fields: filterExtraFields(extraFields, method) },
    outside,
  )
}

async function readClientValues(
  engine: string,
  { ask }: ConnectWorld,
): Promise<ConnectorClientValues | Answer> {
  const code = 'oauth_credentials_missing' as const
  if (!isOAuthEngine(engine)) {
    return { ...refuse(`No OAuth credentials configured for "${engine}".`), code }
  }
  try {
    const response = await ask(clientPath(engine))
    if (response.ok) return await readClient(response)
    const { detail } = await recordIn(response)
    const reason = isText(detail) ? detail : `OAuth credentials not configured for "${engine}".`
    return { ...refuse(reason), ...(response.status === 422 && { code }) }
  } catch {
    return refuse(`Could not fetch OAuth credentials for "${engine}".`)
  }
}

const signInOptions = (
  engine: string,
  { clientId, clientSecret }: ConnectorClientValues,
  oauth: ConnectorOAuthBlock,
) => ({
  authUrl: oauth.auth_url ?? '',
  tokenUrl: oauth.token_url ?? '',
  clientId,
  clientSecret,
  scopes: oauth.scopes ?? [],
  scopeSeparator: SCOPE_SEPARATORS[engine],
  extraAuthParams: oauth.extra_auth_params,
  redirectPort: oauth.redirect_port,
  redirectHost: oauth.redirect_host,
  tokenAuthStyle: oauth.token_auth_style,
})

/** A service that renews tokens has to give something to renew them with. */
export const hasRequiredTokens = (
  tokens: OAuthConnectResult,
  { supports_refresh: refreshes, refresh_token_optional: isOptional }: ConnectorOAuthBlock,
): boolean =>
  tokens.ok && (refreshes === false || isOptional === true || Boolean(tokens.refresh_token))

/** Nothing but what the form asked for may travel into a connection this way. */
export function filterExtraFields(
  fields: unknown,
  { fieldNames }: Pick<BuiltInMethod, 'fieldNames'>,
): Readonly<Record<string, string>> {
  const given = Object.entries(textsIn(asRecord(fields)))
  return Object.fromEntries(given.filter(([name]) => fieldNames.includes(name)))
}

type Tokens = Extract<OAuthConnectResult, { readonly ok: true }>
type Identity = Awaited<ReturnType<typeof fetchAccountIdentity>>

/** The consent is given: a service that fails for a moment must not ask for it again. */
async function identify(
  engine: string,
  { access_token: token, extra }: Tokens,
  { identify: ask }: ConnectWorld,
): Promise<Identity> {
  const first = await ask(engine, token, extra)
  if (first.email) return first
  await sleep(IDENTITY_RETRY_MS)
  return ask(engine, token, extra)
}

interface NewConnection {
  readonly engine: string
  readonly name: string
  readonly tokens: Tokens
  readonly method: BuiltInMethod
  readonly identity: Identity
  readonly fields: Readonly<Record<string, string>>
}

async function save(made: NewConnection, outside: ConnectWorld): Promise<BuiltInOAuthResult> {
  const { engine, name, tokens, identity, method } = made
  const { email } = identity
  const expiresAt = new Date(Date.now() + lifetimeOf(tokens.expires_in) * 1000).toISOString()
  const saved = await betweenRefreshes(engine, email, async () => {
    const before = await outside.grants.replace(engine, email, tokens.refresh_token ?? null)
    const answer = outside.refusalOfServer() ?? (await saveRecord(made, expiresAt, outside))
    // The account may be connected already, and goes on with what it had.
    if (!answer.ok) await outside.grants.replace(engine, email, before).catch(() => {})
    return answer
  })
  if (!saved.ok) return saved
  const connection = { engine, name: saved.name || name, accountEmail: email, expiresAt }
  const { token_url: tokenUrl = '', token_auth_style: tokenAuthStyle } = method.oauth
  if (method.oauth.supports_refresh !== false) {
    const refreshTokenOptional = method.oauth.refresh_token_optional === true
    outside.startLoop({ ...connection, tokenUrl, tokenAuthStyle, refreshTokenOptional })
  }
  if (method.id === 'mcp') {
    await outside
      .handOver(engine, connection.name, tokens.access_token, expiresAt)
      .catch((error: unknown) => {
        diagnostic('main.app', 'WARNING', 'oauth_mcp_app_held_hand_over_failed', error)
      })
  }
  return { ok: true, name: connection.name, account_email: email }
}

async function saveRecord(
  { engine, name, tokens, method, identity, fields }: NewConnection,
  expiresAt: string,
  { ask }: ConnectWorld,
): Promise<{ readonly ok: true; readonly name: string } | Refusal> {
  const body = {
    connector_id: engine,
    method: method.id,
    name,
    replace_existing: name !== '',
    values: {
      ...fields,
      access_token: tokens.access_token,
      expires_at: expiresAt,
      account_email: identity.email,
      ...(identity.name && { account_name: identity.name }),
      token_url: method.oauth.token_url,
      scope: tokens.scope ?? method.oauth.scopes?.join(' ') ?? '',
      auth_type: 'oauth',
    },
  }
  try {
    const response = await ask('/connectors/connections/save', { method: 'POST', body })
    if (!response.ok) return refuse(`Failed to save connection (${response.status}).`)
    const saved = await recordIn(response)
    return { ok: true, name: asText(saved['name']) }
  } catch {
    return NO_SERVER
  }
}
