import { isText, type JsonRecord, parseRecord, textOrNull } from '../../../shared/json'
import type { GuardedFetch } from './guarded-fetch'

/**
 * The client's side of a login at an MCP server: who it is there, and its tokens. How the login server
 * is found stands in `mcp-discovery.ts`; the browser belongs to the OAuth service.
 */
export type McpOAuthCode =
  | 'not_mcp'
  | 'invalid_response'
  | 'resource_mismatch'
  | 'issuer_mismatch'
  | 'no_pkce'
  | 'insecure_endpoint'
  | 'needs_client_id'
  | 'registration_failed'
  /** Worth another try later. */
  | 'token_failed'
  /** Only a new login helps. */
  | 'grant_refused'

/** May be logged and shown: it never carries a text that a server sent. */
export class McpOAuthError extends Error {
  override readonly name = 'McpOAuthError'
  constructor(
    readonly code: McpOAuthCode,
    message: string,
  ) {
    super(message)
  }
}

/** A login server whose every word was checked. Stored as it stands here. */
export interface McpAuthorizationServer {
  readonly issuer: string
  readonly authorizationEndpoint: string
  readonly tokenEndpoint: string
  readonly registrationEndpoint?: string
  readonly revocationEndpoint?: string
  readonly tokenEndpointAuthMethods?: readonly string[]
  /** It lists the right to stay logged in, which many servers don't name among what they need. */
  readonly offersOfflineAccess?: true
}

export const AUTH_METHODS = ['none', 'client_secret_basic', 'client_secret_post'] as const
export type McpAuthMethod = (typeof AUTH_METHODS)[number]

export interface McpClient {
  readonly clientId: string
  readonly clientSecret?: string
  readonly authMethod: McpAuthMethod
  /** It was registered for that right. Any other client would be refused for asking. */
  readonly hasOfflineAccess?: true
}

export interface McpTokens {
  readonly accessToken: string
  readonly refreshToken?: string
  /** Milliseconds since 1970. */
  readonly expiresAt?: number
  readonly scope?: string
}

export const PRODUCT = 'Verdile Brisel'

// --- The client ------------------------------------------------------------------------------

/** Makes this app known to a login server that takes apps it has never heard of. */
export async function registerClient(
  server: McpAuthorizationServer,
  redirectUri: string,
  fetchFn: GuardedFetch,
  scope = '',
): Promise<McpClient> {
  const { registrationEndpoint, tokenEndpointAuthMethods: methods } = server
  if (registrationEndpoint === undefined) {
    throw new McpOAuthError('needs_client_id', 'this server needs a client ID')
  }
  const failed = (message: string) => new McpOAuthError('registration_failed', message)
  const register = async ([wanted = '', ...others]: readonly string[]): Promise<{
    readonly response: Response
    readonly wanted: string
  }> => {
    const response = await fetchFn(registrationEndpoint, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      body: JSON.stringify({
        client_name: PRODUCT,
        redirect_uris: [redirectUri],
        grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'],
        token_endpoint_auth_method: methods?.includes('none') ? 'none' : secretMethodOf(server),
        ...(wanted && { scope: wanted }),
      }),
    })
    return response.status === 400 && others.length > 0 ? register(others) : { response, wanted }
  }
  // Some later give a client only what it has named here; others take no such names, or not all.
  const scopes = new Set([server.offersOfflineAccess ? withOfflineAccess(scope) : scope, scope, ''])
  const { response, wanted } = await register([...scopes])
  if (response.status !== 200 && response.status !== 201) {
    throw failed(`registration answered ${response.status}`)
  }
  const answer = await readObject(response)
  if (!answer) throw failed(NOT_AN_OBJECT)
  if (!isText(answer['client_id'])) throw failed('the registration answer has no client ID')
  const clientSecret = textOrNull(answer['client_secret'])
  const method = AUTH_METHODS.find((known) => known === answer['token_endpoint_auth_method'])
  const isGiven = hasOfflineAccess(textOrNull(answer['scope']) ?? wanted)
  return {
    clientId: answer['client_id'],
    ...(clientSecret === null
      ? { authMethod: 'none' }
      : { clientSecret, authMethod: method ?? 'client_secret_basic' }),
    ...(isGiven && { hasOfflineAccess: true }),
  }
}

const OFFLINE_ACCESS = 'offline_access'
/** @param scope names with blanks between them */
export const hasOfflineAccess = (scope: string): boolean =>
  scope.split(' ').includes(OFFLINE_ACCESS)
/** Who asks for nothing at all gets what is usual there. */
export const withOfflineAccess = (scope: string): string =>
  scope === '' || hasOfflineAccess(scope) ? scope : `${scope} ${OFFLINE_ACCESS}`

/** Into the header, unless the server says that it reads the body alone. */
function secretMethodOf(server?: McpAuthorizationServer): McpAuthMethod {
  const methods = server?.tokenEndpointAuthMethods ?? []
  const isInBody =
    !methods.includes('client_secret_basic') && methods.includes('client_secret_post')
  return isInBody ? 'client_secret_post' : 'client_secret_basic'
}

/** The client that a person registered there by hand. */
export function givenClient(
  clientId: string,
  clientSecret?: string,
  server?: McpAuthorizationServer,
): McpClient {
  return clientSecret
    ? { clientId, clientSecret, authMethod: secretMethodOf(server) }
    : { clientId, authMethod: 'none' }
}

/** As a web form writes it, in which a blank is a plus. */
const formEncoded = (text: string) => encodeURIComponent(text).replaceAll('%20', '+')

