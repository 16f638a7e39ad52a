/** Which projects the screen of projects shows, and in which order. */
import { compareNames } from '../../lib/compare-names'
import { indexProjectTasks, projectLastActivity } from '../../lib/project-facts'
import { projectDisplayName, projectMatchesQuery } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'
import type { TaskRecord } from '../../lib/turn/types'

export type ProjectSort = 'recent' | 'name' | 'most-active' | 'least-active'

/**
 * A project with what the sorts need, worked out once so that comparing stays cheap.
 */
export interface ListedProject {
  readonly project: ProjectRecord
  readonly tasks: readonly TaskRecord[]
  readonly lastActivity: number
}

export function listProjects(
  projects: readonly ProjectRecord[],
  tasks: readonly TaskRecord[],
): readonly ListedProject[] {
  // Takes the tasks once and gives back a lookup, which is then asked for each project.
  const tasksOf = indexProjectTasks(tasks)
  return projects.map((project) => {
    const own = tasksOf(project)
    return { project, tasks: own, lastActivity: projectLastActivity(project, own) }
  })
}

type Compare = (one: ListedProject, other: ListedProject) => number

/**
 * Negative puts `one` first: with 2 tasks against 1, `most-active` gives 1 - 2 = -1. The record
 * type demands a comparator for each new `ProjectSort`.
 */
const ORDERS: Readonly<Record<ProjectSort, Compare>> = {
  recent: (one, other) => other.lastActivity - one.lastActivity,
  name: (one, other) =>
    compareNames(projectDisplayName(one.project), projectDisplayName(other.project)),
  'most-active': (one, other) => other.tasks.length - one.tasks.length,
  'least-active': (one, other) => one.tasks.length - other.tasks.length,
}

/** Pinned ones come first in every order. */
export function sortProjects(
  listed: readonly ListedProject[],
  sort: ProjectSort,
  isPinned: (project: ProjectRecord) => boolean,
): readonly ListedProject[] {
  // Pinned against unpinned gives 0 - 1 = -1, so the pinned one leads. Two alike give 0, and `||`
  // then passes on to the chosen order.
  const byPin: Compare = (one, other) =>
    Number(isPinned(other.project)) - Number(isPinned(one.project))
  // `toSorted` leaves the given list untouched and is stable, so full ties stay in the order they
  // came in.
  return listed.toSorted((one, other) => byPin(one, other) || ORDERS[sort](one, other))
}

export const findProjects = (
  listed: readonly ListedProject[],
  query: string,
): readonly ListedProject[] => listed.filter(({ project }) => projectMatchesQuery(project, query))
