// An MCP server and a login server, both of parts that nobody here wrote. They are plain requests'
// listeners: the test says where they are served.
import { randomUUID } from 'node:crypto'
import { DemoInMemoryAuthProvider } from '@modelcontextprotocol/sdk/examples/server/demoInMemoryOAuthProvider.js'
import { InvalidTokenError } from '@modelcontextprotocol/sdk/server/auth/errors.js'
import { requireBearerAuth } from '@modelcontextprotocol/sdk/server/auth/middleware/bearerAuth.js'
import {
  createOAuthMetadata,
  mcpAuthMetadataRouter,
  mcpAuthRouter,
} from '@modelcontextprotocol/sdk/server/auth/router.js'
import { createMcpExpressApp } from '@modelcontextprotocol/sdk/server/express.js'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { Provider } from 'oidc-provider'
import { z } from 'zod'

/**
 * Takes any client and any person, and a refresh token only once.
 * @param {string} issuer
 * @param {string} resource
 */
export function createLoginServer(issuer, resource) {
  const provider = new Provider(issuer, {
    cookies: { keys: ['test'] },
    pkce: { required: () => true },
    scopes: ['notes', 'offline_access'],
    clientDefaults: { grant_types: ['authorization_code', 'refresh_token'] },
    issueRefreshToken: async (_context, _client, code) => code.scopes.has('offline_access'),
    rotateRefreshToken: true,
    // The page of a login would not load its styles from elsewhere anyway.
    features: {
      devInteractions: { enabled: true },
      registration: { enabled: true },
      revocation: { enabled: true },
      resourceIndicators: {
        enabled: true,
        useGrantedResource: async () => true,
        getResourceServerInfo: async () => ({
          scope: 'notes',
          audience: resource,
          accessTokenTTL: 3600,
          accessTokenFormat: 'opaque',
        }),
      },
    },
  })
  return {
    listener: provider.callback(),
    /** @param {string} token */
    async verifyAccessToken(token) {
      const found = await provider.AccessToken.find(token)
      if (!found) throw new InvalidTokenError('Unknown token')
      return { token, clientId: found.clientId, scopes: ['notes'], expiresAt: found.exp }
    },
    /** @param {string} token */
    knowsRefreshToken: async (token) => {
      const found = await provider.RefreshToken.find(token)
      return found !== undefined && !found.consumed
    },
  }
}

/** As in the protocol's kit for Python: a client gets what it has named when it registered, and no more. */
const onlyWhatWasNamed = (provider) => async (request, response, next) => {
  const { client_id: id, scope } = request.query
  const client = request.path === '/authorize' && (await provider.clientsStore.getClient(id))
  const named = client?.scope?.split(' ') ?? []
  if (!client || !scope || scope.split(' ').every((one) => named.includes(one))) next()
  else response.status(400).json({ error: 'invalid_scope' })
}

/**
 * The login that comes with the protocol's own kit. It gives no refresh token.
 * @param {string} origin
 */
export function createOwnLogin(origin) {
  const provider = new DemoInMemoryAuthProvider()
  const issuerUrl = new URL(origin)
  const resourceServerUrl = new URL('/mcp', origin)
  return {
    router: [
      onlyWhatWasNamed(provider),
      mcpAuthRouter({ provider, issuerUrl, resourceServerUrl, scopesSupported: ['notes'] }),
    ],
    /** @param {string} token */
    verifyAccessToken: async (token) => {
      try {
        return await provider.verifyAccessToken(token)
      } catch {
        throw new InvalidTokenError('Unknown token')
      }
    },
    forget: () => provider.tokens.clear(),
  }
}

/**
 * The same as in earlier versions of the kit: it tells nothing of the resource, calls itself by its
 * address with a slash at the end, and reads the secret of a client in the body alone.
 * @param {string} origin
 */
export function createEarlierLogin(origin) {
  const login = createOwnLogin(origin)
  const metadata = {
    ...createOAuthMetadata({
      provider: new DemoInMemoryAuthProvider(),
      issuerUrl: new URL(origin),
    }),
    token_endpoint_auth_methods_supported: ['client_secret_post'],
  }
  const router = (request, response, next) => {
    if (request.path.startsWith('/.well-known/oauth-protected-resource')) {
      response.status(404).end()
    } else if (request.path === '/.well-known/oauth-authorization-server') response.json(metadata)
    else next()
  }
  return { ...login, router: [router, ...login.router] }
}

/** Notes that can be read, added and thrown away. */
function createNotes() {
  const notes = ['Buy flour']
  const sessions = new Map()
  const openServer = () => {
    const server = new McpServer({ name: 'notes', version: '1' })
    server.registerTool(
      'read_notes',
      { description: 'Reads all notes', annotations: { readOnlyHint: true } },
      async () => ({ content: [{ type: 'text', text: notes.join('\n') }] }),
    )
    server.registerTool(
      'add_note',
      { description: 'Adds a note', inputSchema: { text: z.string() } },
      async ({ text }, { sendRequest }) => {
        // A server may want to know in the middle of its work whether anybody is still there.
        await sendRequest({ method: 'ping' }, z.object({}))
        notes.push(text)
        return { content: [{ type: 'text', text: `Added: ${text}` }] }
      },
    )
    server.registerTool('drop_notes', { title: 'Drops all' }, async () => {
      notes.length = 0
      return { content: [], isError: true }
    })
    return server
  }
  return { notes, sessions, openServer }
}

/** Login servers on another host are told of by the server itself, with what it needs and no more. */
const tellOf = (login, url) =>
  mcpAuthMetadataRouter({
    resourceServerUrl: new URL(url),
    scopesSupported: ['notes'],
    oauthMetadata: {
      issuer: login.issuer,
      authorization_endpoint: `${login.issuer}/auth`,
      token_endpoint: `${login.issuer}/token`,
      response_types_supported: ['code'],
    },
  })

/**
 * @param {string} url where the server will be reached
 * @param {{ issuer?: string, router?: object, verifyAccessToken: (token: string) => Promise<object> } | null} login
 * @param {boolean} inOnePiece answers without a stream
 */
export function createNotesServer(url, login, inOnePiece = false) {
  const { notes, sessions, openServer } = createNotes()
  const app = createMcpExpressApp({ host: new URL(url).hostname })
  const guards = []
  app.use((request, response, next) => {
    // As the firewalls do that stand before many servers.
    if (request.headers['user-agent']) next()
    else response.status(403).end()
  })
  if (login) {
    app.use(login.router ?? tellOf(login, url))
    const resourceMetadataUrl = `${new URL(url).origin}/.well-known/oauth-protected-resource/mcp`
    guards.push(requireBearerAuth({ verifier: login, resourceMetadataUrl }))
  }
  app.all('/mcp', ...guards, async (request, response) => {
    const id = request.headers['mcp-session-id']
    let transport = sessions.get(id)
    if (id && !transport) {
      // As the protocol's own sample server answers after a restart.
      const error = { code: -32_000, message: 'Bad Request: No valid session ID provided' }
      response.status(400).json({ jsonrpc: '2.0', error, id: null })
      return
    }
    if (!transport) {
      transport = new StreamableHTTPServerTransport({
        sessionIdGenerator: randomUUID,
        enableJsonResponse: inOnePiece,
        onsessioninitialized: (made) => sessions.set(made, transport),
        onsessionclosed: (closed) => sessions.delete(closed),
      })
      await openServer().connect(transport)
    }
    await transport.handleRequest(request, response, request.body)
  })
  return { listener: app, notes, sessions }
}
