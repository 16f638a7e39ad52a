/*
 * Turns untyped values from outside into typed requests. Readers of request bodies answer with a
 * `Parsed` value whose refusal can be shown to the agent, while those for a wait condition, the
 * pane's bounds and a login give null without a reason. Checks run from top to bottom and the
 * first failure is the answer. Results are built anew from the known fields, so surplus fields of
 * a body are dropped, and nothing is kept between calls.
 */
import type { LoginAnswer, StageBounds } from '../ipc-records'
import { isRecord, trimmed } from '../json'
import { MAX_CONTROL_REASON, navigableUrl, PROJECT_PATTERN, SESSION_ID_PATTERN } from './contract'
import { accepted, NOT_AN_ADDRESS, NOT_AN_OBJECT, refused, type Parsed } from './parsed'

export interface OpenSessionRequest {
  readonly sessionId: string
  /** None opens a blank tab. */
  readonly url: string | null
}

/** What brings the browser back to the agent by itself. */
export type HandOverWaitFor =
  | { readonly page: 'changes' }
  | { readonly element: number; readonly state: 'checked' | 'filled' }

/**
 * `holder` has a single value because a request naming the agent is refused before this shape is
 * built.
 */
export interface ControlRequest {
  readonly holder: 'human'
  readonly reason: string
  readonly waitFor?: HandOverWaitFor
}
/**
 * `site` is trimmed and in lower case, so two spellings of one host compare equal. `accountHint`
 * is an empty text where none was given.
 */
export interface NoteSiteRequest {
  readonly site: string
  readonly accountHint: string
}
export interface SaveTabRequest {
  readonly project: string
  readonly name: string
  readonly url: string
  readonly notes: string
}

const MAX_SITE = 253
const MAX_HINT = 200
const MAX_TAB_NAME = 200
const MAX_NOTES = 2000
const MAX_STAGE = 16_384
const MAX_LOGIN_TEXT = 1024

const BAD_SITE = refused('site must be a host name such as example.com')

/**
 * The limit itself is allowed. Length counts UTF-16 units, so one emoji can take two or more.
 */
const isTextWithin = (value: unknown, most: number): value is string =>
  typeof value === 'string' && value.length <= most

/**
 * Patterns passed here need `^` and `$`, or a match in the middle would do. They must not carry
 * the `g` flag, with which `test` remembers its position between calls.
 */
const matches = (value: unknown, pattern: RegExp): value is string =>
  typeof value === 'string' && pattern.test(value)

/** An address that may be left out. */
function parseAddress(value: unknown): Parsed<string | null> {
  // An empty text counts as left out, but any other value that is no web address is refused, not
  // ignored.
  if (value === undefined || value === null || value === '') return accepted(null)
  const url = navigableUrl(value)
  return url === null ? NOT_AN_ADDRESS : accepted(url)
}

export function parseOpenSession(body: unknown): Parsed<OpenSessionRequest> {
  if (!isRecord(body)) return NOT_AN_OBJECT
  const sessionId = body.session_id
  if (!matches(sessionId, SESSION_ID_PATTERN))
    return refused('session_id must match [A-Za-z0-9_-]{1,64}')
  const url = parseAddress(body.url)
  return url.ok ? accepted({ sessionId, url: url.value }) : url
}

/** The address of a new tab. No body at all asks for a blank one. */
export function parseNewTab(body: unknown): Parsed<string | null> {
  // Only a missing body means a blank tab. Null is a body of the wrong kind and gets the refusal
  // below.
  if (body === undefined) return accepted(null)
  return isRecord(body) ? parseAddress(body.url) : NOT_AN_OBJECT
}

export function parseWaitFor(value: unknown): HandOverWaitFor | null {
  if (!isRecord(value)) return null
  const { page, element, state } = value
  // Sorting makes the order of the keys irrelevant, and joining them catches extras: `{ state,
  // element }` gives 'element,state', while `page` with `extra` gives 'extra,page' and matches
  // neither form.
  const keys = Object.keys(value).toSorted().join()
  if (keys === 'page') return page === 'changes' ? { page } : null
  if (keys !== 'element,state' || (state !== 'checked' && state !== 'filled')) return null
  return typeof element === 'number' && Number.isInteger(element) && element >= 0
    ? { element, state }
    : null
}

