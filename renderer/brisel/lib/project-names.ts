import { matchesSearch } from './matches-search'
import type { ProjectRecord } from './projects'

/** What a person reads as the project's name. Empty where there is none. */
export const projectDisplayName = (project: ProjectRecord | null | undefined): string =>
  project?.name === 'general' ? 'General' : (project?.name ?? '')

/** Whether a project is found by what was typed. */
export const projectMatchesQuery = (project: ProjectRecord, query: string): boolean =>
  matchesSearch(query, projectDisplayName(project))

const plain = (text: string): string => text.trim().toLocaleLowerCase()

export const projectNameMatches = (project: ProjectRecord, name: string): boolean =>
  [project.name ?? '', projectDisplayName(project)].some((one) => plain(one) === plain(name))
