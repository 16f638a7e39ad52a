/** Who can open a publication, in a form that can be compared and counted. */
import { type JsonRecord, textOf } from '../../../../shared/json'
import type { ShareSummary } from '../analytics'
import { effectiveAccessMode } from './access-form'
import { knownAudience, ownerOnlyAudience } from './audience'
import { includesDefaultTeam, withoutDefaultTeams, type Team } from './directory'

/**
 * The fingerprint is for comparing, the inherited fields are for counting.
 */
export interface ShareStateFingerprint extends ShareSummary {
  /** Null where nobody here knows. */
  readonly fingerprint: string | null
}

/**
 * Nulls, not false and zero: an audience that is not known must not pass for one that is empty.
 */
export const UNKNOWN_SHARE_STATE: ShareStateFingerprint = {
  shared: null,
  audience: 'unknown',
  orgWide: null,
  teamCount: null,
  peopleCount: null,
  fingerprint: null,
}

/**
 * For states without a list of recipients. The name of the audience serves as fingerprint unless
 * something more has to be compared.
 */
const forAll = (audience: string, fingerprint = audience): ShareStateFingerprint => ({
  shared: true,
  audience,
  orgWide: false,
  teamCount: 0,
  peopleCount: 0,
  fingerprint,
})

export const UNPUBLISHED: ShareStateFingerprint = { ...forAll('unpublished'), shared: false }

export function shareStateFingerprint(
  publication: JsonRecord,
  teams: readonly Team[] = [],
): ShareStateFingerprint {
  if (!publication['publishedUrl']) return UNPUBLISHED
  const mode = effectiveAccessMode(publication)
  if (mode === 'public' || mode === 'website') return forAll(mode)
  if (mode === 'password') {
    // Part of the fingerprint, so that a new password counts as a change although the mode stays
    // the same.
    const password = textOf(publication['accessPassword'])
    return forAll(mode, JSON.stringify(['password', password]))
  }
  const audience = knownAudience(publication)
  if (!audience) return UNKNOWN_SHARE_STATE
  const { orgAllowed, teamIds, userIds, emails } = audience
  const ownerOnly = ownerOnlyAudience(publication) === true
  // Sorted and in small letters, so that another order or spelling of the same recipients is no
  // change. Each list stays an array of its own: an id among teams differs from the same id among
  // people.
  const lists = [teamIds, userIds, emails.map((email) => email.toLowerCase())]
  const fingerprint = JSON.stringify([
    'restricted',
    ownerOnly,
    orgAllowed,
    ...lists.map((list) => list.toSorted()),
  ])
  if (ownerOnly) return { ...forAll('only_me', fingerprint), shared: false }
  // A default team opens it to the whole organisation and is not counted as a team. The
  // fingerprint leaves the directory out, so loading teams later does not change it.
  const orgWide = orgAllowed || includesDefaultTeam(teamIds, teams)
  return {
    shared: true,
    audience: orgWide ? 'organization' : 'specific',
    orgWide,
    teamCount: withoutDefaultTeams(teamIds, teams).length,
    peopleCount: userIds.length + emails.length,
    fingerprint,
  }
}

/**
 * An unknown state before always counts as changed, even if it is unknown after as well. Going
 * from unpublished to the owner alone does not: the fingerprints differ, but nobody else could
 * open it before or after.
 */
export const shareStateChanged = (
  before: ShareStateFingerprint,
  after: ShareStateFingerprint,
): boolean =>
  (before.fingerprint === null || before.fingerprint !== after.fingerprint) &&
  (before.shared !== false || after.shared !== false)