/** `personOnly` tells that the agent asked for what only the person may do. */
export type ParsedControl =
  | Parsed<ControlRequest>
  | { readonly ok: false; readonly message: string; readonly personOnly: true }

export function parseControlRequest(body: unknown): ParsedControl {
  if (!isRecord(body)) return NOT_AN_OBJECT
  const { holder } = body
  // Comes before the general check of `holder`, which would refuse it too but without the
  // `personOnly` mark.
  if (holder === 'agent')
    return { ...refused('only the person hands the browser back'), personOnly: true }
  if (holder !== 'human') return refused('holder must be "human"')
  const reason = body.reason ?? ''
  if (!isTextWithin(reason, MAX_CONTROL_REASON))
    return refused(`reason must be a string of at most ${MAX_CONTROL_REASON} characters`)
  // Null counts as left out, and the result then has no `waitFor` key at all. A condition that is
  // given but malformed refuses the whole request, so a hand-over never silently loses its
  // condition.
  if ((body.wait_for ?? null) === null) return accepted({ holder, reason })
  const waitFor = parseWaitFor(body.wait_for)
  return waitFor === null
    ? refused(
        'wait_for must be {"element": <id>, "state": "checked" | "filled"} or {"page": "changes"}',
      )
    : accepted({ holder, reason, waitFor })
}

export function parseNoteSite(body: unknown): Parsed<NoteSiteRequest> {
  if (!isRecord(body)) return NOT_AN_OBJECT
  const site = trimmed(body.site).toLowerCase()
  // Lower-casing has to come first, as the pattern knows no capitals. Colons and slashes don't
  // match, which keeps out schemes, ports and paths.
  if (site.length > MAX_SITE || !/^[a-z0-9.-]+$/.test(site) || !site.includes('.')) return BAD_SITE
  const hint = body.account_hint ?? ''
  // The length is measured before trimming, so outer spaces count towards the 200.
  return isTextWithin(hint, MAX_HINT)
    ? accepted({ site, accountHint: hint.trim() })
    : refused(`account_hint must be a string of at most ${MAX_HINT} characters`)
}

export function parseSaveTab(body: unknown): Parsed<SaveTabRequest> {
  if (!isRecord(body)) return NOT_AN_OBJECT
  const { project } = body
  if (!matches(project, PROJECT_PATTERN)) return refused('project must match [A-Za-z0-9_-]{1,64}')
  const name = trimmed(body.name)
  if (name === '' || name.length > MAX_TAB_NAME)
    return refused(`name must be 1 to ${MAX_TAB_NAME} characters`)
  const url = navigableUrl(body.url)
  if (url === null) return NOT_AN_ADDRESS
  // Notes keep their outer spaces, unlike the name.
  const notes = body.notes ?? ''
  return isTextWithin(notes, MAX_NOTES)
    ? accepted({ project, name, url, notes })
    : refused(`notes must be a string of at most ${MAX_NOTES} characters`)
}

/**
 * Fractions pass, as 0.5 does; NaN and infinity fail the comparisons.
 */
const isStagePixel = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0 && value <= MAX_STAGE

/** Where the pane shows pages, as the app's page says it. */
export function parseStageBounds(value: unknown): StageBounds | null {
  if (!isRecord(value)) return null
  const { x, y, width, height } = value
  return isStagePixel(x) && isStagePixel(y) && isStagePixel(width) && isStagePixel(height)
    ? { x, y, width, height }
    : null
}

/**
 * Neither text is trimmed, since spaces may belong to a password, and both must be present even if
 * empty.
 */
export function parseLoginAnswer(value: unknown): LoginAnswer | null {
  if (!isRecord(value)) return null
  const { username, password } = value
  return isTextWithin(username, MAX_LOGIN_TEXT) && isTextWithin(password, MAX_LOGIN_TEXT)
    ? { username, password }
    : null
}
