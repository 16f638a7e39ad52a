import type { CodeProject } from '../../api/coding/records/projects'
import { compareNames } from '../../lib/compare-names'

export const SORTS = ['updated', 'name'] as const
export type ProjectSort = (typeof SORTS)[number]

const has = (text: string, words: string): boolean => text.toLowerCase().includes(words)

/** Those whose name, or that of something in them, has the words, in the order that was asked for. */
export function shownProjects(
  projects: readonly CodeProject[],
  query: string,
  sort: ProjectSort,
): readonly CodeProject[] {
  const words = query.trim().toLowerCase()
  return projects
    .filter(
      ({ name, resources }) => has(name, words) || resources.some((one) => has(one.name, words)),
    )
    .toSorted((one, two) =>
      sort === 'name'
        ? compareNames(one.name, two.name)
        : (Date.parse(two.updated_at) || 0) - (Date.parse(one.updated_at) || 0),
    )
}
