/** Whom the picker offers for what is typed. */
import { matchesSearch } from '../../../lib/matches-search'
import {
  filterPeople,
  nonDefaultTeams,
  type Person,
  type Team,
} from '../../../lib/sharing/directory'
import { EMAIL_SEPARATORS } from '../../../lib/sharing/emails'
import type { Recipients } from '../../../lib/sharing/share-state'
import type { PeopleDirectory } from '../../../state/people/directory'
import type { TeamsState } from '../../../state/people/teams'
import { isAddress, isAnswered, isOwnAddress, personOf, type PickerRules } from './verdicts'

/**
 * The prefix in each key keeps a team and a person with the same id apart in one list.
 */
export type Suggestion =
  | { readonly kind: 'team'; readonly key: string; readonly team: Team }
  | { readonly kind: 'person'; readonly key: string; readonly person: Person }
  | {
      readonly kind: 'invite'
      readonly key: string
      readonly email: string
      /** Known to be nobody of the organisation. */
      readonly isOutside: boolean
    }

/**
 * Adds the person whose exact address was typed, even if the filtered list lacks them, as when
 * only a lookup found them. The id check keeps them from appearing twice. A text with a separator
 * stands for several entries and finds nobody.
 */
const peopleFor = (text: string, directory: PeopleDirectory): readonly Person[] => {
  if (EMAIL_SEPARATORS.test(text)) return []
  const listed = filterPeople(directory.people, text)
  const meant = personOf(text.toLowerCase(), directory)
  return meant && !listed.some(({ id }) => id === meant.id) ? [...listed, meant] : listed
}

/** @param text without blanks around it */
export function suggestionsFor(
  text: string,
  chosen: Recipients,
  directory: PeopleDirectory,
  teams: TeamsState,
  rules: PickerRules,
): readonly Suggestion[] {
  const { emailsOnly, allowExternal } = rules
  const email = text.toLowerCase()
  const isNew = isAddress(email, directory) && !chosen.emails.includes(email)
  // Where outsiders aren't allowed, an address is offered only while the directory hasn't answered
  // for it. That means it is stale or truncated, and in both cases choose() in the picker asks
  // first instead of adding.
  const mayBeOutside =
    directory.status === 'ready' &&
    !personOf(email, directory) &&
    !isOwnAddress(email, rules) &&
    (allowExternal || !isAnswered(email, directory))
  const invite: readonly Suggestion[] =
    isNew && (emailsOnly || mayBeOutside)
      ? [
          {
            kind: 'invite',
            key: `invite:${email}`,
            email,
            isOutside: !emailsOnly && isAnswered(email, directory),
          },
        ]
      : []
  if (emailsOnly) return invite
  const offered = teams.status === 'ready' && teams.reachable ? nonDefaultTeams(teams.teams) : []
  // The order matters twice: the menu sets its headings where the kind changes, and the picker
  // falls back on the first option.
  return [
    ...offered
      .filter((team) => matchesSearch(text, team.display_name) && !chosen.teamIds.includes(team.id))
      .map((team): Suggestion => ({ kind: 'team', key: `team:${team.id}`, team })),
    ...peopleFor(text, directory)
      .filter(({ id }) => !chosen.userIds.includes(id))
      .map((person): Suggestion => ({ kind: 'person', key: `person:${person.id}`, person })),
    ...invite,
  ]
}