function authenticated(
  { clientId, clientSecret, authMethod }: McpClient,
  parameters: Readonly<Record<string, string>>,
) {
  const headers = {
    'content-type': 'application/x-www-form-urlencoded',
    accept: 'application/json',
  }
  const body = new URLSearchParams(parameters)
  if (authMethod === 'client_secret_basic' && clientSecret) {
    const pair = `${formEncoded(clientId)}:${formEncoded(clientSecret)}`
    const authorization = `Basic ${Buffer.from(pair).toString('base64')}`
    return { method: 'POST', headers: { ...headers, authorization }, body: body.toString() }
  }
  body.set('client_id', clientId)
  if (authMethod === 'client_secret_post' && clientSecret) body.set('client_secret', clientSecret)
  return { method: 'POST', headers, body: body.toString() }
}

// --- Its tokens ------------------------------------------------------------------------------

/** What a login server may say of a refusal. Only these words are passed on. */
const OAUTH_ERROR_CODES = [
  'invalid_request',
  'invalid_client',
  'invalid_grant',
  'unauthorized_client',
  'unsupported_grant_type',
  'invalid_scope',
  'invalid_target',
]
const REFUSED_GRANT_CODES = ['invalid_grant', 'invalid_client', 'unauthorized_client']
/** GitHub says so with status 200. */
const SPENT_TOKEN = 'bad_refresh_token'

const MAX_LIFETIME_SECONDS = 365 * 24 * 60 * 60
const NOT_AN_OBJECT = 'the server answered with something other than a JSON object'

export const exchangeCode = (
  server: McpAuthorizationServer,
  client: McpClient,
  grant: {
    readonly code: string
    readonly codeVerifier: string
    readonly redirectUri: string
    readonly resource: string
  },
  fetchFn: GuardedFetch,
  clock = Date.now,
): Promise<McpTokens> =>
  requestTokens(
    server,
    authenticated(client, {
      grant_type: 'authorization_code',
      code: grant.code,
      redirect_uri: grant.redirectUri,
      code_verifier: grant.codeVerifier,
      resource: grant.resource,
    }),
    fetchFn,
    clock,
  )

export const refreshTokens = (
  server: McpAuthorizationServer,
  client: McpClient,
  refresh: { readonly refreshToken: string; readonly resource: string },
  fetchFn: GuardedFetch,
  clock = Date.now,
): Promise<McpTokens> =>
  requestTokens(
    server,
    authenticated(client, {
      grant_type: 'refresh_token',
      refresh_token: refresh.refreshToken,
      resource: refresh.resource,
    }),
    fetchFn,
    clock,
  )

async function requestTokens(
  { tokenEndpoint }: McpAuthorizationServer,
  request: ReturnType<typeof authenticated>,
  fetchFn: GuardedFetch,
  clock: () => number,
): Promise<McpTokens> {
  const response = await fetchFn(tokenEndpoint, request)
  const answer = await readObject(response)
  if (response.status !== 200) throw tokenRefusal(response.status, answer?.['error'])
  const failed = (message: string) => new McpOAuthError('token_failed', message)
  if (!answer) throw failed(NOT_AN_OBJECT)
  if (answer['error'] === SPENT_TOKEN) {
    throw new McpOAuthError('grant_refused', 'the token endpoint refused the refresh token')
  }
  const { access_token, refresh_token, expires_in, scope, token_type = 'bearer' } = answer
  if (!isText(access_token)) throw failed('the token answer has no access token')
  if (typeof token_type !== 'string' || token_type.toLowerCase() !== 'bearer') {
    throw failed('the token answer is not a bearer token')
  }
  const seconds = lifetimeSeconds(expires_in)
  return {
    accessToken: access_token,
    ...(isText(refresh_token) ? { refreshToken: refresh_token } : {}),
    ...(seconds === null ? {} : { expiresAt: clock() + seconds * 1000 }),
    ...(typeof scope === 'string' ? { scope } : {}),
  }
}

function tokenRefusal(status: number, error: unknown): McpOAuthError {
  const code = OAUTH_ERROR_CODES.find((known) => known === error)
  const isRefused =
    status === 401 || (status === 400 && code !== undefined && REFUSED_GRANT_CODES.includes(code))
  return new McpOAuthError(
    isRefused ? 'grant_refused' : 'token_failed',
    `the token endpoint answered ${status}${code ? `: ${code}` : ''}`,
  )
}

/** Null where a token says nothing usable of its end. */
function lifetimeSeconds(value: unknown): number | null {
  const seconds = typeof value === 'string' && /^\d{1,12}$/.test(value) ? Number(value) : value
  return typeof seconds === 'number' && Number.isFinite(seconds) && seconds > 0
    ? Math.min(seconds, MAX_LIFETIME_SECONDS)
    : null
}

/** True once the login server has confirmed it. Some offer no way to revoke. */
export async function revokeToken(
  { revocationEndpoint }: McpAuthorizationServer,
  client: McpClient,
  { token, hint }: { readonly token: string; readonly hint: 'refresh_token' | 'access_token' },
  fetchFn: GuardedFetch,
): Promise<boolean> {
  if (revocationEndpoint === undefined) return false
  const request = authenticated(client, { token, token_type_hint: hint })
  return (await fetchFn(revocationEndpoint, request)).status === 200
}

export const readObject = async (response: Response): Promise<JsonRecord | null> =>
  parseRecord(await response.text())
