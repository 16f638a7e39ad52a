/** How sharing is put into words. All are read when they are shown, so that they follow the language. */
import { isRecord, type JsonRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import type { SkillSection } from './skill-access'

/**
 * A function, not a constant: a translator fetched once on loading would be kept for good.
 */
const projects = () => sharedTranslator('projects')

type OrgName = string | null | undefined

/**
 * An empty name is treated like a missing one, so no sentence ends in a blank.
 */
export const everyoneAtText = (org: OrgName): string =>
  org
    ? projects()('messages.orgSharing.everyoneAt', { org })
    : projects()('messages.orgSharing.everyoneInOrganization')

export const sharedWithEveryoneText = (org: OrgName): string =>
  org
    ? projects()('messages.orgSharing.share.everyoneAt', { org })
    : projects()('messages.orgSharing.share.everyoneInOrganization')

/**
 * For use inside a sentence, where the name has to be filled with something; `||` makes an empty
 * name fall back too.
 */
export const orgNameOrYours = (org: OrgName): string =>
  org || projects()('messages.orgSharing.yourOrganization')

export const alwaysOnHelp = (isOn: boolean, skill?: string | null): string => {
  const name = skill || projects()('messages.orgSharing.thisSkill')
  // Part of the key is put together here, so a search for the whole key does not find this use.
  return projects()(`messages.orgSharing.alwaysOnHelp.${isOn ? 'on' : 'off'}`, { name })
}

/**
 * The order is that of the finished phrase, and the entries are the last part of the keys in
 * countText: renaming one needs its text renamed as well.
 */
const COUNTS = ['teams', 'people', 'outsideEmails'] as const

export const countText = (count: number, which: (typeof COUNTS)[number]): string =>
  projects()(`messages.orgSharing.counts.${which}`, { count })

/** As "2 teams and 1 person". Null for nobody. */
export function recipientSummary({
  teams = 0,
  people = 0,
  outside = 0,
}: {
  readonly teams?: number
  readonly people?: number
  readonly outside?: number
}): string | null {
  const counts = { teams, people, outsideEmails: outside }
  // Zeros are dropped before the places are given out, so there are no gaps: two teams, no people
  // and one outside address make the teams first, the address second and leave the third
  // undefined.
  const [first, second, third] = COUNTS.filter((which) => counts[which] !== 0).map((which) =>
    countText(counts[which], which),
  )
  // No entry gives null, a single one stands alone without any joining words.
  if (first === undefined || second === undefined) return first ?? null
  return third === undefined
    ? projects()('messages.orgSharing.list.two', { first, second })
    : projects()('messages.orgSharing.list.three', { first, second, third })
}

export function skillSectionTitle(section: SkillSection | 'builtin', org: OrgName): string {
  switch (section) {
    case 'org':
      return everyoneAtText(org)
    case 'shared_with_me':
      return projects()('messages.orgSharing.sections.sharedWithMe')
    case 'mine':
    case 'team':
    case 'builtin':
      // For these three the section itself is the last part of the key.
      return projects()(`messages.orgSharing.sections.${section}`)
  }
}

// --- Artifacts in a library -------------------------------------------------------------------

export const ARTIFACT_SECTIONS = ['mine', 'shared_with_me'] as const
export type ArtifactSection = (typeof ARTIFACT_SECTIONS)[number]

export const artifactSectionTitle = (section: ArtifactSection): string =>
  section === 'mine'
    ? projects()('messages.orgSharing.sections.mine')
    : projects()('messages.orgSharing.sections.sharedByOthers')

export function artifactSection({ capabilities }: JsonRecord): ArtifactSection {
  // A record that says nothing of capabilities counts as one's own.
  if (!isRecord(capabilities)) return 'mine'
  // Any role but `reviewer` leaves an artifact among one's own, unless its owner is marked as
  // unknown. shareAudienceOf builds on this: an unpublished artifact is private here and
  // `specific` when it is somebody else's.
  const isOthers = capabilities.role === 'reviewer' || capabilities.ownerUnknown === true
  return isOthers ? 'shared_with_me' : 'mine'
}

/** @planned */
export const groupArtifactsBySection = <Artifact extends JsonRecord>(
  artifacts: readonly Artifact[],
) =>
  ARTIFACT_SECTIONS.map((id) => ({
    id,
    title: artifactSectionTitle(id),
    artifacts: artifacts.filter((artifact) => artifactSection(artifact) === id),
  })).filter((section) => section.artifacts.length > 0)

/** Where to write to whoever shares a thing. */
export function ownerEmailOf({ owner }: JsonRecord): string | null {
  const email = isRecord(owner) ? owner.email : null
  // Trimmed but not checked for being an address. A blank one gives null, so callers need to test
  // for null alone.
  return (typeof email === 'string' && email.trim()) || null
}
