import { asText, isRecord, type JsonRecord, textsOf } from '../../../shared/json'
import type { Item } from '../../../node/collection'
import type { Account } from '../accounts'
import { isColleague, teamsOf } from '../directory'

/** Who may open a page. */
export interface Access {
  readonly mode: 'public' | 'website' | 'password' | 'restricted'
  readonly password: string
  readonly ownerOnly: boolean
  readonly orgAllowed: boolean
  readonly teamIds: readonly string[]
  readonly userIds: readonly string[]
  readonly emails: readonly string[]
}

/** By which lists tell a spreadsheet from an app. */
export interface Look {
  readonly type: string
  readonly ext: string
  readonly display: string
  readonly primary: string
}

export const readLook = (given: unknown, entry: string): Look => {
  if (!isRecord(given)) return { type: 'page', ext: '.html', display: '', primary: entry }
  const { type, ext, display, primary } = given
  return {
    type: asText(type),
    ext: asText(ext),
    display: asText(display),
    primary: asText(primary),
  }
}

export interface Version {
  readonly md5: string
  readonly title: string
  readonly publishedAt: string
}

/** An artifact as others can open it. */
export interface Publication extends Item {
  readonly owner: string
  readonly organization: string
  /** How its owner's server calls it. */
  readonly artifact: string
  /** The last part of its address. */
  readonly slug: string
  readonly title: string
  readonly entry: string
  /** What it is for its owner: the page may only lead to it. */
  readonly look: Look
  readonly access: Access
  /** The newest first. */
  readonly versions: readonly Version[]
  readonly current: string
  readonly tracking: boolean
}

/** Nobody gets in by a word that this service does not know. */
export function readAccess(given: JsonRecord): Access {
  const mode = asText(given.mode)
  const isOpen = mode === 'public' || mode === 'website' || mode === 'password'
  const emails = [...textsOf(given.allowed_emails), ...textsOf(given.emails)]
  return {
    mode: isOpen ? mode : 'restricted',
    password: mode === 'password' ? asText(given.password) : '',
    ownerOnly: given.owner_only === true,
    orgAllowed: given.org_allowed === true,
    teamIds: textsOf(given.allowed_team_ids),
    userIds: textsOf(given.allowed_user_ids),
    emails: emails.map((email) => email.toLowerCase()),
  }
}

export type Admission = 'open' | 'whoAreYou' | 'password' | 'refused'

/** What a visitor has shown of themselves. */
export interface Visitor {
  readonly account: Account | null
  readonly password: string
}

export function admission(publication: Publication, { account, password }: Visitor): Admission {
  const { access, owner, organization } = publication
  if (account?.id === owner) return 'open'
  if (access.mode === 'password') {
    return password !== '' && password === access.password ? 'open' : 'password'
  }
  if (access.mode !== 'restricted') return 'open'
  if (!account) return 'whoAreYou'
  if (access.ownerOnly) return 'refused'
  const isMember = isColleague(account, organization)
  const teams = isMember ? teamsOf(account, organization) : []
  const isNamed =
    access.emails.includes(account.email.toLowerCase()) ||
    (isMember &&
      (access.orgAllowed ||
        access.userIds.includes(account.id) ||
        teams.some((team) => access.teamIds.includes(team))))
  return isNamed ? 'open' : 'refused'
}

/** A password that was right once is asked for at the door. */
export const isStillLetIn = (publication: Publication, account: Account): boolean =>
  publication.access.mode !== 'restricted' ||
  admission(publication, { account, password: '' }) === 'open'

/** Its owner knows them: they read all that is said there, not just what they take part in. */
export const isKnownReader = (
  { owner, organization, access }: Publication,
  account: Account,
): boolean =>
  account.id === owner ||
  isColleague(account, organization) ||
  access.emails.includes(account.email.toLowerCase())

/** It was shared with them by name, or with all of their organisation. */
export const isMeantFor = (publication: Publication, account: Account): boolean =>
  publication.owner !== account.id &&
  publication.organization === account.activeOrganization &&
  publication.access.mode === 'restricted' &&
  admission(publication, { account, password: '' }) === 'open'

/** What colleagues may do with it in their own app. */
export const REVIEWER = {
  role: 'reviewer',
  canPreview: true,
  canComment: true,
  canEdit: false,
  canDelete: false,
}

/** As the app reads it. */
export const accessRecord = ({ access }: Publication) => ({
  accessMode: access.mode,
  accessPassword: access.password,
  accessEmails: access.emails,
  allowedTeamIds: access.teamIds,
  allowedUserIds: access.userIds,
  orgAllowed: access.orgAllowed,
  ownerOnly: access.ownerOnly,
})
