import { randomBytes } from 'node:crypto'
import { CUSTOM_MCP_REDIRECT_PORT, CUSTOM_MCP_REDIRECT_URI } from '../../../shared/custom-mcp'
import type { CustomMcpRefusal } from '../../../shared/ipc-records'
import { isSameIssuer } from '../oauth/issuers'
import { authorizeInBrowser } from '../oauth/oauth-service'
import { warn } from './custom-mcp-refresh'
import { refusal } from './custom-mcp-result'
import { customMcpFetch } from './custom-mcp-tokens'
import { checkPublicHttpsUrl, type GuardedFetch } from './guarded-fetch'
import { discoverMcpAuth } from './mcp-discovery'
import {
  exchangeCode,
  givenClient,
  hasOfflineAccess,
  type McpAuthorizationServer,
  type McpClient,
  type McpTokens,
  registerClient,
  revokeToken,
  withOfflineAccess,
} from './mcp-oauth'

/** Logs a person in at an MCP server, for a new connection and for one that lost its login. */

/** All that reaches beyond this machine. */
export interface CustomMcpConnectDeps {
  readonly fetchFn: GuardedFetch
  readonly authorize: typeof authorizeInBrowser
  readonly newId: () => string
  /** Judges an address that the browser is about to open. */
  readonly checkAuthorizeUrl: (url: string) => Promise<URL>
}

export const defaultDeps = (): CustomMcpConnectDeps => ({
  fetchFn: customMcpFetch(),
  authorize: authorizeInBrowser,
  newId: () => `cm-${randomBytes(16).toString('hex')}`,
  checkAuthorizeUrl: checkPublicHttpsUrl,
})

export interface CustomMcpLoginRequest {
  /** The one that a connection has already. */
  readonly client?: McpClient
  readonly clientId?: string
  readonly clientSecret?: string
  /** The login server to which that client belongs. */
  readonly expectedIssuer?: string
  readonly confirmedLoginHosts?: readonly string[]
  readonly isCancelled?: () => boolean
}

export interface CustomMcpLogin {
  readonly tokens: McpTokens
  readonly client: McpClient
  readonly resource: string
  readonly authorizationServer: McpAuthorizationServer
}

export const CANCELLED = refusal('login_failed', 'The connection was cancelled.')

/**
 * Null for a server that needs no login. A refusal is the answer as it stands, also where the person
 * has yet to confirm the hosts: until then they were only looked at.
 */
export async function logIn(
  serverUrl: string,
  request: CustomMcpLoginRequest,
  { fetchFn, authorize, checkAuthorizeUrl }: CustomMcpConnectDeps,
): Promise<CustomMcpLogin | CustomMcpRefusal | null> {
  const found = await discoverMcpAuth(serverUrl, fetchFn)
  if (!found.needsLogin) return null
  const { resource, scope = '', authorizationServer: server } = found
  const { expectedIssuer } = request
  if (expectedIssuer !== undefined && !isSameIssuer(server.issuer, expectedIssuer)) {
    return refusal(
      'login_server_changed',
      'The server now uses another login server; remove the connection and add it again.',
    )
  }
  const authorizeUrl = await checkAuthorizeUrl(server.authorizationEndpoint)
  const loginHosts = credentialHosts(authorizeUrl, server, request)
  if (!loginHosts.every((host) => request.confirmedLoginHosts?.includes(host))) {
    return { ok: false, code: 'confirm_login_hosts', loginHosts }
  }

  const client = await clientFor(request, server, scope, fetchFn)
  if (request.isCancelled?.()) return CANCELLED
  const asked = client.hasOfflineAccess ? withOfflineAccess(scope) : scope
  const step = await authorize({
    authUrl: server.authorizationEndpoint,
    clientId: client.clientId,
    scopes: asked.split(' ').filter(Boolean),
    extraAuthParams: {
      resource,
      // Who isn't asked for this consent gets a login that ends within the hour.
      ...(hasOfflineAccess(asked) && { prompt: 'consent' }),
    },
    redirectPort: CUSTOM_MCP_REDIRECT_PORT,
    redirectHost: '127.0.0.1',
    issuer: server.issuer,
  })
  if (!step.ok) return refusal('login_failed', step.reason)
  const { code, codeVerifier, redirectUri } = step
  const grant = { code, codeVerifier, redirectUri, resource }
  const tokens = await exchangeCode(server, client, grant, fetchFn)
  return { tokens, client, resource, authorizationServer: server }
}

async function clientFor(
  { client, clientId, clientSecret }: CustomMcpLoginRequest,
  server: McpAuthorizationServer,
  scope: string,
  fetchFn: GuardedFetch,
): Promise<McpClient> {
  if (client) return client
  return clientId === undefined
    ? registerClient(server, CUSTOM_MCP_REDIRECT_URI, fetchFn, scope)
    : givenClient(clientId, clientSecret, server)
}

/** Who gets a login, its code or its secrets, or is asked something in the person's name. */
function credentialHosts(
  authorizeUrl: URL,
  { tokenEndpoint, registrationEndpoint, revocationEndpoint }: McpAuthorizationServer,
  { client, clientId }: CustomMcpLoginRequest,
): readonly string[] {
  const registers = client === undefined && clientId === undefined
  const endpoints = [
    tokenEndpoint,
    registers ? registrationEndpoint : undefined,
    revocationEndpoint,
  ]
  const hosts = endpoints.flatMap((endpoint) => (endpoint ? [new URL(endpoint).host] : []))
  return [...new Set([authorizeUrl.host, ...hosts])]
}

/** Ends a login that nobody will use, so that it doesn't stay open at its server. */
export async function revokeUnstored(
  { tokens, client, authorizationServer }: CustomMcpLogin,
  fetchFn: GuardedFetch,
): Promise<void> {
  const token = tokens.refreshToken
    ? ({ token: tokens.refreshToken, hint: 'refresh_token' } as const)
    : ({ token: tokens.accessToken, hint: 'access_token' } as const)
  await revokeToken(authorizationServer, client, token, fetchFn).catch((error: unknown) =>
    warn('custom_mcp_revoke_failed', error),
  )
}
