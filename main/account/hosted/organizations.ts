/*
 * Finds out which organisations a person belongs to and what the active one may do, and moves the
 * session between them. Membership is pieced together from three sources, the token's own claim,
 * the active organisation and the user's list, which are read into one shape, merged by id and
 * ranked. Network failures become null, false or status 0 rather than exceptions, so a source that
 * fails merely adds nothing.
 */
import { diagnostic } from '../../../shared/diagnostics'
import type { QuorlOrg } from '../../../shared/ipc-records'
import { asText, isRecord, trimmed } from '../../../shared/json'
import {
  brandIconFromAttributes,
  type QuorlOrgSource,
  rankQuorlOrgs,
  toQuorlOrg,
} from '../../../shared/hosted/quorl-orgs'
import { activeOrgClaim, decodeJwtPayload, orgIdFromClaim } from '../jwt'
import { QUORL_AUTH_SERVICE_URL } from '../../home/quorl-urls'
import { messageOf } from '../../../node/fetch-error'
import { bearer, readJson, REALM_URL, timedFetch } from './identity-server'

/** The organisations of the signed-in person, as the identity server and the account service tell. */

// --- Reading ---------------------------------------------------------------------------------

/** A name stays as it was written; one of blanks is none. */
const nameOf = (value: unknown) => (trimmed(value) ? asText(value) : undefined)

/**
 * Without an id there is nothing to merge by, so the source is dropped. The fields may sit under
 * 'organization' or on the object itself.
 */
function readOrganization(source: unknown): QuorlOrgSource | null {
  const id = orgIdFromClaim(source)
  if (!id) return null
  const inner = isRecord(source) ? (source['organization'] ?? source) : source
  // A bare id has no fields to read, so the id stands in as the name; merged() treats such a name
  // as missing.
  if (!isRecord(inner)) return { id, name: id }
  // The 'name' field serves as slug, and as the display name only when both display fields are
  // absent or blank.
  const slug = nameOf(inner['name'])
  const iconUrl = brandIconFromAttributes(inner['attributes'])
  return {
    id,
    name: nameOf(inner['displayName']) ?? nameOf(inner['display_name']) ?? slug,
    ...(slug ? { slug } : {}),
    ...(iconUrl ? { iconUrl } : {}),
  }
}

/** A token carries its organisation as an object, or as the text of one. */
function claimedOrganization(accessToken: string): QuorlOrgSource | null {
  const claim = activeOrgClaim(decodeJwtPayload(accessToken))
  if (typeof claim !== 'string') return readOrganization(claim)
  try {
    return readOrganization(JSON.parse(claim))
  } catch {
    // Text that is not JSON is taken as the claim itself, without surrounding blanks.
    return readOrganization(claim.trim())
  }
}

export function subjectOf(accessToken: string): string | null {
  const payload = decodeJwtPayload(accessToken)
  return isRecord(payload) && typeof payload['sub'] === 'string' ? payload['sub'] : null
}

// --- Asking ----------------------------------------------------------------------------------

async function get(url: string, accessToken: string): Promise<unknown> {
  try {
    const response = await timedFetch(url, { headers: bearer(accessToken) })
    return response.ok ? await readJson(response) : null
  } catch {
    return null
  }
}

/**
 * Accepts a plain array or a page with 'results'; null means neither, which lets a caller tell a
 * single object from an empty list.
 */
const listIn = (answer: unknown): readonly unknown[] | null => {
  const list = isRecord(answer) ? answer['results'] : answer
  return Array.isArray(list) ? list : null
}

async function activeOrganization(accessToken: string): Promise<QuorlOrgSource | null> {
  const answer = await get(`${REALM_URL}/users/active-organization`, accessToken)
  const list = listIn(answer)
  // An empty list gives undefined here, while an answer that is no list is read as the
  // organisation itself.
  return readOrganization(list ? list[0] : answer)
}

/**
 * Asks for one page of at most 100; a failed request gives an empty list.
 */
