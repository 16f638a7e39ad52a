/*
 * Lists the organizations of the signed-in person and moves the session from one to another. Both
 * paths first probe whether the deployment offers switching, then ask the identity server with the
 * client's token. A change runs in a fixed order: renew the token, probe, wait for pending
 * settings, begin the transition, send the request, and confirm with a newly issued token.
 * Failures before the request leave the organization as it was, while an unclear outcome after it
 * calls for a reload with the tenant state cleared.
 */
import { asRecord, isRecord, type JsonRecord, trimmed } from '../../shared/json'
import {
  PERSONAL_ORG_LABEL,
  brandIconFromAttributes,
  personalOrgName,
  rankQuorlOrgs,
  toQuorlOrg,
  type QuorlOrg,
} from '../../shared/hosted/quorl-orgs'
import { settingsSaved } from '../brisel/api/settings'
import {
  assertOrganizationReady,
  beginOrganizationTransition,
  cancelOrganizationTransition,
  completeOrganizationTransition,
  requestOrganizationReload,
} from '../lib/organization/organizationTransition'
import {
  expectedOrganizationHeaders,
  handleOrganizationBoundaryResponse,
} from '../organizationRequestBoundary'
import { organizationOfClaim } from '../lib/token-payload'
import type { WebSignIn } from '../platform/host/web-modules'
import { getAccessToken } from './access-token'
import { REALM_URL, identityClient } from './client'
import { inTime } from '../lib/in-time'

const REQUEST_TIMEOUT_MS = 10_000
const CAPABILITY_PATH = '/api/v1/capabilities/organization-switch'

const NOT_LOADED = 'We could not load organizations. Please try again.'
const NOT_PREPARED = 'We could not prepare the organization change. Reload to continue.'
const NOT_SAFE = 'We could not safely change organization in this browser. Nothing changed.'
const NOT_OFFERED = 'Changing organization is not available. Nothing changed.'
const NOT_CHANGED = 'We could not change organization. Nothing changed.'
const NOT_CONFIRMED = 'We could not confirm the organization change. Reload to continue.'

/**
 * For work that is given no abort signal, unlike the fetches here, which carry their own.
 */
const answered = <Value>(work: Promise<Value>): Promise<Value> =>
  inTime(work, REQUEST_TIMEOUT_MS, 'Organization request timed out')

const bearer = (token: string) => ({
  Accept: 'application/json',
  Authorization: `Bearer ${token}`,
})

/** A request to the person's account at the identity server. */
const askAccount = (token: string, path: string, change?: object): Promise<Response> =>
  fetch(`${REALM_URL}/users/${path}`, {
    ...(change && { method: 'PUT', body: JSON.stringify(change) }),
    credentials: 'include',
    headers: { ...bearer(token), ...(change && { 'Content-Type': 'application/json' }) },
    signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
  })

// --- What the deployment offers ---------------------------------------------------------------

type SwitchOffer = 'offered' | 'not-offered' | 'reload'

/** Only a deployment that checks each request's organisation may be switched under a page. */
async function probeOrganizationSwitch(token: string): Promise<SwitchOffer> {
  // A network error, a timeout or an unreadable body all count as not offered, so doubt never
  // permits a switch.
  try {
    const response = await fetch(CAPABILITY_PATH, {
      cache: 'no-store',
      credentials: 'same-origin',
      headers: { ...bearer(token), ...expectedOrganizationHeaders(token) },
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    })
    // This comes before the body is read, because a boundary response means the page itself has to
    // reload, whatever the answer says.
    if (handleOrganizationBoundaryResponse(response)) return 'reload'
    const answer: unknown = response.ok ? await response.json() : null
    // All three values must match exactly: the text '1' or 'true' is not enough. A failed response
    // has none of them and ends as not offered.
    const { protocolVersion, expectedOrganizationEnforced, enabled } = asRecord(answer)
    const isOffered =
      protocolVersion === 1 && expectedOrganizationEnforced === true && enabled === true
    return isOffered ? 'offered' : 'not-offered'
  } catch {
    return 'not-offered'
  }
}

// --- The list ---------------------------------------------------------------------------------

function activeOrganizationOfToken(): string | null {
  // Reads the parsed token and asks no server, so after a switch it shows the new organization
  // only once the token is renewed.
  const organization = organizationOfClaim(identityClient.tokenParsed?.['activate_organization'])
  return trimmed(organization?.['id']) || trimmed(organization?.['name']) || null
}

/**
 * A display name wins over everything else. For a personal organization, a name that merely
 * repeats the slug is replaced by the general label; any other organization shows its name, or its
 * slug when it has none.
 */
function displayNameOf(organization: JsonRecord, slug: string, subject: string): string {
  const given = trimmed(organization['displayName']) || trimmed(organization['display_name'])
  if (given) return given
  const name = trimmed(organization['name'])
  if (slug !== personalOrgName(subject)) return name || slug
  return name && name !== slug ? name : PERSONAL_ORG_LABEL
}

function parseOrganization(entry: unknown, subject: string): QuorlOrg {
  // An entry may be the organization itself or wrap it: { organization: { id: '7', name: 'Bakery'
  // } } gives id '7' and, with no slug of its own, the slug 'Bakery'.
  const nested = isRecord(entry) && isRecord(entry['organization']) ? entry['organization'] : entry
  const organization = asRecord(nested)
  const id = trimmed(organization['id'])
  if (!id) throw new Error('An organization has no id')
  const slug = trimmed(organization['slug']) || trimmed(organization['name']) || id
  const name = displayNameOf(organization, slug, subject)
  const iconUrl = brandIconFromAttributes(organization['attributes'])
  return toQuorlOrg({ id, slug, name, ...(iconUrl && { iconUrl }) }, subject)
}

