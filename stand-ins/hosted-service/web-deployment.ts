import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { createServer } from 'node:http'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { extname, join, normalize, sep } from 'node:path'
import { json, refuse } from '../http/replies'
import type { Reply } from '../http/replies'
import { findRoute, route } from '../http/router'
import { callOf, methodOf } from '../http/serve'
import { writeReply } from '../http/write-reply'
import { createAgent } from '../local-server/agent/choose'
import { createLocalServer } from '../local-server/server'
import type { Accounts, Organization } from './accounts'
import type { Tokens } from './tokens'

const API = '/api/v1'
const EXPECTED_ORGANIZATION = 'x-brisel-expected-organization-id'

interface Deployment {
  readonly accounts: Accounts
  readonly tokens: Tokens
  /** The built page. */
  readonly page: string
  /** Where the local servers of its people keep their data. */
  readonly data: string
}

/**
 * The hosted page and the API behind it, told from the other services by its name: each person has a
 * local server in each organisation, and no request reaches one of another.
 */
export function withWebDeployment(services: Server, deployment: Deployment): Server {
  const tenants = openTenants(deployment.data)
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const url = new URL(request.url ?? '/', 'http://127.0.0.1')
    if (isPreview(url.pathname)) return tenants.latest()?.emit('request', request, response)
    if (!url.pathname.startsWith(`${API}/`)) {
      return writeReply(fileReply(deployment.page, url.pathname), request, response)
    }
    const member = admit(request, deployment)
    if ('refusal' in member) return writeReply(member.refusal, request, response)
    const found = findRoute(
      ownRoutes(member.organization),
      methodOf(request),
      url.pathname.slice(API.length),
    )
    if (found) {
      return writeReply(await found.handler(callOf(request, url, found.params)), request, response)
    }
    const tenant = await tenants.open(member.account, member.organization.id)
    request.headers.authorization = `Bearer ${tenants.authToken}`
    return tenant.emit('request', request, response)
  }
  return createServer((request, response) => {
    if (!request.headers.host?.startsWith('brisel.')) {
      if (greetPage(request, response)) services.emit('request', request, response)
      return
    }
    answer(request, response).catch((error: unknown) => {
      console.error(`${request.method} ${request.url} failed:`, error)
      response.destroy()
    })
  })
}

// --- Who may come in --------------------------------------------------------------------------

type Member =
  | { readonly account: string; readonly organization: Organization }
  | { readonly refusal: Reply }

/** A page that still works for another organisation must load anew before it does anything. */
const RELOAD: Reply = {
  kind: 'json',
  status: 409,
  body: { detail: 'The active organization changed.', code: 'organization_changed' },
  headers: { 'X-Brisel-Organization-Reload': 'required' },
}

function admit(request: IncomingMessage, { accounts, tokens }: Deployment): Member {
  const { authorization, [EXPECTED_ORGANIZATION]: expected } = request.headers
  const account = accounts.get(tokens.accountOf(authorization) ?? '')
  if (!account) return { refusal: refuse(401, 'Sign in to go on.', 'unauthorized') }
  const organization = accounts
    .organizationsOf(account)
    .find(({ id }) => id === account.activeOrganization)
  const claimed = [tokens.organizationOf(authorization), expected ?? organization?.id]
  return organization && claimed.every((id) => id === organization.id)
    ? { account: account.id, organization }
    : { refusal: RELOAD }
}

/** The page asks the identity server from an origin of its own. True when there is more to answer. */
function greetPage({ method, headers }: IncomingMessage, response: ServerResponse): boolean {
  const { origin } = headers
  if (!origin || !/^http:\/\/brisel\.localhost(:\d+)?$/.test(origin)) return true
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Credentials', 'true')
  response.setHeader('Vary', 'Origin')
  if (method !== 'OPTIONS') return true
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT')
  response.setHeader('Access-Control-Allow-Headers', 'Accept, Authorization, Content-Type')
  response.writeHead(204).end()
  return false
}

// --- What it answers itself -------------------------------------------------------------------

const ownRoutes = ({ name, displayName }: Organization) => [
  route('GET /health', () =>
    json({ status: 'ok', config_ready: true, provider: 'Verdile', org_mode: true }),
  ),
  route('GET /capabilities/organization-switch', () =>
    json({ protocolVersion: 1, expectedOrganizationEnforced: true, enabled: true }),
  ),
  route('GET /org-branding', () => {
    const accent = ACCENTS.get(name)
    const names = { org_name: displayName, sidebar_title: displayName }
    return json({ enabled: accent !== undefined, ...names, appearance: { accent } })
  }),
  route('GET /settings/install-status', () =>
    json({ vekkoInstalled: true, serverDepsReady: true }),
  ),
  route('GET /settings/raw', () => refuse(403, 'This deployment keeps its settings file.')),
  route('POST /settings/raw', () => refuse(403, 'This deployment keeps its settings file.')),
]

/** Companies have a look of their own. */
const ACCENTS = new Map([
  ['nordlicht', '#c2571b'],
  ['harbour-market', '#3b6fd4'],
])

/** Every address that names no file is one of the page's own. */
function fileReply(page: string, path: string): Reply {
  const file = normalize(join(page, decodeURIComponent(path)))
  const isInside = file.startsWith(page + sep)
  if (isInside && extname(file) !== '') {
    return existsSync(file) ? { kind: 'file', path: file } : refuse(404, 'There is no such file.')
  }
  return { kind: 'file', path: join(page, 'index.html') }
}

// --- The local servers ------------------------------------------------------------------------

/** A preview's address holds a secret in place of a token. */
const isPreview = (path: string) =>
  path.startsWith('/preview/') || path.startsWith(`${API}/previews/`)

function openTenants(data: string) {
  const secret = () => randomBytes(32).toString('hex')
  const keys = { authToken: secret(), appSecret: secret(), windowProof: secret() }
  const tenants = new Map<string, Promise<Server>>()
  let latest: Server | null = null

  async function start(account: string, organization: string): Promise<Server> {
    const root = join(data, account, organization)
    const launch = { ...keys, root, home: root, owner: account, release: '0.26.12.3.2' }
    return (await createLocalServer(launch, createAgent(process.env))).http
  }
  return {
    authToken: keys.authToken,
    latest: () => latest,
    async open(account: string, organization: string): Promise<Server> {
      const key = `${account}/${organization}`
      const tenant = tenants.get(key) ?? start(account, organization)
      tenants.set(key, tenant)
      latest = await tenant
      return latest
    },
  }
}
