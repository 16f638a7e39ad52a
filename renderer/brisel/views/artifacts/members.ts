/** How the library names an organisation and its people. */
import { createContext, use, useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePeopleByIds } from '../../state/people/names'
import type { ListedArtifact } from './artifact-list'

interface Members {
  readonly orgName: string | null
  /** Whose an artifact of somebody else is. */
  readonly ownerName: (owner: string) => string
}

export const MembersContext = createContext<Members>({ orgName: null, ownerName: () => '' })
export const useMembers = (): Members => use(MembersContext)

/** Looks all owners up at once. */
export function useMembersOf(listed: readonly ListedArtifact[], orgName: string | null): Members {
  const t = useTexts('artifacts')
  const owners = useMemo(
    () =>
      [...new Set(listed.map(({ owner }) => owner))].filter(
        (owner) => owner !== 'me' && owner !== 'unknown',
      ),
    [listed],
  )
  const { people } = usePeopleByIds(owners)
  const names = people.map(({ id, name, email }) => [id, name ?? email ?? ''] as const)
  const known = JSON.stringify(names)
  return useMemo(() => {
    const byId = new Map(JSON.parse(known) as readonly (readonly [string, string])[])
    return {
      orgName,
      ownerName: (owner) =>
        owner === 'unknown'
          ? t('artifactsView.filter.unknownOwner')
          : byId.get(owner) || t('artifactsView.filter.anotherMember'),
    }
  }, [known, orgName, t])
}
