import { diagnostic } from '../../../shared/diagnostics'
import { asRecord, isText, type JsonRecord, recordsOf, trimmed } from '../../../shared/json'
import { fetchWithSecret } from '../../../node/system-fetch'
import { messageOf } from '../../../node/fetch-error'
import { type AskServer, askServer, recordIn } from '../server-requests'
import { type Provider, providerAddress } from './provider-addresses'

/**
 * Whose account a sign-in has opened. The key names the account for good: where one person can be in
 * several workspaces, the workspace is a part of it, so that a second one is a second connection.
 */
export interface AccountIdentity {
  /** Empty when nobody could be named. */
  readonly email: string
  readonly name?: string
  /** Why nobody was, for the person to read. */
  readonly reason?: string
}

/** A service's own calls, with the token that it has just given. */
interface Asked {
  readonly get: (provider: Provider, path: string, accept?: string) => Promise<Response>
  readonly post: (provider: Provider, path: string, body: object) => Promise<Response>
  readonly askServer: AskServer
  readonly accessToken: string
  /** What else came with the token. */
  readonly extra: JsonRecord
}
interface IdentityRequest {
  readonly method?: string
  readonly headers: Readonly<Record<string, string>>
  readonly body?: string
}
type Fetcher = (asked: Asked) => Promise<AccountIdentity>

const NOBODY: AccountIdentity = { email: '' }
const TIMEOUT_MS = 30_000
/** The one account or, in a workspace, the one membership of it. */
const inWorkspace = (person: string, workspace: string) =>
  workspace ? `${person}:${workspace}` : person
const named = (email: string, name: string): AccountIdentity => (name ? { email, name } : { email })

// --- Services that say it themselves ---------------------------------------------------------

const fetchGoogleIdentity: Fetcher = async ({ get }) => {
  const response = await get('google', '/oauth2/v1/userinfo')
  return response.ok ? { email: trimmed((await recordIn(response))['email']) } : NOBODY
}

const fetchLinearIdentity: Fetcher = async ({ post }) => {
  const ask = (query: string) => post('linear', '/graphql', { query })
  const response = await ask('query { viewer { email name } }')
  const viewer = response.ok ? asRecord(asRecord((await recordIn(response))['data'])['viewer']) : {}
  const email = trimmed(viewer['email'])
  if (!email) return NOBODY
  // Apart from the first question, which must not fail with this one.
  const workspace = await ask('query { organization { id name } }').then(
    async (answer) => {
      const { data, errors } = await recordIn(answer)
      return answer.ok && errors === undefined ? asRecord(asRecord(data)['organization']) : {}
    },
    (error: unknown): JsonRecord => {
      const event =
        'oauth_identity_could_not_fetch_linear_workspace_identity_falling_back_to_bare_email'
      diagnostic('main.oauth-identity', 'WARNING', event, error)
      return {}
    },
  )
  const id = trimmed(workspace['id'])
  return named(
    inWorkspace(email, id),
    (id && trimmed(workspace['name'])) || trimmed(viewer['name']),
  )
}

const fetchGithubIdentity: Fetcher = async ({ get }) => {
  const response = await get('github', '/user', 'application/vnd.github+json')
  if (!response.ok) return NOBODY
  const { email, login } = await recordIn(response)
  return { email: trimmed(email) || trimmed(login) }
}

/** A sign-in is the same everywhere, but its data lies in one region. */
const POSTHOG_API_HOSTS: readonly Provider[] = ['posthogUs', 'posthogEu']

const fetchPostHogIdentity: Fetcher = async ({ get }) => {
  for (const host of POSTHOG_API_HOSTS) {
    const response = await get(host, '/api/users/@me/')
    if (!response.ok) continue
    const { email, first_name: first, last_name: last } = await recordIn(response)
    const organizations = await get(host, '/api/organizations/').then(listIn, () => [])
    const person = [trimmed(first), trimmed(last)].filter(Boolean).join(' ')
    const names = organizations.map(({ name }) => trimmed(name)).filter(Boolean)
    const id = trimmed(organizations[0]?.['id'])
    return named(trimmed(email) && inWorkspace(trimmed(email), id), names.join(', ') || person)
  }
  return NOBODY
}

/** The list of an answer, which may stand by itself or below a name. */
async function listIn(response: Response, name = 'results'): Promise<readonly JsonRecord[]> {
  if (!response.ok) return []
  const answer: unknown = await response.json()
  return recordsOf(Array.isArray(answer) ? answer : asRecord(answer)[name])
}

