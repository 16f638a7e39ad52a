/*
 * Sends a server one unauthenticated `initialize` request and, if that is refused with a 401,
 * follows the trail to the login endpoints. The order is fixed, since each step feeds the next:
 * the challenge header gives a link and scopes, the resource document gives the resource and the
 * issuer, and the issuer's metadata gives the endpoints. No state outlives a call, and requests go
 * out one at a time through the fetch function passed in. A failed check throws an `McpOAuthError`
 * whose code names the kind of failure, while errors of the fetch function itself pass through.
 */
import { isString, isText, type JsonRecord } from '../../../shared/json'
import { isSameIssuer } from '../oauth/issuers'
import type { GuardedFetch } from './guarded-fetch'
import {
  hasOfflineAccess,
  type McpAuthorizationServer,
  McpOAuthError,
  PRODUCT,
  readObject,
} from './mcp-oauth'

/**
 * Finds out whether an MCP server wants a login, and where. Each answer is checked against the server
 * that it came from, so none can obtain under its own name a token that was meant for another.
 */
export type McpAuthDiscovery =
  | { readonly needsLogin: false }
  | {
      readonly needsLogin: true
      /** What the tokens are for. */
      readonly resource: string
      /** Names with blanks between them. */
      readonly scope?: string
      readonly authorizationServer: McpAuthorizationServer
    }

const INITIALIZE_BODY = JSON.stringify({
  jsonrpc: '2.0',
  id: 1,
  method: 'initialize',
  params: {
    protocolVersion: '2025-06-18',
    capabilities: {},
    clientInfo: { name: PRODUCT, version: '1' },
  },
})

const invalid = (message: string) => new McpOAuthError('invalid_response', message)
/** The address comes from the server: a million slashes are read once, too. */
const pathOf = (url: URL) => url.pathname.replace(/(?<!\/)\/+$/, '')

/** @param serverUrl in the form that the local server gave it */
export async function discoverMcpAuth(
  serverUrl: string,
  fetchFn: GuardedFetch,
): Promise<McpAuthDiscovery> {
  const probe = await fetchFn(serverUrl, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      accept: 'application/json, text/event-stream',
    },
    body: INITIALIZE_BODY,
  })
  if (probe.ok) return { needsLogin: false }
  // Only a 401 starts the search. A 403, a 404 or a redirect that arrives here as a 302 ends it
  // with `not_mcp`.
  if (probe.status !== 401) {
    const message = `the server answered ${probe.status} instead of an MCP response`
    throw new McpOAuthError('not_mcp', message)
  }

  const server = new URL(serverUrl)
  const challenge = parseWwwAuthenticate(probe.headers.get('www-authenticate') ?? '')
  const places = resourceMetadataPlaces(server, challenge.resource_metadata)
  // A JSON object without a string `resource`, such as an error answer sent with status 200,
  // doesn't count, and the next place is asked.
  const document = await firstDocument(places, fetchFn, ({ resource }) => isString(resource))
  const { resource, issuer } = document ? namedIn(document, server) : servedBy(server)
  // The challenge's scope wins over the document's list. With neither, this is an empty string and
  // the field is left out below.
  const scope = challenge.scope ?? scopesOf(document)
  return {
    needsLogin: true,
    resource,
    ...(scope ? { scope } : {}),
    authorizationServer: await authorizationServerMetadata(issuer, document === null, fetchFn),
  }
}

// --- What is protected -----------------------------------------------------------------------

type Challenge = Readonly<Partial<Record<'resource_metadata' | 'scope', string>>>

