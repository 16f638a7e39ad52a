/*
 * Lists a person's organisations and switches between them. A switch reads token, subject and
 * membership first, then either settles the local data on the organisation the session is already
 * in, or moves the session, the recorded organisation, the local server and the credential, in
 * that order. Each step of a move can fail, and what has been done by then decides how much is put
 * back. The result tells the caller which organisation is active now and whether to reload and
 * drop what it holds for the tenant.
 */
import { diagnostic } from '../../../shared/diagnostics'
import type { QuorlOrg, QuorlOrgList, QuorlOrgSwitch } from '../../../shared/ipc-records'
import { organizationLabel } from '../../../shared/hosted/quorl-orgs'
import {
  ensureSidecarOnCurrentAccountRoot,
  sidecarIsOnCurrentStores,
} from '../../server/server-accounts'
import { startServer } from '../../server/server-process'
import { isServerRunning, isServerStarting } from '../../server/server-state'
import { accountDataRoot } from '../../home/brisel-home'
import { activeOrgIdFromToken } from '../jwt'
import { readActiveOrg, writeActiveOrgSync } from '../../home/org-stores'
import { freshAccessToken } from '../quorl-auth'
import { syncQuorlCredential } from '../quorl-credential'
import { keepDataWithOrganization } from '../token-store'
import { isOrgMoveInFlight, moveTo, restoreActiveOrg, whileOrgMoves } from './organization-choice'
import { storePick } from './organization-pick'
import { readMembership, subjectOf } from './organizations'

/**
 * Working as another organisation: the session, the local server's data and its credential move
 * together, or all go back.
 */
const SETTLING =
  'Brisel is still settling which organization this computer is in. Try again in a moment.'

const NONE: QuorlOrgList = { orgs: [], activeOrgId: null }
const refuse = (error: string, list = NONE): QuorlOrgSwitch => ({ ok: false, ...list, error })

export async function listQuorlOrgs(): Promise<QuorlOrgList> {
  const token = await freshAccessToken()
  const subject = token && subjectOf(token)
  if (!token || !subject) return NONE
  const { orgs } = await readMembership(token, subject)
  return { orgs, activeOrgId: activeOrgIdFromToken(token) }
}

/**
 * A second switch during a move is refused, not queued, and its answer carries an empty list with
 * no active organisation.
 */
export async function switchQuorlOrg(target: string): Promise<QuorlOrgSwitch> {
  return isOrgMoveInFlight() ? refuse(SETTLING) : whileOrgMoves(() => change(target))
}

interface Change {
  readonly token: string
  readonly subject: string
  /**
   * The organisation the token names, or null; a failed move takes the session back here.
   */
  readonly source: string | null
  /** Whose data is here. On another device the session may have gone on to the source. */
  readonly left: string | null
  readonly target: QuorlOrg
  readonly orgs: readonly QuorlOrg[]
}

/**
 * Checks run before anything is moved, so each refusal here leaves session, record and server as
 * they were. The target must be in the membership just read, not merely in a list the page showed
 * earlier.
 */
async function change(targetId: string): Promise<QuorlOrgSwitch> {
  const token = await freshAccessToken()
  if (!token) return refuse('Sign in to change organization.')
  const subject = subjectOf(token)
  if (!subject) return refuse('Could not read the signed-in account.')
  keepDataWithOrganization(token)
  const source = activeOrgIdFromToken(token)
  const { orgs } = await readMembership(token, subject)
  const target = orgs.find(({ id }) => id === targetId)
  if (!target) {
    return refuse('That organization is not one you belong to.', { orgs, activeOrgId: source })
  }
  // Read apart from source, since the two can differ: with a token for A and data of B here, a
  // failed move to C returns the session to A and the record to B.
  const left = readActiveOrg(accountDataRoot())
  const step: Change = { token, subject, source, left, target, orgs }
  // Picking A while the token already names A needs no session move, only the data brought into
  // line.
  return target.id === source ? settleHere(step) : move(step)
}

const done = ({ target, orgs }: Change, clearTenantState: boolean): QuorlOrgSwitch => ({
  ok: true,
  activeOrgId: target.id,
  orgs,
  reloadRequired: true,
  clearTenantState,
})

const unchanged = (name: string) => `Could not switch to ${name}. Nothing changed.`

