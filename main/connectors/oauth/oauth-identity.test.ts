/*
 * Runs the identity lookup against made-up pages instead of real services, and compares the bodies
 * of revoke requests. Calls to services and to the local server end in the same lookup, which also
 * records what was asked.
 */
import { expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../../shared/json'
import { fetchAccountIdentity } from './oauth-identity'
import { buildRevokeRequest } from './revoke-request'

/**
 * Keyed by host and path, by path alone, or by the subject of a GraphQL query. A number answers
 * with that bare status, anything else is the JSON body.
 */
type Pages = Readonly<Record<string, JsonRecord | readonly JsonRecord[] | number>>

/** Asks services that know only these pages; GraphQL questions are told apart by their subject. */
async function identify(engine: string, pages: Pages, extra: JsonRecord = {}) {
  const asked: string[] = []
  const answer = (url: string, body: unknown) => {
    // A path for the local server has no host, so the base lends it one; a full address ignores
    // the base.
    const { pathname, host } = new URL(url, 'http://server')
    // A body with "query { viewer { email name } }" gives "viewer". A missing body becomes the
    // text "undefined" or "null", which doesn't match, so the path is used.
    const subject = /query \{ (\w+)/.exec(String(body))?.[1]
    // The host's own page goes first, which lets the two PostHog regions answer differently.
    const page = pages[`${host}${pathname}`] ?? pages[subject ?? pathname] ?? 404
    asked.push(subject ?? pathname)
    return typeof page === 'number' ? new Response(null, { status: page }) : Response.json(page)
  }
  const identity = await fetchAccountIdentity(engine, 'token', extra, {
    send: async (url, { body }) => answer(url, body),
    ask: async (path, request) => {
      // The body is noted before answer notes the path, so asked[0] is the body.
      asked.push(JSON.stringify(request?.body))
      return answer(path, null)
    },
  })
  return { identity, asked }
}

/**
 * The outer viewer is the key of the page, the inner ones are the GraphQL answer.
 */
const linear = { viewer: { data: { viewer: { email: 'a@b', name: 'Ann' } } } }
const slackUser = { ok: true, user_id: 'U1', team_id: 'T1', team: 'Bakery' }
const posthogUser = { email: 'a@b', first_name: 'Ann' }

// PostHog's first region answers 401, so the second is asked: the first organization's id gives
// "a@b:1", while both names are joined. Slack without a profile falls back to the user id, hence
// "U1:T1". An engine without a fetcher of its own is looked up at Google.
test.each<[string, Pages, JsonRecord]>([
  ['gmail', { '/oauth2/v1/userinfo': { email: 'a@b' } }, { email: 'a@b' }],
  ['a_new_google_product', { '/oauth2/v1/userinfo': { email: 'a@b' } }, { email: 'a@b' }],
  ['gmail', {}, { email: '' }],
  ['github', { '/user': { email: null, login: 'ann' } }, { email: 'ann' }],
  [
    'linear',
    { ...linear, organization: { data: { organization: { id: 'o', name: 'Bakery' } } } },
    { email: 'a@b:o', name: 'Bakery' },
  ],
  ['linear', { ...linear, organization: { errors: [] } }, { email: 'a@b', name: 'Ann' }],
  [
    'posthog',
    {
      'us.posthog.com/api/users/@me/': 401,
      'eu.posthog.com/api/users/@me/': posthogUser,
      'eu.posthog.com/api/organizations/': {
        results: [
          { id: '1', name: 'One' },
          { id: '2', name: 'Two' },
        ],
      },
    },
    { email: 'a@b:1', name: 'One, Two' },
  ],
  ['posthog', { '/api/users/@me/': posthogUser }, { email: 'a@b', name: 'Ann' }],
  [
    'supabase',
    { '/v1/organizations': 403, '/v1/projects': 401 },
    {
      email: '',
      reason:
        'Supabase lookup failed (organizations endpoint returned 403; projects endpoint returned 401).',
    },
  ],
  [
    'supabase',
    { '/v1/organizations': 403, '/v1/projects': [{}, { organization_slug: 's' }] },
    { email: 'org:s', name: 's' },
  ],
  [
    'slack',
    { '/api/auth.test': { ok: false, error: 'invalid_auth' } },
    { email: '', reason: 'Slack auth.test failed: invalid_auth' },
  ],
  [
    'slack',
    { '/api/auth.test': slackUser, '/api/users.info': { ok: true, user: {} } },
    { email: 'U1:T1', name: 'Bakery' },
  ],
  [
    'hubspot',
    { '/connectors/oauth/hubspot/mcp/identity': { account_email: 'a@b', account_name: 'A' } },
    { email: 'a@b', name: 'A' },
  ],
  ['hubspot', {}, { email: '', reason: 'HubSpot identity lookup failed (404).' }],
])('%s with %j', async (engine, pages, expected) => {
  expect((await identify(engine, pages)).identity).toEqual(expected)
})

test("Notion's workspace is told to the server, and its absence noted", async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const pages = { '/connectors/oauth/notion/mcp/identity': { account_email: 'a@b:w' } }
  const { identity, asked } = await identify('notion', pages, { workspace_id: 'w', owner: {} })
  expect(identity).toEqual({ email: 'a@b:w' })
  // Compared as text, so the order of keys counts, and owner must not be passed on.
  expect(asked[0]).toBe('{"access_token":"token","workspace_id":"w"}')
  expect(warn).not.toHaveBeenCalled()
  await identify('notion', pages)
  // The spy counts from the start of the test, so the one warning belongs to the second call.
  expect(warn).toHaveBeenCalledOnce()
})

test('a grant is ended the way its service wants it', () => {
  const client = { clientId: 'a', clientSecret: 's' }
  const bodyFor = (engine: string) => buildRevokeRequest(engine, 't', client).body
  expect(bodyFor('github')).toBe('token=t')
  expect(bodyFor('notion')).toBe('token=t&client_id=a')
  // Parsed first, since the order of keys in this JSON body doesn't matter.
  expect(JSON.parse(bodyFor('supabase'))).toEqual({
    client_id: 'a',
    client_secret: 's',
    refresh_token: 't',
  })
})
