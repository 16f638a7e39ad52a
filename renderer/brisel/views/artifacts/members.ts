/** How the library names an organisation, its teams and its people. */
import { createContext, use, useMemo } from 'react'
import { formatList, useTexts, type Translate } from '../../../lib/i18n'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { knownAudience } from '../../lib/sharing/audience'
import type { Team } from '../../lib/sharing/directory'
import { usePeopleByIds } from '../../state/people/names'
import type { ListedArtifact } from './artifact-list'

interface Members {
  readonly orgName: string | null
  /** Whose an artifact of somebody else is. */
  readonly ownerName: (owner: string) => string
  /** With whom an artifact is shared. Empty where that is not known. */
  readonly sharedWith: (artifact: ArtifactRecord) => string
}

/**
 * Outside a provider the names come out as empty text rather than as an error.
 */
export const MembersContext = createContext<Members>({
  orgName: null,
  ownerName: () => '',
  sharedWith: () => '',
})
export const useMembers = (): Members => use(MembersContext)

/** Only what was asked for tells of all people. */
const audienceOf = (artifact: ArtifactRecord) =>
  artifact['audienceRead'] === true ? knownAudience(artifact) : null

const MOST_NAMES = 5

/**
 * Names at most five and counts the rest: seven names give the first five and a count of 2, while
 * exactly five give a count of 0 and so the plain sentence.
 */
export function sharedWithText(names: readonly string[], t: Translate<'artifacts'>): string {
  if (names.length === 0) return ''
  const listed = formatList(names.slice(0, MOST_NAMES))
  const count = names.length - MOST_NAMES
  return count > 0
    ? t('status.hint.sharedWithMore', { names: listed, count })
    : t('status.hint.sharedWith', { names: listed })
}

/** Looks all people up at once. */
export function useMembersOf(
  listed: readonly ListedArtifact[],
  orgName: string | null,
  teams: readonly Team[],
): Members {
  const t = useTexts('artifacts')
  // Owners and the people of audiences that were read go into one lookup without repeats. 'me' and
  // 'unknown' are left out, being markers and not ids of people.
  const ids = useMemo(() => {
    const owners = listed
      .map(({ owner }) => owner)
      .filter((owner) => owner !== 'me' && owner !== 'unknown')
    const others = listed.flatMap(({ artifact }) => audienceOf(artifact)?.userIds ?? [])
    return [...new Set([...owners, ...others])]
  }, [listed])
  const { people } = usePeopleByIds(ids)
  const names = people.map(({ id, name, email }) => [id, name ?? email ?? ''] as const)
  // Equal names give an equal string, so the memo below can hold although `names` is a new array
  // on each render.
  const known = JSON.stringify(names)
  return useMemo(() => {
    const byId = new Map(JSON.parse(known) as readonly (readonly [string, string])[])
    // `||` rather than `??`: somebody with neither name nor email is kept as an empty string, and
    // has to fall back to the general wording just like an id that was not found.
    const nameOf = (id: string) => byId.get(id) || t('artifactsView.filter.anotherMember')
    return {
      orgName,
      ownerName: (owner) =>
        owner === 'unknown' ? t('artifactsView.filter.unknownOwner') : nameOf(owner),
      sharedWith(artifact) {
        const audience = audienceOf(artifact)
        // An audience that takes in the whole organisation gives empty text too, as there is no
        // list of names to tell.
        if (!audience || audience.orgAllowed) return ''
        const { teamIds, userIds, emails } = audience
        // Teams come before people and addresses, so they are the last to be cut off at five. An
        // id that is not among `teams` is neither named nor counted.
        const named = teams.filter(({ id }) => teamIds.includes(id))
        const all = [...named.map((team) => team.display_name), ...userIds.map(nameOf), ...emails]
        return sharedWithText(all, t)
      },
    }
  }, [known, orgName, teams, t])
}