async function userOrganizations(accessToken: string, subject: string) {
  const url = `${REALM_URL}/users/${encodeURIComponent(subject)}/orgs?first=0&max=100`
  return (listIn(await get(url, accessToken)) ?? []).map(readOrganization)
}

export interface Membership {
  readonly subject: string
  /** In the order in which their sources name them, that of the token first. */
  readonly candidates: readonly QuorlOrgSource[]
  /** Companies first. */
  readonly orgs: readonly QuorlOrg[]
}

export async function readMembership(accessToken: string, subject: string): Promise<Membership> {
  const [active, all] = await Promise.all([
    activeOrganization(accessToken),
    userOrganizations(accessToken, subject),
  ])
  // A Map keeps a key's first position when its value is replaced, so the token's organisation
  // stays first however often it is named again.
  const known = new Map<string, QuorlOrgSource>()
  for (const source of [claimedOrganization(accessToken), active, ...all]) {
    if (source) known.set(source.id, merged(known.get(source.id), source))
  }
  const candidates = [...known.values()]
  return { subject, candidates, orgs: rankQuorlOrgs(candidates.map((o) => toQuorlOrg(o, subject))) }
}

/** A later source adds only what the first one lacked. */
function merged(kept: QuorlOrgSource | undefined, later: QuorlOrgSource): QuorlOrgSource {
  if (!kept) return later
  // A name that merely repeats the slug or the id does not count. With 'acme' kept as both name
  // and slug, a later 'Acme Ltd' replaces the name; a kept 'Acme Ltd' stays.
  const isNamed = kept.name !== undefined && kept.name !== kept.slug && kept.name !== kept.id
  const name = !isNamed && later.name && later.name !== later.slug ? later.name : kept.name
  const slug = kept.slug ?? later.slug
  const iconUrl = kept.iconUrl ?? later.iconUrl
  return { id: kept.id, name, ...(slug ? { slug } : {}), ...(iconUrl ? { iconUrl } : {}) }
}

/** Moves the session. The tokens that are held still name the organisation before. */
export async function moveSession(accessToken: string, organizationId: string): Promise<boolean> {
  try {
    const response = await timedFetch(`${REALM_URL}/users/switch-organization`, {
      method: 'PUT',
      headers: { ...bearer(accessToken), 'Content-Type': 'application/json' },
      body: JSON.stringify({ id: organizationId }),
    })
    // The status alone decides, so the body is dropped unread to let the connection go.
    await response.body?.cancel()
    return response.ok
  } catch {
    return false
  }
}

// --- What an organisation may do -------------------------------------------------------------

export interface Entitlement {
  /** 0 when the service could not be reached. */
  readonly status: number
  readonly body: unknown
  readonly mayUseAgent: boolean
}

export async function authenticate(accessToken: string): Promise<Entitlement> {
  let status = 0
  let body: unknown
  try {
    const response = await timedFetch(`${QUORL_AUTH_SERVICE_URL}/authenticate/`, {
      headers: { ...bearer(accessToken), 'X-Tasmery-Product': 'hub' },
    })
    // Set before the body is read, so a failure while reading keeps the real status instead of 0.
    status = response.status
    body = (await readJson(response)) ?? null
  } catch (error) {
    body = { error: messageOf(error) }
  }
  const entitlements = at(body, 'entitlements')
  // A missing or non-numeric count becomes 0, while '3' counts as 3.
  const agents = Number(at(entitlements, 'allocations', 'deploy_agents')) || 0
  // Only the boolean true grants use; the text 'true' does not. After a failed request the body
  // holds just an error, so neither condition is met.
  const isAllowed = at(entitlements, 'permissions', 'agents', 'use') === true
  diagnostic('main.quorl-auth', 'INFO', 'quorl_auth_authenticate_answered', { count: agents })
  return { status, body, mayUseAgent: isAllowed && agents > 0 }
}

/**
 * Walks down by name and gives undefined once a step is not a record, so callers need no checks
 * between levels.
 */
const at = (value: unknown, ...path: readonly string[]): unknown =>
  path.reduce((inner, name) => (isRecord(inner) ? inner[name] : undefined), value)
