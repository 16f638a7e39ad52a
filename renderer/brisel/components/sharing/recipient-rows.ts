/** Whoever a thing is shared with, as rows to show. */
import { sharedTranslator } from '../../../lib/i18n'
import { orgNameOrYours } from '../../lib/sharing/sharing-texts'
import type { Recipients } from '../../lib/sharing/share-state'
import type { Person } from '../../lib/sharing/directory'
import { usePeopleByIds, type NamedPerson, type PeopleByIds } from '../../state/people/names'
import { useOrgTeams, type TeamsState } from '../../state/people/teams'

export interface RecipientRowItem {
  /** Its kind and what it stands for: `t:`, `u:` or `e:` before an id or an address. */
  readonly key: string
  readonly kind: 'team' | 'person' | 'email' | 'outside' | 'org' | 'private'
  readonly primary: string
  readonly secondary: string | null
  readonly removeLabel: string
  readonly person?: Person
  /** Its name is not known. */
  readonly muted?: boolean
}

export interface RecipientContext {
  readonly teams: TeamsState
  readonly orgName: string | null
  /** Where there is no organisation, people are their addresses. */
  readonly emailsOnly: boolean
}

/**
 * A plain function instead of a hook, so the row builders can be called in loops and conditions.
 */
const texts = () => sharedTranslator('library')
const removeLabel = (name: string): string => texts()('recipients.remove', { name })

function teamRow(id: string, { status, teams }: TeamsState): RecipientRowItem {
  const t = texts()
  const name = teams.find((team) => team.id === id)?.display_name
  const primary = name ?? t(status === 'ready' ? 'recipients.unknownTeam' : 'recipients.loading')
  return {
    key: `t:${id}`,
    kind: 'team',
    primary,
    secondary: t('recipients.team'),
    removeLabel: removeLabel(primary),
    muted: name === undefined,
  }
}

function personRow(person: NamedPerson): RecipientRowItem {
  const t = texts()
  const { id, name, email, pending, failed } = person
  const row = { key: `u:${id}`, kind: 'person' as const, person }
  // Comes before any use of the name, since a person still loading or not loaded has none to rely
  // on. The label for removal therefore speaks of a person in general.
  if (pending || failed) {
    return {
      ...row,
      primary: t(pending ? 'recipients.loading' : 'recipients.personNotLoaded'),
      secondary: null,
      removeLabel: t('recipients.removePerson'),
      muted: true,
    }
  }
  // Falls from the name to the address to a text for unknown people. The address takes the second
  // line only when a name holds the first, so it isn't shown twice.
  const primary = name ?? email ?? sharedTranslator('projects')('messages.orgSharing.unknownPerson')
  return {
    ...row,
    primary,
    secondary: name && email ? email : null,
    removeLabel: removeLabel(primary),
    muted: !name && !email,
  }
}

/**
 * With an organisation, a bare address stands for a guest, and its second line says so. Without
 * one there is no outside, and the line stays empty.
 */
const emailRow = (email: string, { emailsOnly, orgName }: RecipientContext): RecipientRowItem => ({
  key: `e:${email}`,
  kind: emailsOnly ? 'email' : 'outside',
  primary: email,
  secondary: emailsOnly ? null : texts()('recipients.outsideOrg', { org: orgNameOrYours(orgName) }),
  removeLabel: removeLabel(email),
})

/**
 * Teams come first, then people, then addresses, each in the order given. People must be resolved
 * already, as ids alone carry no name.
 */
export const recipientRows = (
  { teamIds, emails }: Pick<Recipients, 'teamIds' | 'emails'>,
  people: readonly NamedPerson[],
  context: RecipientContext,
): readonly RecipientRowItem[] => [
  ...teamIds.map((id) => teamRow(id, context.teams)),
  ...people.map(personRow),
  ...emails.map((email) => emailRow(email, context)),
]

/**
 * One lasting array, so each drawing passes the same reference. A fresh [] would look like a
 * change to anything that compares by identity.
 */
const NOBODY: readonly string[] = []

export interface RecipientRowsOptions {
  /** Loaded here where none is given. */
  readonly teams?: TeamsState | null
  readonly orgName?: string | null
  readonly emailsOnly?: boolean
}

/** The rows, drawn anew as names arrive. */
export function useRecipientRows(
  recipients: Recipients,
  { teams, orgName = null, emailsOnly = false }: RecipientRowsOptions = {},
): { readonly rows: readonly RecipientRowItem[]; readonly names: PeopleByIds } {
  // Asks for teams only if none were handed in, there is an organisation and at least one team
  // needs a name. Hooks must run on every drawing, so the condition goes in as an argument.
  const own = useOrgTeams(!teams && !emailsOnly && recipients.teamIds.length > 0)
  const names = usePeopleByIds(emailsOnly ? NOBODY : recipients.userIds)
  const context = { teams: teams ?? own, orgName, emailsOnly }
  return { rows: recipientRows(recipients, names.people, context), names }
}