/** Reads what a refusal says of the way in. What it doesn't understand is passed over. */
export function parseWwwAuthenticate(header: string): Challenge {
  const found = new Map<string, string>()
  // The lookbehind lets a name start only at its first letter. A value is either quoted, with
  // backslash escapes, or bare up to a blank or comma. A bare value can't begin with a quote, so a
  // quoted one that is never closed yields nothing.
  const parameter = /(?<![a-z_])([a-z_]+) *= *(?:"((?:[^"\\]|\\.)*)"|([^\s,"][^\s,]*))/gi
  for (const [, name = '', quoted, plain = ''] of header.matchAll(parameter)) {
    const key = name.toLowerCase()
    // The first mention of a name counts, whatever its case: `SCOPE="a", scope=b` gives `a`.
    if (!found.has(key)) found.set(key, quoted?.replaceAll(/\\(.)/g, '$1') ?? plain)
  }
  const [link, scope] = [found.get('resource_metadata'), found.get('scope')]
  return { ...(link ? { resource_metadata: link } : {}), ...(scope ? { scope } : {}) }
}

function resourceMetadataPlaces(server: URL, link: string | undefined): readonly string[] {
  const wellKnown = `${server.origin}/.well-known/oauth-protected-resource`
  const path = pathOf(server)
  // From the most specific to the most general. For `/api/mcp` that is the link, the well-known
  // address followed by `/api/mcp`, then the bare one. Without a path the last two would be the
  // same address, so it is listed once.
  return [...(link ? [link] : []), ...(path === '' ? [] : [wellKnown + path]), wellKnown]
}

function namedIn(document: JsonRecord, server: URL) {
  const resource = checkedResource(server, String(document['resource']))
  const servers: unknown = document['authorization_servers']
  // Later entries are ignored, even if the first one turns out to be unusable.
  const issuer: unknown = Array.isArray(servers) ? servers[0] : undefined
  if (!isString(issuer)) throw invalid('the server names no authorization server')
  return { resource, issuer }
}

/** Servers of an older revision publish nothing, and log people in themselves. */
const servedBy = (server: URL) => ({ resource: server.href, issuer: server.origin })

