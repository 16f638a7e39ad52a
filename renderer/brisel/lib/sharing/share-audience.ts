import { type JsonRecord, textOf } from '../../../../shared/json'
import { knownAudience, ownerOnlyAudience, type ShareAudience } from './audience'
import { includesDefaultTeam, type Team } from './directory'
import { artifactSection } from './sharing-texts'

/** How an artifact was published, as the server calls it. Empty where nobody can tell. */
export function accessModeOf(artifact: JsonRecord): string {
  const mode = textOf(artifact['accessMode'])
  return mode || (artifact['accessProtected'] === true ? 'password' : '')
}

interface Organization {
  readonly isOrganization?: boolean
  readonly teams?: readonly Team[]
}

/** Who can open an artifact. */
export function shareAudienceOf(
  artifact: JsonRecord,
  { isOrganization = false, teams = [] }: Organization = {},
): ShareAudience {
  const isOwn = artifactSection(artifact) === 'mine'
  if (!artifact['publishedUrl']) return isOwn ? 'private' : 'specific'
  const mode = accessModeOf(artifact)
  if (mode === 'public' || mode === 'website' || mode === 'password') return mode
  // An organisation's list of artifacts tells only some of the audience: the rest is asked for.
  const isTold = !isOrganization || artifact['audienceRead'] === true
  const audience = mode === 'restricted' && isTold ? knownAudience(artifact) : null
  if (!audience) return 'specific'
  if (audience.orgAllowed || includesDefaultTeam(audience.teamIds, teams)) return 'org'
  return isOwn && ownerOnlyAudience(artifact) ? 'private' : 'specific'
}