/** Somebody picks the organisation they are in, because the screen shows another's data. */
async function settleHere(step: Change): Promise<QuorlOrgSwitch> {
  const { target, orgs, subject } = step
  // The record is written before the server is looked at; if that fails, the session still names
  // the target, so that is reported as active.
  if (!record(target.id)) {
    return refuse(unchanged(nameOf(target)), { orgs, activeOrgId: target.id })
  }
  await storePick(subject, target.id)
  // With the server already on these stores, the page reloads but may keep its tenant state.
  if (sidecarIsOnCurrentStores()) return done(step, false)
  await ensureSidecarOnCurrentAccountRoot()
  return done(step, true)
}

async function move(step: Change): Promise<QuorlOrgSwitch> {
  const { token, subject, source, target, orgs } = step
  const name = nameOf(target)
  const moved = await moveTo(target.id, token)
  if (!moved.hasMoved) {
    const error = `Verdile would not switch to ${name}. Nothing changed.`
    return refuse(error, { orgs, activeOrgId: source })
  }
  // The session has moved but no token for it came back. The old token is used to return, and
  // isServerBack is true because this function has not touched the server yet.
  if (!moved.token) {
    const isBack = await restoreActiveOrg(token, source)
    const error = `Could not refresh the session for ${name}. Nothing changed.`
    return failed(step, { isBack, isServerBack: true }, isBack ? error : notLoaded(name))
  }
  if (!record(target.id)) {
    const isBack = await restoreActiveOrg(token, source)
    return failed(step, { isBack, isServerBack: true }, unchanged(name))
  }
  // The server first: with the new credential on the old data, one would pay for the other.
  if (!(await ensureSidecarOnCurrentAccountRoot())) {
    // From here on the record names the target and the server may have changed, so the session
    // alone is not enough to undo.
    const back = await goBack(step)
    const error = `Could not move the local server to ${name}. Nothing changed.`
    return failed(step, back, back.isBack ? error : notLoaded(name))
  }
  if (!(await syncQuorlCredential({ invalidateCatalog: true }))) {
    const error = 'Could not hand the new credential to the local server. Nothing changed.'
    return failed(step, await goBack(step), error)
  }
  // Stored last, so that a move that was undone does not become the remembered pick.
  await storePick(subject, target.id)
  return done(step, true)
}

const nameOf = (org: QuorlOrg) => organizationLabel(org) ?? org.id
const notLoaded = (name: string) =>
  `Switched to ${name} but could not load its data. Reload to continue.`

interface WayBack {
  /** The session is where it was before. */
  readonly isBack: boolean
  /**
   * The local server is back on the stores that are current after the undo; if not, a reload is
   * asked for even when the session returned.
   */
  readonly isServerBack: boolean
}

const failed = (
  { source, target, orgs }: Change,
  { isBack, isServerBack }: WayBack,
  error: string,
): QuorlOrgSwitch => ({
  ok: false,
  activeOrgId: isBack ? source : target.id,
  orgs,
  reloadRequired: !isBack || !isServerBack,
  clearTenantState: true,
  error,
})

/**
 * Both the record and the session are tried whatever the other yields, and isBack needs both. The
 * server comes last, after the record names the earlier organisation again.
 */
async function goBack({ token, source, left }: Change): Promise<WayBack> {
  const isRecorded = record(left)
  const isBack = (await restoreActiveOrg(token, source)) && isRecorded
  return { isBack, isServerBack: await recoverServer() }
}

async function recoverServer(): Promise<boolean> {
  // A running or starting server is brought over; a stopped one is started, and counts only if it
  // comes up on the current stores.
  if (isServerRunning() || isServerStarting()) return ensureSidecarOnCurrentAccountRoot()
  return (await startServer()).ok && sidecarIsOnCurrentStores()
}

/**
 * Turns a failed write into false, so that callers can undo instead of throwing midway. Null is
 * passed when no organisation was recorded before.
 */
function record(orgId: string | null): boolean {
  try {
    writeActiveOrgSync(accountDataRoot(), orgId)
    return true
  } catch (error) {
    const event = 'quorl_auth_could_not_record_the_active_organization'
    diagnostic('main.quorl-auth', 'WARNING', event, error)
    return false
  }
}