/** The server itself, or a path above it: a token for anything else is none of its business. */
function checkedResource(server: URL, claimed: string): string {
  const mismatch = (message: string) => new McpOAuthError('resource_mismatch', message)
  if (!URL.canParse(claimed)) throw mismatch('the server names an invalid resource')
  const resource = new URL(claimed)
  // Tested on the whole address, because `search` and `hash` are both empty for a lone `?` or `#`
  // at the end.
  if (/[?#]/.test(resource.href)) {
    throw mismatch('the resource must not carry a query or fragment')
  }
  // `origin` leaves out the user and password, so the comparison below wouldn't notice them.
  if (resource.username !== '' || resource.password !== '') {
    throw mismatch('the resource must not carry a user or password')
  }
  // The closing slash makes the prefix end at a whole segment: `/api` becomes `/api/` and covers
  // `/api/mcp`, but `/ap` becomes `/ap/` and doesn't.
  const folder = resource.pathname.replace(/\/?$/, '/')
  const isAbove = resource.origin === server.origin && server.pathname.startsWith(folder)
  // The server's own address needs the separate comparison: its folder `/api/mcp/` is no prefix of
  // `/api/mcp`.
  if (resource.href !== server.href && !isAbove) {
    throw mismatch('the server asks for access to a different service')
  }
  // Login servers compare letter by letter, and an address without a path gets a slash when it is read.
  return resource.href === `${claimed}/` ? claimed : resource.href
}

function scopesOf(document: JsonRecord | null): string {
  const scopes: unknown = document?.['scopes_supported']
  return Array.isArray(scopes) ? scopes.filter(isText).join(' ') : ''
}

// --- Who logs people in ----------------------------------------------------------------------

async function authorizationServerMetadata(
  issuer: string,
  mayPublishNothing: boolean,
  fetchFn: GuardedFetch,
): Promise<McpAuthorizationServer> {
  if (!URL.canParse(issuer)) throw invalid('the authorization server address is invalid')
  const url = new URL(issuer)
  // Comes before the issuer is asked for anything. It also stops a plain http server that
  // publishes no resource document, since its own origin is then the issuer.
  if (url.protocol !== 'https:') {
    throw new McpOAuthError('insecure_endpoint', 'the authorization server must use https')
  }
  const found = await firstDocument(issuerMetadataPlaces(url), fetchFn)
  if (found) return checkedMetadata(found, issuer)
  // Default endpoints are assumed only when no resource document was found. An issuer that a
  // document names has to publish its metadata.
  if (!mayPublishNothing) throw invalid('the authorization server publishes no metadata')
  return {
    issuer,
    authorizationEndpoint: `${url.origin}/authorize`,
    tokenEndpoint: `${url.origin}/token`,
    registrationEndpoint: `${url.origin}/register`,
  }
}

function issuerMetadataPlaces(issuer: URL): readonly string[] {
  const path = pathOf(issuer)
  const openId = '/.well-known/openid-configuration'
  // For an issuer ending in `/tenant`, the path is appended to both well-known addresses, and then
  // the OpenID one is tried below the path. Without a path that third form would repeat the
  // second.
  return [
    `${issuer.origin}/.well-known/oauth-authorization-server${path}`,
    `${issuer.origin}${openId}${path}`,
    ...(path === '' ? [] : [`${issuer.origin}${path}${openId}`]),
  ]
}

function checkedMetadata(document: JsonRecord, issuer: string): McpAuthorizationServer {
  const named: unknown = document['issuer']
  if (!isString(named) || !isSameIssuer(named, issuer)) {
    const message = 'the authorization server names a different issuer'
    throw new McpOAuthError('issuer_mismatch', message)
  }
  const challenges: unknown = document['code_challenge_methods_supported']
  if (!Array.isArray(challenges) || !challenges.includes('S256')) {
    const message = 'the authorization server does not support PKCE with S256'
    throw new McpOAuthError('no_pkce', message)
  }
  // Makes null and a missing field the same. An empty string stays, and is refused as an invalid
  // endpoint.
  const optional = (name: string) => document[name] ?? null
  const [registration, revocation] = [
    optional('registration_endpoint'),
    optional('revocation_endpoint'),
  ]
  const methods: unknown = document['token_endpoint_auth_methods_supported']
  const offersOfflineAccess = hasOfflineAccess(scopesOf(document))
  return {
    issuer,
    authorizationEndpoint: httpsEndpoint(document['authorization_endpoint']),
    tokenEndpoint: httpsEndpoint(document['token_endpoint']),
    ...(registration === null ? {} : { registrationEndpoint: httpsEndpoint(registration) }),
    ...(revocation === null ? {} : { revocationEndpoint: httpsEndpoint(revocation) }),
    ...(Array.isArray(methods) ? { tokenEndpointAuthMethods: methods.filter(isString) } : {}),
    ...(offersOfflineAccess && { offersOfflineAccess }),
  }
}

function httpsEndpoint(value: unknown): string {
  if (value === undefined || value === null) {
    throw invalid('the authorization server metadata is missing an endpoint')
  }
  if (!isString(value) || !URL.canParse(value)) {
    throw invalid('the authorization server metadata has an invalid endpoint')
  }
  const url = new URL(value)
  if (url.protocol !== 'https:') {
    const message = 'every authorization endpoint must use https'
    throw new McpOAuthError('insecure_endpoint', message)
  }
  // Looks at the raw text, since `hash` is empty for an address that ends in a lone `#`.
  if (value.includes('#')) throw invalid('an authorization endpoint must not carry a fragment')
  return url.href
}

/** The first place that answers with a JSON object decides. A refused address ends the search. */
async function firstDocument(
  places: readonly string[],
  fetchFn: GuardedFetch,
  isMeant: (document: JsonRecord) => boolean = () => true,
): Promise<JsonRecord | null> {
  for (const place of places) {
    const response = await fetchFn(place, { headers: { accept: 'application/json' } })
    const document = response.status === 200 ? await readObject(response) : null
    // Anything but a 200 with a fitting JSON object moves on to the next place, so the order of
    // `places` is the order of precedence.
    if (document && isMeant(document)) return document
  }
  return null
}
