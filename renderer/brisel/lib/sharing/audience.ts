/** Who may see a thing, as records say it and as a change of it is sent. */
import { asRecord, flagOrNull, isRecord, isText } from '../../../../shared/json'

export type ShareKind = 'skill' | 'artifact'

/** From the owner alone to the whole web. */
export const VISIBILITY_ORDER = [
  'private',
  'specific',
  'org',
  'password',
  'public',
  'website',
] as const

export type ShareAudience = (typeof VISIBILITY_ORDER)[number]

export interface Audience {
  readonly orgAllowed: boolean
  readonly teamIds: readonly string[]
  readonly userIds: readonly string[]
  readonly emails: readonly string[]
  /** Null where the record does not say. */
  readonly ownerOnly: boolean | null
  readonly alwaysOn: boolean
}

/** What a record says, each part null where it says nothing. */
export type AudienceRecord = { readonly [Field in keyof Audience]: Audience[Field] | null }

const textsOrNull = (value: unknown): readonly string[] | null =>
  Array.isArray(value) ? value.filter(isText) : null

export function readAudienceRecord(record: unknown): AudienceRecord {
  const told = asRecord(record)
  return {
    orgAllowed: flagOrNull(told.orgAllowed),
    teamIds: textsOrNull(told.allowedTeamIds),
    userIds: textsOrNull(told.allowedUserIds),
    emails: textsOrNull(told.accessEmails),
    ownerOnly: flagOrNull(told.ownerOnly),
    alwaysOn: flagOrNull(told.alwaysOn),
  }
}

const AUDIENCE_FIELDS = [
  'orgAllowed',
  'allowedTeamIds',
  'allowedUserIds',
  'accessEmails',
  'ownerOnly',
] as const

/** Null where the server keeps the audience from this person. */
export function knownAudience(record: unknown): Audience | null {
  if (isRecord(record) && AUDIENCE_FIELDS.some((field) => record[field] === null)) return null
  const { orgAllowed, teamIds, userIds, emails, ownerOnly, alwaysOn } = readAudienceRecord(record)
  return {
    orgAllowed: orgAllowed === true,
    teamIds: teamIds ?? [],
    userIds: userIds ?? [],
    emails: emails ?? [],
    ownerOnly,
    alwaysOn: alwaysOn === true,
  }
}

/** Reads an audience in the form in which it is sent. */
export function readAccessWire(record: unknown): Audience {
  const told = asRecord(record)
  return {
    orgAllowed: told.org_allowed === true,
    teamIds: textsOrNull(told.allowed_team_ids) ?? [],
    userIds: textsOrNull(told.allowed_user_ids) ?? [],
    emails: textsOrNull(told.allowed_emails) ?? textsOrNull(told.emails) ?? [],
    ownerOnly: told.owner_only === true,
    alwaysOn: told.always_on === true,
  }
}

/** Null where nobody here knows. */
export function ownerOnlyAudience(record: unknown): boolean | null {
  const audience = knownAudience(record)
  if (!audience) return null
  const { ownerOnly, orgAllowed, teamIds, userIds, emails } = audience
  return ownerOnly ?? !(orgAllowed || [teamIds, userIds, emails].some((list) => list.length > 0))
}

// --- What a change sends ----------------------------------------------------------------------

export interface ChosenAudience {
  readonly orgAllowed?: boolean
  readonly teamIds?: readonly string[]
  readonly userIds?: readonly string[]
}

const distinct = (values: readonly string[] = []): readonly string[] => [...new Set(values)]

export const audienceBody = ({ orgAllowed, teamIds = [], userIds }: ChosenAudience) => ({
  org_allowed: orgAllowed === true,
  allowed_team_ids: teamIds,
  allowed_user_ids: distinct(userIds),
})

export const alwaysOnBody = (alwaysOn: unknown) => ({ always_on: alwaysOn === true })

export const skillAccessBody = (
  audience: ChosenAudience,
  { alwaysOn }: { readonly alwaysOn?: boolean } = {},
) => ({ ...audienceBody(audience), ...alwaysOnBody(alwaysOn) })

interface Restriction {
  readonly emails?: readonly string[]
  readonly ownerOnly?: boolean
}

/** A publication for some people of an organisation, and some outside it. */
export const restrictedAccessBody = ({
  emails = [],
  ownerOnly,
  ...audience
}: ChosenAudience & Restriction) => ({
  mode: 'restricted' as const,
  ...audienceBody(audience),
  allowed_emails: emails,
  owner_only: ownerOnly === true,
})

/** The same where there is no organisation: people are their addresses. */
export const emailsOnlyAccessBody = ({ emails = [], ownerOnly }: Restriction) => ({
  mode: 'restricted' as const,
  emails,
  org_allowed: false,
  owner_only: ownerOnly === true,
})

/** Asks to tell people of what was shared with them. Only those who are named can be told. */
export function withNotify<Body extends { readonly mode?: string }>(
  body: Body,
  whom?: { readonly userIds?: readonly string[]; readonly emails?: readonly string[] } | null,
): Body & { readonly notify?: object } {
  const user_ids = distinct(whom?.userIds)
  const emails = distinct(whom?.emails)
  const isNobody = user_ids.length === 0 && emails.length === 0
  return body.mode !== 'restricted' || isNobody ? body : { ...body, notify: { user_ids, emails } }
}
