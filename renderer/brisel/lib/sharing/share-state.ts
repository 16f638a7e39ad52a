/** What a publication comes to, in one card or one line. */
import type { JsonRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { effectiveAccessMode, type WithinOrganization } from './access-form'
import { knownAudience, ownerOnlyAudience } from './audience'
import { includesDefaultTeam, withoutDefaultTeams } from './directory'
import {
  countText,
  everyoneAtText,
  orgNameOrYours,
  recipientSummary,
  sharedWithEveryoneText,
} from './sharing-texts'
import { skillAccessOf, type SharedSkill } from './skill-access'

const artifacts = () => sharedTranslator('artifacts')
const projects = () => sharedTranslator('projects')

// --- Cards ------------------------------------------------------------------------------------

export interface AccessCard {
  /**
   * Names of icons; which picture belongs to each is up to whoever draws the card.
   */
  readonly icon: 'globe' | 'lock' | 'people' | 'building'
  readonly title: string
  readonly desc: string
}

/** Read when they are shown, so that they follow the language. */
export const ACCESS_CARDS = {
  public: () => ({
    icon: 'globe',
    title: artifacts()('publish.access.publicTitle'),
    desc: artifacts()('publish.access.publicDesc'),
  }),
  website: () => ({
    icon: 'globe',
    title: artifacts()('publish.access.websiteTitle'),
    desc: artifacts()('publish.access.websiteDesc'),
  }),
  password: () => ({
    icon: 'lock',
    title: artifacts()('publish.access.passwordTitle'),
    desc: artifacts()('publish.access.passwordDesc'),
  }),
  // Shown when the mode is restricted but the audience is not known.
  restricted: () => ({
    icon: 'people',
    title: artifacts()('publish.access.restrictedTitle'),
    desc: artifacts()('publish.access.restrictedDesc'),
  }),
  // The card for named people where sharing within an organisation is off; `specific` takes its
  // place where it is on.
  specificPeople: () => ({
    icon: 'people',
    title: artifacts()('publish.access.specificTitle'),
    desc: artifacts()('publish.access.specificDesc'),
  }),
  specific: () => ({
    icon: 'people',
    title: projects()('messages.orgSharing.specificTitle'),
    desc: projects()('messages.orgSharing.specificDesc.artifact'),
  }),
  // Has no name to show here: accessCardOf replaces the title once it knows the organisation.
  org: () => ({
    icon: 'building',
    title: everyoneAtText(null),
    desc: projects()('messages.orgSharing.everyoneAtDesc'),
  }),
  private: () => ({
    icon: 'lock',
    title: projects()('messages.orgSharing.onlyMeTitle'),
    desc: projects()('messages.orgSharing.onlyMeDesc.artifact'),
  }),
} as const satisfies Readonly<Record<string, () => AccessCard>>

export interface Organization extends WithinOrganization {
  readonly orgName?: string | null
}

/**
 * Chooses the key first, then calls that one entry, so the texts are fetched at the time of the
 * call. The key is returned along with the card, for callers that have to tell cards apart without
 * reading their texts.
 */
export function accessCardOf(
  publication: JsonRecord,
  { orgSharing = false, orgName = null }: Organization = {},
): { readonly key: keyof typeof ACCESS_CARDS } & AccessCard {
  const key = cardKey(publication, orgSharing)
  const card = { key, ...ACCESS_CARDS[key]() }
  return key === 'org' ? { ...card, title: everyoneAtText(orgName) } : card
}

function cardKey(publication: JsonRecord, orgSharing: boolean): keyof typeof ACCESS_CARDS {
  // The mode as it is written in the record. One that is missing or not listed here gets the
  // public card.
  const mode = publication['accessMode']
  if (mode !== 'restricted') return mode === 'website' || mode === 'password' ? mode : 'public'
  const audience = knownAudience(publication)
  if (!audience) return 'restricted'
  // Comes before the question of organisation sharing, so a publication for its owner alone has
  // the private card with or without it.
  if (ownerOnlyAudience(publication)) return 'private'
  if (!orgSharing) return 'specificPeople'
  const { teamIds, userIds, emails, orgAllowed } = audience
  // The card for everyone needs an audience with nobody named besides: an organisation that is
  // allowed along with one team gets the `specific` card. Default teams are not looked up here, so
  // one of them counts as a named team.
  return orgAllowed && teamIds.length + userIds.length + emails.length === 0 ? 'org' : 'specific'
}

// --- One line ---------------------------------------------------------------------------------

export interface ShareState {
  /**
   * False for `unknown` as well as for `private`: whoever needs to tell the two apart has to look
   * at the kind.
   */
  readonly shared: boolean
  readonly kind: 'private' | 'public' | 'password' | 'org' | 'specific' | 'unknown'
  /**
   * Null for `unknown`, where there is nothing certain to say.
   */
  readonly hint: string | null
}

const UNKNOWN: ShareState = { shared: false, kind: 'unknown', hint: null }

/**
 * Goes from the widest case to the narrowest and stops at the first that fits. Without a published
 * address nothing else is read, so an access mode left in the record does not make it shared.
 */
export function artifactShareState(
  publication: JsonRecord,
  {
    orgSharing = false,
    orgName = null,
    teams = [],
    audienceKnown = true,
  }: Organization & { readonly audienceKnown?: boolean } = {},
): ShareState {
  const t = projects()
  if (!publication['publishedUrl']) {
    return { shared: false, kind: 'private', hint: t('messages.orgSharing.share.notYet') }
  }
  const mode = effectiveAccessMode(publication)
  if (mode === 'public' || mode === 'website') {
    return { shared: true, kind: 'public', hint: t('messages.orgSharing.share.public') }
  }
  if (mode === 'password') {
    return { shared: true, kind: 'password', hint: t('messages.orgSharing.share.password') }
  }
  // A caller that holds an incomplete record passes `audienceKnown: false`, and gets `unknown`
  // instead of a count that is too low. The modes above do not need the audience and are answered
  // regardless.
  const audience = audienceKnown ? knownAudience(publication) : null
  if (!audience) return UNKNOWN
  if (ownerOnlyAudience(publication)) {
    return { shared: false, kind: 'private', hint: t('messages.orgSharing.onlyMeDesc.artifact') }
  }
  const { orgAllowed, teamIds, userIds, emails } = audience
  // Checked before anybody is counted: a single default team among the ids is enough for `org`,
  // whoever else is named.
  if (orgSharing && (orgAllowed || includesDefaultTeam(teamIds, teams))) {
    return { shared: true, kind: 'org', hint: sharedWithEveryoneText(orgName) }
  }
  // Two teams and one person come out as "2 teams and 1 person". Without organisation sharing just
  // the addresses are counted, and as people, not as outsiders. If that leaves nobody, the phrase
  // is null and the hint says that it is shared without saying with whom.
  const phrase = recipientSummary(
    orgSharing
      ? {
          teams: withoutDefaultTeams(teamIds, teams).length,
          people: userIds.length,
          outside: emails.length,
        }
      : { people: emails.length },
  )
  return { shared: true, kind: 'specific', hint: sharedWith(phrase) }
}

const sharedWith = (phrase: string | null): string =>
  phrase
    ? projects()('messages.orgSharing.share.with', { phrase })
    : projects()('messages.orgSharing.share.shared')

/**
 * A skill has no published address or mode to check: its access alone decides. Unlike an artifact,
 * one with no recipients is private, not shared in general words, and there is no `unknown`, since
 * missing lists are read as empty.
 */
export function skillShareState(
  skill: SharedSkill,
  { teams = [], orgName = null }: Omit<Organization, 'orgSharing'> = {},
): ShareState {
  const { orgAllowed, allowedTeamIds, allowedUserIds } = skillAccessOf(skill)
  if (orgAllowed || includesDefaultTeam(allowedTeamIds, teams)) {
    return { shared: true, kind: 'org', hint: sharedWithEveryoneText(orgName) }
  }
  const phrase = recipientSummary({
    teams: withoutDefaultTeams(allowedTeamIds, teams).length,
    people: allowedUserIds.length,
  })
  return phrase
    ? { shared: true, kind: 'specific', hint: sharedWith(phrase) }
    : {
        shared: false,
        kind: 'private',
        hint: projects()('messages.orgSharing.onlyMeDesc.skill'),
      }
}

// --- Who was chosen ---------------------------------------------------------------------------

export interface Recipients {
  readonly teamIds: readonly string[]
  readonly userIds: readonly string[]
  readonly emails: readonly string[]
}

/**
 * Counts entries, not different recipients: an id that is listed twice counts twice.
 */
export const countRecipients = ({ teamIds, userIds, emails }: Recipients): number =>
  teamIds.length + userIds.length + emails.length

/** Stands below the field in which they are chosen: also what is missing there. */
export function recipientsSummary(
  { teamIds, userIds, emails }: Recipients,
  {
    orgName = null,
    emailsOnly = false,
    allowExternal = true,
  }: {
    readonly orgName?: string | null
    readonly emailsOnly?: boolean
    readonly allowExternal?: boolean
  } = {},
): string {
  const t = projects()
  // Here teams and user ids are left out even when there are some, and addresses are counted as
  // people because there is no organisation for them to be outside of.
  if (emailsOnly) {
    return emails.length > 0
      ? countText(emails.length, 'people')
      : t('messages.orgSharing.recipients.addEmail')
  }
  const outside = { count: emails.length, org: orgNameOrYours(orgName) }
  // An empty list gives false and is filtered out, so no part says zero. Two teams and one address
  // give two parts with a dot between them.
  const parts = [
    teamIds.length > 0 && countText(teamIds.length, 'teams'),
    userIds.length > 0 && countText(userIds.length, 'people'),
    emails.length > 0 && t('messages.orgSharing.recipients.outside', outside),
  ].filter(Boolean)
  if (parts.length > 0) return parts.join(' · ')
  // Outside addresses that are already chosen are counted above in either case; this changes just
  // what an empty field asks for.
  return allowExternal
    ? t('messages.orgSharing.recipients.addTeamPersonOrEmail')
    : t('messages.orgSharing.recipients.addTeamOrPerson')
}
