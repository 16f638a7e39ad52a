import {
  BridgeError,
  BROWSER_HOST_API,
  PROJECT_PATTERN,
  SESSION_ID_PATTERN,
} from '../../../shared/browser/contract'
import type { Parsed } from '../../../shared/browser/parsed'
import {
  parseControlRequest,
  parseNewTab,
  parseNoteSite,
  parseOpenSession,
  parseSaveTab,
} from '../../../shared/browser/requests'
import { parseStepRequest } from '../../../shared/browser/steps'
import type { BrowserStore } from '../browser-store'
import type { AgentBrowser } from '../sessions/agent-browser'
import type { Screenshot } from '../tab-types'

export interface BridgeServices {
  readonly agent: AgentBrowser
  /** That of the account which the browser works for now. */
  readonly store: () => BrowserStore
}
export type Answer = { readonly status: number; readonly json: unknown } | Screenshot

/**
 * What a handler gets. The body is a function, so it is read only by a route that wants it, and an
 * unknown route is refused without reading any.
 */
interface Call extends BridgeServices {
  readonly query: URLSearchParams
  readonly body: () => Promise<unknown>
}
/**
 * `ids` are the named segments in path order. The session id comes first, decoded and checked.
 * Those after it are still percent-encoded, and the handler decodes them.
 */
type Route = (call: Call, ...ids: readonly string[]) => Answer | Promise<Answer>

const DEFAULT_TEXT = 3000
const MOST_TEXT = 100_000
const DEFAULT_QUALITY = 70

const ok = (json: object): Answer => ({ status: 200, json })
const bad = (message: string) => new BridgeError('bad_request', message)

/**
 * Gives the value of a successful parse, or throws its message as a bad request, so the handlers
 * can go on without a check of their own.
 */
function accept<Value>(parsed: Parsed<Value>): Value {
  if (!parsed.ok) throw bad(parsed.message)
  return parsed.value
}

/** Each "*" is a segment that names something. */
const routes: Readonly<Record<string, Route>> = {
  'GET saved-tabs': ({ store, query }) => ok({ tabs: store().savedTabs(projectIn(query)) }),
  async 'POST saved-tabs'({ store, body }) {
    const { project, ...tab } = accept(parseSaveTab(await body()))
    return ok({ tab: store().saveTab(project, tab) })
  },
  'DELETE saved-tabs'({ store, query }) {
    // Looked at before the project, so a request that lacks both is told about the name. An empty
    // name counts as missing.
    const name = query.get('name')
    if (!name) throw bad('name is required')
    store().deleteSavedTab(projectIn(query), name)
    return ok({ ok: true })
  },

  async 'POST sessions'({ agent, body }) {
    const { sessionId, url: first } = accept(parseOpenSession(await body()))
    // The agent tells whether the session is new: 201 with `resumed` false, or 200 with `resumed`
    // true.
    const { created, url } = agent.open(sessionId, first)
    return {
      status: created ? 201 : 200,
      json: { session_id: sessionId, resumed: !created, url },
    }
  },
  'GET sessions/*': ({ agent }, id = '') => ok(agent.info(id)),
  'DELETE sessions/*'({ agent }, id = '') {
    agent.close(id)
    return ok({ ok: true })
  },

  'GET sessions/*/tabs': async ({ agent }, id = '') => ok({ tabs: await agent.tabs(id) }),
  'POST sessions/*/tabs': async ({ agent, body }, id = '') =>
    ok({ tab: await agent.newTab(id, accept(parseNewTab(await body()))) }),
  'POST sessions/*/tabs/*/activate': async ({ agent }, id = '', tab = '') =>
    ok({ tab: await agent.activateTab(id, decoded(tab, 'the tab id is not valid')) }),
  async 'DELETE sessions/*/tabs/*'({ agent }, id = '', tab = '') {
    await agent.closeTab(id, decoded(tab, 'the tab id is not valid'))
    return ok({ ok: true })
  },

  'GET sessions/*/page': async ({ agent, query }, id = '') =>
    ok(
      await agent.page(
        id,
        textLimit(query.get('max_text')),
        wholeNumber('from', query.get('from') ?? 0),
        query.get('as_seen') === 'true',
      ),
    ),
  'POST sessions/*/action': async ({ agent, body }, id = '') =>
    ok(await agent.action(id, accept(parseStepRequest(await body())))),
  'POST sessions/*/aim': async ({ agent, body }, id = '') =>
    ok(await agent.aim(id, accept(parseStepRequest(await body())))),
  'GET sessions/*/screenshot'({ agent, query }, id = '') {
    // A request that names no format gets jpeg. Any other format is refused, not quietly replaced.
    if ((query.get('format') ?? 'jpeg') !== 'jpeg') throw bad('format must be jpeg')
    return agent.screenshot(id, query.get('annotate') === 'true', jpegQuality(query.get('quality')))
  },
  async 'POST sessions/*/control'({ agent, body }, id = '') {
    const parsed = parseControlRequest(await body())
    // Must come before `accept`, which would make a plain bad request of it. A caller that tries
    // to hand the browser back is told that this is for the person alone.
    if (!parsed.ok && 'personOnly' in parsed) throw new BridgeError('person_only', parsed.message)
    return ok(agent.control(id, accept(parsed)))
  },

  'GET sessions/*/sites': async ({ agent, store }, id = '') =>
    ok({ sites: await agent.sites(id, store().sites()) }),
  async 'POST sessions/*/sites'({ agent, store, body }, id = '') {
    const { site, accountHint } = accept(parseNoteSite(await body()))
    // `sites` takes and returns a list, so the one site goes in as a list of one and is taken out
    // again with what the agent adds.
    const [noted] = await agent.sites(id, [store().noteSite(site, accountHint)])
    return ok({ site: noted })
  },
  async 'DELETE sessions/*/sites/*'({ agent, store }, id = '', segment = '') {
    const named = decoded(segment, 'site must be a host name such as example.com')
    // Goes through the same parser as noting a site, so both arrive at the same spelling: "A.B" is
    // forgotten as "a.b".
    const { site } = accept(parseNoteSite({ site: named }))
    // The result is not used. The call stands before the store is changed, so if the agent throws
    // for this session, the site stays noted.
    await agent.sites(id, [])
    store().forgetSite(site)
    return ok({ ok: true })
  },
}

