/** What the panel of recent tasks lists. */
import { matchesSearch } from '../../../lib/matches-search'
import { projectDisplayName } from '../../../lib/project-names'
import { timeOf } from '../../../lib/relative-time'
import type { TaskRecord } from '../../../lib/turn/types'

const MOST_RECENT = 100

export interface ProjectTasks {
  /** As people read it. Empty for the tasks without one. */
  readonly project: string
  readonly tasks: readonly TaskRecord[]
}

const projectOf = ({ projectName }: TaskRecord): string =>
  projectDisplayName({ name: projectName ?? undefined })

/** The latest first. */
export const recentTasks = (tasks: readonly TaskRecord[]): readonly TaskRecord[] =>
  tasks
    .map((task) => ({ task, time: timeOf(task.updatedAt || task.subtitle) }))
    .toSorted((one, other) => other.time - one.time)
    .slice(0, MOST_RECENT)
    .map(({ task }) => task)

/** Those that fit what is looked for, by project: the one that was worked in last stands first. */
export function tasksByProject(
  tasks: readonly TaskRecord[],
  query: string,
): readonly ProjectTasks[] {
  const found = tasks.filter((task) => matchesSearch(query, task.title, projectOf(task)))
  return [...new Set(found.map(projectOf))].map((project) => ({
    project,
    tasks: found.filter((task) => projectOf(task) === project),
  }))
}