/** Throws for an answer that is not understood as a whole: half a list could hide the active one. */
export function parseWebOrganizations(answer: unknown, subject: string): readonly QuorlOrg[] {
  // Accepts a bare array or a record that holds one under 'results'.
  const list: unknown = isRecord(answer) ? answer['results'] : answer
  if (!Array.isArray(list)) throw new Error('There is no list of organizations')
  return rankQuorlOrgs(list.map((entry) => parseOrganization(entry, subject)))
}

/**
 * Empty when neither source names the person; the list then stops before any request.
 */
const subjectOfClient = (): string =>
  trimmed(identityClient.subject) || trimmed(identityClient.tokenParsed?.sub)

/**
 * Does not throw: a transition under way, a failed request and a malformed list all become a
 * refusal with a reason.
 */
export const listWebOrganizations: WebSignIn['listWebOrganizations'] = async () => {
  const failed = (reason: string) => ({ ok: false, reason }) as const
  try {
    assertOrganizationReady()
    const { authenticated, token } = identityClient
    if (!authenticated || !token) return failed('Sign in to view organizations.')
    const subject = subjectOfClient()
    if (!subject) return failed('Could not read the signed-in account.')
    if ((await probeOrganizationSwitch(token)) !== 'offered') return failed(NOT_LOADED)
    // Asks for the first hundred only; no further page is requested.
    const path = `${encodeURIComponent(subject)}/orgs?search=&first=0&max=100`
    const response = await askAccount(token, path)
    if (!response.ok) return failed(NOT_LOADED)
    const orgs = parseWebOrganizations(await response.json(), subject)
    return { ok: true, orgs, activeOrgId: activeOrganizationOfToken() }
  } catch {
    return failed(NOT_LOADED)
  }
}

// --- The change -------------------------------------------------------------------------------

type SwitchResult = Awaited<ReturnType<WebSignIn['switchWebOrganization']>>

/**
 * For outcomes where the page may simply go on: no reload, and nothing of the tenant's state is
 * cleared.
 */
const refused = (reason: string): SwitchResult => ({
  ok: false,
  reason,
  reloadRequired: false,
  clearTenantState: false,
})
/** Nobody knows in which organisation the person is now. */
const unconfirmed: SwitchResult = {
  ok: false,
  reason: NOT_CONFIRMED,
  reloadRequired: true,
  clearTenantState: true,
}

export const switchWebOrganization: WebSignIn['switchWebOrganization'] = async (organizationId) => {
  const id = trimmed(organizationId)
  if (!id) return refused('Choose an organization to continue.')
  let token: string | null
  try {
    // With waitForRefresh the renewal has no deadline of its own, so the limit is set here. A
    // failed renewal still yields the old token; what throws is a transition under way or a token
    // for another organization.
    token = await answered(getAccessToken({ waitForRefresh: true }))
  } catch {
    // Nothing has been asked of the identity server yet, so the reload can keep the tenant state.
    requestOrganizationReload({ clearTenantState: false })
    return { ok: false, reason: NOT_PREPARED, reloadRequired: true, clearTenantState: false }
  }
  if (!token) return refused('Sign in to change organization.')
  const offer = await probeOrganizationSwitch(token)
  // The boundary has already objected to this page's organization, so the result is treated as
  // unknown rather than refused.
  if (offer === 'reload') return unconfirmed
  if (offer === 'not-offered') return refused(NOT_OFFERED)
  let transition: string
  try {
    // What is still being saved belongs to the organisation that is left.
    await answered(settingsSaved())
    // Begun only after the settings are saved and just before the request. A failure up to here
    // can still be reported as nothing changed.
    transition = await beginOrganizationTransition(subjectOfClient())
  } catch {
    return refused(NOT_SAFE)
  }
  return changeTo(id, token, transition)
}

/** From here on every doubt ends in a reload: no page goes on in an organisation it cannot name. */
async function changeTo(id: string, token: string, transition: string): Promise<SwitchResult> {
  // Null stands for a network error or a timeout. The request may still have arrived, so this must
  // not count as a refusal.
  const answer = await askAccount(token, 'switch-organization', { id }).catch(() => null)
  // These four statuses are taken as a clear no, so the transition is cancelled and the page
  // carries on. A 500 falls through and ends unconfirmed.
  if (answer && [400, 401, 403, 404].includes(answer.status)) {
    cancelOrganizationTransition(transition)
    return refused(NOT_CHANGED)
  }
  // A minimum of -1 makes Keycloak renew the token however long it is still valid, since the one
  // in hand names the old organization. The client is called directly because getAccessToken
  // throws during a transition.
  const isRenewed = answer?.ok
    ? await answered(identityClient.updateToken(-1)).catch(() => false)
    : false
  // A successful response is not proof enough: the new token has to name the requested id. If '7'
  // was asked for and the claim still says '5', the change is unconfirmed.
  const isThere = isRenewed && activeOrganizationOfToken() === id
  // The transition is completed in both cases, since both results require a reload.
  completeOrganizationTransition(transition)
  return isThere
    ? { ok: true, activeOrgId: id, reloadRequired: true, clearTenantState: true }
    : unconfirmed
}
