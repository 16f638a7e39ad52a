import { setTimeout as wait } from 'node:timers/promises'
import { diagnostic } from '../../../shared/diagnostics'
import type { QuorlOrg } from '../../../shared/ipc-records'
import { chooseQuorlOrg } from '../../../shared/hosted/quorl-orgs'
import { activeOrgIdFromToken } from '../jwt'
import { refreshAfterOrgSwitch } from '../quorl-auth'
import { QUORL_CONSOLE_HOST } from '../../home/quorl-urls'
import { defer } from '../../system/defer'
import { getAccessToken } from '../token-store'
import { storedPick, storePick } from './organization-pick'
import {
  authenticate,
  type Entitlement,
  type Membership,
  moveSession,
  readMembership,
  subjectOf,
} from './organizations'

/**
 * Which organisation a session works as. The hosted service reads it from the token and lets it pay,
 * so a token without one opens nothing.
 */

/** A new account's own organisation takes some seconds to exist. */
const BOOTSTRAP_RETRIES = 4
const BOOTSTRAP_RETRY_DELAY_MS = 3000
const RESTORE_ATTEMPTS = 2

const warn = (event: string, detail?: unknown) =>
  diagnostic('main.quorl-auth', 'WARNING', event, detail)

// --- One move at a time ----------------------------------------------------------------------

let moving: Promise<void> | null = null

export const isOrgMoveInFlight = (): boolean => moving !== null

/** For callers that have seen that none is under way. */
export async function whileOrgMoves<T>(step: () => Promise<T>): Promise<T> {
  const { settled, settle } = defer()
  moving = settled
  try {
    return await step()
  } finally {
    moving = null
    settle()
  }
}

// --- Moving ----------------------------------------------------------------------------------

export interface Move {
  readonly hasMoved: boolean
  /** Null when the session moved and its new token did not come. */
  readonly token: string | null
}

export async function moveTo(organizationId: string, token: string): Promise<Move> {
  const hasMoved = await moveSession(getAccessToken() ?? token, organizationId)
  return { hasMoved, token: hasMoved ? await refreshAfterOrgSwitch() : null }
}

/** Puts the session back, and says whether its token followed. */
export async function restoreActiveOrg(
  token: string,
  organizationId: string | null,
): Promise<boolean> {
  if (organizationId === null) return true
  for (let attempt = 0; attempt < RESTORE_ATTEMPTS; attempt += 1) {
    const { token: back } = await moveTo(organizationId, token)
    if (back && activeOrgIdFromToken(back) === organizationId) return true
  }
  warn('quorl_auth_could_not_restore_the_active_organization')
  return false
}

// --- An organisation at all ------------------------------------------------------------------

interface Ensured {
  /** Null when no organisation could be had. */
  readonly token: string | null
  readonly membership: Membership | null
}

async function readMembershipOfNewAccount(token: string, subject: string): Promise<Membership> {
  for (let retry = 0; ; retry += 1) {
    const membership = await readMembership(token, subject)
    if (membership.orgs.length > 0 || retry >= BOOTSTRAP_RETRIES) return membership
    await wait(BOOTSTRAP_RETRY_DELAY_MS)
  }
}

/** Puts the token on the organisation that was asked for, or picked earlier, or comes first. */
async function ensureActiveOrg(token: string, preferred: string | null): Promise<Ensured> {
  const claimed = activeOrgIdFromToken(token)
  const asItIs = claimed === null ? null : token
  const subject = subjectOf(token)
  if (subject === null) return { token: asItIs, membership: null }
  const membership = await readMembershipOfNewAccount(token, subject)
  const choice = chooseQuorlOrg(membership.orgs, preferred ?? storedPick(subject))
  if (choice === null || choice.id === claimed) return { token: asItIs, membership }
  const others = membership.orgs.filter((org) => org !== choice)
  for (const org of [choice, ...others]) {
    const moved = await moveTo(org.id, token)
    if (moved.token && activeOrgIdFromToken(moved.token)) return { token: moved.token, membership }
  }
  return { token: asItIs, membership }
}

