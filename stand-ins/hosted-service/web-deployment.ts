/*
 * Answers the requests for the hosted page: built files outside the API, and behind it the
 * person's own local server. An API request passes previews first, then admit, then the routes
 * answered here, and only then is a local server opened. From there on the request carries that
 * server's token instead of the person's, and it may still be answered from a colleague's server
 * where something is shared. Local servers are started when first needed and kept in a map for as
 * long as the process runs.
 */
import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { inside, isFile } from '../../node/files'
import { answerOnce } from '../../node/http/once'
import { json, notFound, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { findRoute, route } from '../../node/http/router'
import { callOf, methodOf } from '../../node/http/serve'
import type { Answer } from '../../node/http/serve'
import { createAgent } from '../../local-server/choose-agent'
import { signInWayBack } from '../../local-server/routes/connector-sign-ins'
import { previewRoutes } from '../../local-server/routes/artifacts/artifacts'
import { watchClock } from '../../local-server/schedules/clock'
import { createLocalServer } from '../../local-server/server'
import type { LocalServer } from '../../local-server/server'
import { openPreviews } from '../../local-server/store/previews'
import type { Previews } from '../../local-server/store/previews'
import { LOCAL_WEB_HOST } from '../../shared/web-page/app-origins'
import type { Account, Accounts, Organization } from './accounts'
import { openColleagueSkills } from './colleague-skills'
import { sharedAppRoutes, sharedProjectRoutes } from './colleagues'
import { openDatabases } from './databases'
import { isAdmin, isColleague } from './directory'
import pickerWidget from './other-services/picker-widget.js?raw'
import { OTHER_SERVICES } from './other-services/routes'
import { readSharedDocument, reviewerRoutes } from './publications/reviewer-routes'
import type { Publications } from './publications/store'
import type { Tokens } from './tokens'
import type { Trial } from './trial'

const API = '/api/v1'
const EXPECTED_ORGANIZATION = 'x-brisel-expected-organization-id'

interface Deployment {
  readonly accounts: Accounts
  readonly tokens: Tokens
  readonly publications: Publications
  readonly trial: Trial
  /** The built page. */
  readonly page: string
  /** Where the local servers of its people keep their data. */
  readonly data: string
}

/** The page has a name of its own, by which its requests are told from those of the services. */
export const isForPage = ({ headers }: IncomingMessage) =>
  headers.host?.replace(/:\d+$/, '') === LOCAL_WEB_HOST

/**
 * The hosted page and the API behind it: each person has a local server in each organisation, and no
 * request reaches one of another.
 */
export function webDeployment(deployment: Deployment): Answer {
  // One store for both sides: the local servers get it too, so the routes here can find what those
  // servers put in.
  const previews = openPreviews()
  const shown = [...previewRoutes(previews), signInWayBack]
  const tenants = openTenants(deployment, previews)
  const databases = openDatabases(deployment.data)
  const once = answerOnce()
  const files = [
    route('GET /brand/brand.js', () => ({
      kind: 'bytes',
      body: pickerWidget,
      type: 'text/javascript; charset=utf-8',
    })),
    route('GET /{path*}', ({ params: { path = '' } }) => fileReply(deployment.page, path)),
  ]

  return async (request, url) => {
    const method = methodOf(request)
    // Without a matching route the result is an empty value and no promise, so callers can test it
    // without waiting and go on to the next group.
    const run = (found: ReturnType<typeof findRoute>) =>
      found && once(request, () => found.handler(callOf(request, url, found.params)))
    if (!url.pathname.startsWith(`${API}/`)) {
      // What no file route takes, another method for instance, also gets the start page.
      return (await run(findRoute(files, method, url.pathname))) ?? start(deployment.page)
    }
    // "/api/v1/health" becomes "/health", the form in which the routes below and the local
    // servers' paths are written.
    const path = url.pathname.slice(API.length)
    // Matched before admit, so these need no access token; a preview is found by the secret in its
    // address.
    const preview = run(findRoute(shown, method, path))
    if (preview) return preview
    const member = admit(request, deployment)
    if ('refusal' in member) return member.refusal
    // These come before the local server and hide its routes of the same path: a request under
    // "/coding/" ends here with a 404 and starts no server.
    const routes = [
      ...ownRoutes(member),
      ...noCodeMode,
      ...databases.routesOf(member.organization.id),
      ...reviewerRoutes(deployment.publications, member.account, path),
    ]
    const own = run(findRoute(routes, method, path))
    if (own) return own
    // Taken from the socket, not from the Host header, so it names the port on which the request
    // really arrived.
    const origin = `http://127.0.0.1:${request.socket.localPort}`
    const { account, organization } = member
    const tenant = await tenants.open(account.id, organization.id, origin)
    // The server acts in the person's name where they share something.
    request.headers['x-verdile-authorization'] = request.headers.authorization
    // The local server knows this token, not the person's. The person's own had to be copied to
    // the other header first, as this line overwrites it.
    request.headers.authorization = `Bearer ${tenants.authToken}`
    // On the desktop, the app itself asks for pages.
    if (path.startsWith('/connectors/notion/')) {
      request.headers['x-brisel-app-secret'] = tenants.appSecret
    }
    // Gives the document where the path names one shared with this person, and otherwise nothing,
    // so that the request goes on. The callback lets the owner's server answer in place of the
    // reader's.
    const document = await readSharedDocument(
      deployment.publications,
      deployment.accounts,
      account.id,
      { method, path },
      async (owner) => {
        // What their server does by itself is done in the name of whoever came in last.
        delete request.headers['x-verdile-authorization']
        // Opened under the reader's organisation, so the answer comes from what the owner keeps in
        // that same one.
        return (await tenants.open(owner, organization.id, origin)).answer(request, url)
      },
    )
    if (document) return document
    // Handed over as functions: no colleague's server is opened and no wish is read until one of
    // them is called.
    const shared = {
      others: () => tenants.others(account.id, organization.id, origin),
      openProjects: () => deployment.trial.wishes().openProjects,
    }
    const ofOthers = [
      ...sharedAppRoutes({ account, stores: tenant.stores }, shared),
      ...sharedProjectRoutes(shared, async () => tenant.answer(request, url)),
    ]
    // The person's own server comes last and takes whatever none of the groups above has claimed.
    return run(findRoute(ofOthers, method, path)) ?? tenant.answer(request, url)
  }
}

/** The page asks the identity server from an origin of its own. */
export function greetPage({ method, headers }: IncomingMessage, response: ServerResponse) {
  // Runs ahead of the answering listener and merely sets headers; it never ends the response. The
  // answer to an OPTIONS request itself comes from the service.
  const { origin } = headers
  if (!origin || !/^http:\/\/brisel\.localhost(:\d+)?$/.test(origin)) return
  // The origin is repeated word for word because browsers refuse "*" where credentials are
  // allowed. Vary keeps a cache from giving this answer to another origin.
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Credentials', 'true')
  response.setHeader('Vary', 'Origin')
  // The two headers below matter only to the browser's question beforehand, so other requests go
  // without them.
  if (method !== 'OPTIONS') return
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT')
  response.setHeader('Access-Control-Allow-Headers', 'Accept, Authorization, Content-Type')
}

// --- Who may come in --------------------------------------------------------------------------

interface Admitted {
  readonly account: Account
  readonly organization: Organization
}
/**
 * Callers tell the two apart by asking whether "refusal" is in it; after that check, account and
 * organisation are both present.
 */
type Member = Admitted | { readonly refusal: Reply }

/** A page that still works for another organisation must load anew before it does anything. */
const RELOAD: Reply = {
  kind: 'json',
  status: 409,
  body: { detail: 'The active organization changed.', code: 'organization_changed' },
  headers: { 'X-Brisel-Organization-Reload': 'required' },
}

/**
 * Finds the person by the token, then their active organisation among those they belong to. An
 * unknown person gets 401; an organisation that is missing or does not match gets 409, which tells
 * the page to load anew.
 */
function admit(request: IncomingMessage, { accounts, tokens }: Deployment): Member {
  const { authorization, [EXPECTED_ORGANIZATION]: expected } = request.headers
  const account = accounts.get(tokens.accountOf(authorization) ?? '')
  if (!account) return { refusal: refuse(401, 'Sign in to go on.', 'unauthorized') }
  const organization = accounts
    .organizationsOf(account)
    .find(({ id }) => id === account.activeOrganization)
  // The token must always name the active organisation, while the header counts only if it was
  // sent: without it the active one stands in and matches itself. With "a" active, a token for "a"
  // and a header "b" lead to a reload, and so does a token that names none.
  const claimed = [tokens.organizationOf(authorization), expected ?? organization?.id]
  return organization && claimed.every((id) => id === organization.id)
    ? { account, organization }
    : { refusal: RELOAD }
}

// --- What it answers itself -------------------------------------------------------------------

const ownRoutes = ({ account, organization: { name } }: Admitted) => [
  route('GET /health', () =>
    json({
      status: 'ok',
      config_ready: true,
      provider: 'Verdile',
      org_mode: true,
      live_apps: true,
      artifact_websites: true,
      docs_enabled: true,
    }),
  ),
  route('GET /capabilities/organization-switch', () =>
    json({ protocolVersion: 1, expectedOrganizationEnforced: true, enabled: true }),
  ),
  route('GET /skills/sharing-capabilities', () => {
    // A personal organisation has nobody to share with, so everything is off, even for an admin.
    // In a company, a member who is no admin sees sharing enabled but may not share.
    const enabled = !name.startsWith('personal_')
    const canShare = enabled && isAdmin(account)
    return json({
      enabled,
      canShareArtifactsOrg: canShare,
      canShareSkillsOrg: canShare,
      canWriteSkillsOrg: canShare,
    })
  }),
  route('GET /settings/install-status', () =>
    json({ vekkoInstalled: true, serverDepsReady: true }),
  ),
  route('GET /settings/raw', () => refuse(403, 'This deployment keeps its settings file.')),
  route('POST /settings/raw', () => refuse(403, 'This deployment keeps its settings file.')),
]

/** Who signs in here need not be the person whose machine this is. */
const noCodeMode = (['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const).map((method) =>
  route(`${method} /coding/{path*}`, () => notFound('Code mode')),
)

const start = (page: string): Reply => ({ kind: 'file', path: join(page, 'index.html') })

/** Every address that names no file is one of the page's own. */
async function fileReply(page: string, path: string): Promise<Reply> {
  // "settings/profile" has no extension and gets the start page, as does the empty path.
  // "assets/main.js" is looked up, and if it is missing the answer is 404 rather than HTML under a
  // script's name.
  if (extname(path) === '') return start(page)
  const file = await inside(page, path)
  return file && (await isFile(file)) ? { kind: 'file', path: file } : notFound('This file')
}

// --- The local servers ------------------------------------------------------------------------

/** They share their previews: a preview's address holds a secret, and does not say whose it is. */
function openTenants({ data, accounts }: Deployment, previews: Previews) {
  const skillsFor = openColleagueSkills(data, accounts)
  const secret = () => randomBytes(32).toString('hex')
  // Drawn anew at each start and the same for all local servers. They do not tell people apart:
  // which server gets a request is decided by the account and organisation that admit found.
  const keys = { authToken: secret(), appSecret: secret(), windowProof: secret() }
  // Holds promises rather than servers, so a request that comes while a server is still starting
  // waits for that same start.
  const tenants = new Map<string, Promise<LocalServer>>()

  async function startFor(
    account: string,
    organization: string,
    hostedOrigin: string,
  ): Promise<LocalServer> {
    // One folder for each person in each organisation, such as "mira/bakery" under the data
    // folder. The search for colleagues below looks for this same path, so the two must change
    // together.
    const root = join(data, account, organization)
    const launch = {
      ...keys,
      root,
      home: root,
      owner: account,
      release: '0.26.12.3.2',
      hostedOrigin,
      servicesOrigin: hostedOrigin + OTHER_SERVICES,
    }
    const agent = createAgent(process.env, false, true)
    const skills = skillsFor(account, organization)
    const server = await createLocalServer(launch, agent, previews, undefined, skills)
    // What is scheduled runs also while no page is open.
    watchClock(server.scheduler)
    return server
  }
  const open = (account: string, organization: string, hostedOrigin: string) => {
    const key = `${account}/${organization}`
    // Stored before the start has finished: two requests at once would otherwise run two servers
    // on one folder. The origin counts only at the first opening; later ones are ignored.
    const tenant = tenants.get(key) ?? startFor(account, organization, hostedOrigin)
    tenants.set(key, tenant)
    return tenant
  }
  return {
    authToken: keys.authToken,
    appSecret: keys.appSecret,
    open,
    /** Who has never worked there has nothing to share. */
    others: (person: string, organization: string, hostedOrigin: string) =>
      Promise.all(
        accounts
          .list()
          .filter((one) => one.id !== person && isColleague(one, organization))
          .filter(({ id }) => existsSync(join(data, id, organization)))
          .map(async (account) => {
            // Starts the colleague's server if it is not running yet. They open side by side, and
            // one that fails makes the whole list fail.
            const { stores } = await open(account.id, organization, hostedOrigin)
            return { account, stores }
          }),
      ),
  }
}