const fetchSupabaseIdentity: Fetcher = async ({ get }) => {
  const response = await get('supabase', '/v1/organizations')
  let organizations = await listIn(response, 'organizations')
  if (organizations.length === 0) {
    // Some grants open the projects and not the list of organisations.
    const projects = await get('supabase', '/v1/projects')
    if (!projects.ok) {
      const first = response.ok ? '' : `organizations endpoint returned ${response.status}`
      const second = `projects endpoint returned ${projects.status}`
      return { email: '', reason: `Supabase lookup failed (${first}; ${second}).` }
    }
    organizations = (await listIn(projects)).map((project) => ({
      slug: project['organization_slug'],
      name: project['organization_name'],
    }))
  }
  const found = organizations.find(({ slug }) => trimmed(slug))
  if (!found) return NOBODY
  const slug = trimmed(found['slug'])
  return { email: `org:${slug}`, name: trimmed(found['name']) || slug }
}

const fetchSlackIdentity: Fetcher = async ({ get }) => {
  const call = async (method: string, query = ''): Promise<JsonRecord> => {
    const response = await get('slack', `/api/${method}${query}`)
    const answer = await recordIn(response)
    // A failure comes with status 200 as well.
    if (response.ok && answer['ok'] === true) return answer
    throw new Error(`Slack ${method} failed: ${trimmed(answer['error']) || response.status}`)
  }
  try {
    const { user_id: userId, team_id: teamId, team } = await call('auth.test')
    const user = trimmed(userId)
    if (!user) return { email: '', reason: 'Slack returned no user for this token.' }
    const info = await call('users.info', `?${new URLSearchParams({ user })}`)
    const person = trimmed(asRecord(asRecord(info['user'])['profile'])['email']) || user
    return { email: inWorkspace(person, trimmed(teamId)), name: trimmed(team) || person }
  } catch (error) {
    return { email: '', reason: messageOf(error) || 'Slack identity lookup failed.' }
  }
}

// --- Services that only speak to tools: the local server asks them ----------------------------

/** Their answer comes by way of the local server, which must be proved before it gets the token. */
export const IDENTIFIED_BY_SERVER: readonly string[] = ['hubspot', 'notion']

async function askBridge(
  { askServer: ask, accessToken }: Asked,
  [engine, label]: readonly [string, string],
  workspace: object = {},
): Promise<AccountIdentity> {
  const body = { access_token: accessToken, ...workspace }
  const response = await ask(`/connectors/oauth/${engine}/mcp/identity`, { method: 'POST', body })
  const { account_email: email, account_name: name, detail } = await recordIn(response)
  if (response.ok) return named(trimmed(email), trimmed(name))
  const reason = trimmed(detail) || `${label} identity lookup failed (${response.status}).`
  return { email: '', reason }
}

const fetchHubspotIdentity: Fetcher = (asked) => askBridge(asked, ['hubspot', 'HubSpot'])

const fetchNotionIdentity: Fetcher = (asked) => {
  const { workspace_id: id, workspace_name: name } = asked.extra
  if (!isText(id)) {
    diagnostic('main.oauth-identity', 'WARNING', 'notion_token_response_has_no_workspace_id')
  }
  return askBridge(asked, ['notion', 'Notion'], {
    ...(isText(id) && { workspace_id: id }),
    ...(isText(name) && { workspace_name: name }),
  })
}

/** All others are Google's. */
const FETCHERS: ReadonlyMap<string, Fetcher> = new Map(
  Object.entries({
    linear: fetchLinearIdentity,
    github: fetchGithubIdentity,
    posthog: fetchPostHogIdentity,
    supabase: fetchSupabaseIdentity,
    hubspot: fetchHubspotIdentity,
    notion: fetchNotionIdentity,
    slack: fetchSlackIdentity,
  }),
)

/** Never rejects. */
export async function fetchAccountIdentity(
  engine: string,
  accessToken: string,
  extra: JsonRecord,
  { send = fetchWithSecret, ask = askServer } = {},
): Promise<AccountIdentity> {
  const request = (provider: Provider, path: string, options: IdentityRequest) => {
    const headers = { Authorization: `Bearer ${accessToken}`, ...options.headers }
    const signal = AbortSignal.timeout(TIMEOUT_MS)
    return send(providerAddress(provider) + path, { ...options, headers, signal })
  }
  const fetcher = FETCHERS.get(engine) ?? fetchGoogleIdentity
  try {
    return await fetcher({
      get: (provider, path, accept = 'application/json') =>
        request(provider, path, { headers: { Accept: accept } }),
      post: (provider, path, body) =>
        request(provider, path, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body: JSON.stringify(body),
        }),
      askServer: ask,
      accessToken,
      extra,
    })
  } catch {
    return NOBODY
  }
}