// --- One that can pay ------------------------------------------------------------------------

export interface OrgWish {
  readonly preferOrgId: string | null
  readonly chosenByUser: boolean
}

export type OrgSelection =
  | { readonly token: string; readonly organization: QuorlOrg | null }
  | { readonly token: null; readonly error: string }

/** For the end of a sign-in. What a person picked is never left for one that can pay. */
export async function selectEntitledOrg(token: string, wish: OrgWish): Promise<OrgSelection> {
  while (moving) await moving
  return whileOrgMoves(() => select(getAccessToken() ?? token, wish))
}

async function select(initial: string, wish: OrgWish): Promise<OrgSelection> {
  const { token, membership } = await ensureActiveOrg(initial, wish.preferOrgId)
  if (token === null) return { token, error: NO_ORGANIZATION }
  const started = activeOrgIdFromToken(token)
  const subject = subjectOf(token)
  const isAsWished = wish.preferOrgId === null || wish.preferOrgId === started
  const isPicked =
    (wish.chosenByUser && isAsWished) ||
    (subject !== null && started !== null && storedPick(subject) === started)

  const settle = async (on: string, isChosen: boolean): Promise<OrgSelection> => {
    const id = activeOrgIdFromToken(on)
    if (isChosen && subject !== null && id !== null) await storePick(subject, id)
    return { token: on, organization: membership?.orgs.find((org) => org.id === id) ?? null }
  }

  const first = await authenticate(token)
  const error = refusalOf(first)
  if (error) return { token: null, error }
  if (first.mayUseAgent) return settle(token, isPicked)
  if (isPicked) {
    warn('quorl_auth_the_chosen_organization_may_not_use_the_agent_keeping_it')
    return settle(token, true)
  }
  const found = await findEntitled(token, started, membership)
  if (found.token !== null) return settle(found.token, false)
  if (found.hasMoved && !(await restoreActiveOrg(token, started))) {
    return { token: null, error: NOT_RESTORED }
  }
  warn('quorl_auth_no_organization_may_use_the_agent')
  return settle(getAccessToken() ?? token, false)
}

/** Tries the others one by one. The session stays where the last try left it. */
async function findEntitled(
  token: string,
  started: string | null,
  membership: Membership | null,
): Promise<Move> {
  let hasMoved = false
  for (const { id } of membership?.candidates ?? []) {
    if (id === started) continue
    const move = await moveTo(id, token)
    hasMoved ||= move.hasMoved
    if (move.token && (await authenticate(move.token)).mayUseAgent) return move
  }
  return { hasMoved, token: null }
}

// --- What people are told --------------------------------------------------------------------

const NO_ORGANIZATION = `Could not select an active Verdile organization for this account. Sign in at ${QUORL_CONSOLE_HOST.replace(/^https?:\/\//, '')} once to create or join an organization, then try again.`
const NOT_RESTORED =
  'Could not put this computer back in its organization after checking which one can pay. Try again in a moment.'
const USUALLY_TEMPORARY =
  ' This is usually temporary — please try again in a moment. If the problem persists, you can continue with your own API key instead.'

function refusalOf({ status, body }: Entitlement): string | null {
  if (status >= 200 && status <= 299) return null
  if (status === 401 || status === 403) {
    const text = JSON.stringify(body).slice(0, 280)
    return `Verdile rejected the access token at /authenticate/ (HTTP ${status}). Body: ${text}.`
  }
  if (status === 0) {
    return `Could not reach the Verdile authentication service.${USUALLY_TEMPORARY}`
  }
  if (status >= 500) {
    return `The Verdile authentication service returned an error (HTTP ${status}).${USUALLY_TEMPORARY}`
  }
  return `Auth-service /authenticate/ returned HTTP ${status}.`
}
