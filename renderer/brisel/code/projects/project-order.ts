import type { CodeProject } from '../../api/coding/records/projects'
import { compareNames } from '../../lib/compare-names'
import { matchesSearch } from '../../lib/matches-search'

export const SORTS = ['updated', 'name'] as const
export type ProjectSort = (typeof SORTS)[number]

/** Those whose name, or that of something in them, has the words, in the order that was asked for. */
export function shownProjects(
  projects: readonly CodeProject[],
  query: string,
  sort: ProjectSort,
): readonly CodeProject[] {
  return projects
    .filter((one) => matchesSearch(query, one.name, ...one.resources.map(({ name }) => name)))
    .toSorted((one, two) =>
      sort === 'name'
        ? compareNames(one.name, two.name)
        : (Date.parse(two.updated_at) || 0) - (Date.parse(one.updated_at) || 0),
    )
}