/** Answers a request of somebody who may call. */
export async function route(
  services: BridgeServices,
  method: string,
  target: string,
  body: () => Promise<unknown>,
): Promise<Answer> {
  const [path = ''] = target.split('?')
  // Compared with the path as sent, so "/healthz/" does not match here and ends as an unknown
  // route.
  if (method === 'GET' && path === '/healthz') return ok({ ok: true, api: BROWSER_HOST_API })
  // Empty segments are dropped, so "//sessions//s/tabs/" counts as "/sessions/s/tabs".
  const segments = path.split('/').filter(Boolean)
  const isName = (place: number) => segments[0] === 'sessions' && place % 2 === 1
  const shape = segments.map((segment, place) => (isName(place) ? '*' : segment)).join('/')
  const name = `${method} ${shape}`
  // Only the table's own keys count, not what each object inherits.
  const found = Object.hasOwn(routes, name) ? routes[name] : undefined
  if (!found) throw new BridgeError('not_found', `no route for ${method} ${path}`)
  const [session, ...ids] = segments.filter((_segment, place) => isName(place))
  // The rest of the target begins with its "?", which URLSearchParams leaves out, or is empty
  // where there is no query.
  const query = new URLSearchParams(target.slice(path.length))
  // The session id is checked only once a route is found, so a bad id on an unknown path gives
  // "not found".
  const named = session === undefined ? [] : [sessionId(session), ...ids]
  return found({ ...services, query, body }, ...named)
}

function sessionId(segment: string): string {
  // Decoded first, so the pattern judges the real characters. "a%ZZ" fails here, and 65 letters
  // fail at the pattern.
  const id = decoded(segment, 'the session id is not valid')
  if (!SESSION_ID_PATTERN.test(id)) throw bad('the session id must match [A-Za-z0-9_-]{1,64}')
  return id
}

function decoded(segment: string, message: string): string {
  try {
    // Throws on a broken escape such as "%ZZ" or "%E0", which would otherwise count as a failure
    // of the bridge, not of the request.
    return decodeURIComponent(segment)
  } catch {
    throw bad(message)
  }
}

function projectIn(query: URLSearchParams): string {
  // A missing project becomes an empty one, which the pattern refuses with the same message.
  const project = query.get('project') ?? ''
  if (!PROJECT_PATTERN.test(project)) throw bad('project must match [A-Za-z0-9_-]{1,64}')
  return project
}

/**
 * Checked first and capped after: -1 is refused, 500000 becomes 100000, and no value at all gives
 * 3000.
 */
const textLimit = (given: string | null): number =>
  Math.min(wholeNumber('max_text', given ?? DEFAULT_TEXT), MOST_TEXT)

function wholeNumber(name: string, given: string | number): number {
  const number = Number(given)
  // Text that is no number becomes NaN, which is not an integer, so it is refused along with
  // fractions and negative numbers.
  if (!Number.isInteger(number) || number < 0) throw bad(`${name} must be a non-negative integer`)
  return number
}

/** What makes no sense as a quality counts as none. */
function jpegQuality(given: string | null): number {
  // Unlike `wholeNumber` this never refuses: 0, 101 and "high" all give 70.
  const quality = Number(given ?? DEFAULT_QUALITY)
  return Number.isInteger(quality) && quality >= 1 && quality <= 100 ? quality : DEFAULT_QUALITY
}
