/** Which tasks the screen of all tasks shows, and in which order. */
import { compareNames } from '../../lib/compare-names'
import { foldForSearch } from '../../lib/matches-search'
import { projectDisplayName } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'
import { timeOf } from '../../lib/relative-time'
import type { TaskRecord } from '../../lib/turn/types'
import { latestRun, taskTime, type TaskListEntry } from '../../components/task-rows/task-entries'

export type TaskSort = 'recent' | 'name' | 'project'

/**
 * Shares its value space with the raw project names, as the filter holds either in one string.
 */
export const ALL_PROJECTS = 'all'

/** An entry with what it is found and sorted by. */
export interface SortableEntry {
  readonly entry: TaskListEntry
  readonly title: string
  /**
   * The raw name. It is empty for a task without a project that belongs to no schedule.
   */
  readonly project: string
  readonly time: number
  /**
   * Title and project, folded the same way as the query; both sides need that for a plain
   * `includes` to work.
   */
  readonly searched: string
}

const FALLBACK_PROJECT = 'general'

/** @param untitledSchedule how a schedule without a title is called */
export function sortable(entry: TaskListEntry, untitledSchedule: string): SortableEntry {
  const { title, project, time } = fieldsOf(entry, untitledSchedule)
  const searched = foldForSearch(`${title} ${project}`)
  return { entry, title, project, time: timeOf(time), searched }
}

/**
 * Takes each field from the best source that has one. `||` rather than `??` lets an empty string
 * fall through to the next source as well.
 */
function fieldsOf(entry: TaskListEntry, untitledSchedule: string) {
  if (entry.kind === 'task') {
    const { title, projectName, scheduledId } = entry.task
    // A run that stands for itself without a project is put under the fallback, as its group would
    // be. An ordinary task keeps the empty name.
    const project = projectName || (scheduledId ? FALLBACK_PROJECT : '')
    return { title, project, time: taskTime(entry.task) }
  }
  // The schedule's own title and project win over those of its latest run. For time it is the
  // reverse: the schedule's last run counts only if no listed run gives one.
  const { schedule, runs } = entry
  const latest = latestRun(runs)
  return {
    title: schedule?.title || latest?.title || untitledSchedule,
    project: schedule?.project || latest?.projectName || FALLBACK_PROJECT,
    time: (latest && taskTime(latest)) || schedule?.lastRunAt,
  }
}

type Compare = (one: SortableEntry, other: SortableEntry) => number

/**
 * Newest first, hence the swapped operands: times 5 and 9 give 9 - 5 = 4, which puts the 9 ahead.
 */
const byTime: Compare = (one, other) => other.time - one.time

const ORDERS: Readonly<Record<TaskSort, Compare>> = {
  recent: byTime,
  name: (one, other) => compareNames(one.title, other.title),
  // Spellings that differ only in case stand together, and within a project the newest comes
  // first.
  project: (one, other) =>
    compareNames(one.project.toLowerCase(), other.project.toLowerCase()) || byTime(one, other),
}

/**
 * `toSorted` leaves the given list untouched, which memoized callers rely on, and keeps entries
 * that compare as equal in their given order.
 */
export const sortEntries = (
  entries: readonly SortableEntry[],
  sort: TaskSort,
): readonly SortableEntry[] => entries.toSorted(ORDERS[sort])

export function filterEntries(
  entries: readonly SortableEntry[],
  given: string,
  project: string,
): readonly SortableEntry[] {
  // Folded once for all entries. An empty query matches every entry, so only the project decides
  // then.
  const query = foldForSearch(given)
  return entries.filter(
    (one) => one.searched.includes(query) && (project === ALL_PROJECTS || one.project === project),
  )
}

/** The projects that have tasks, by name: those that are known in their own order, then the others. */
export function projectsOfTasks(
  tasks: readonly TaskRecord[],
  projects: readonly ProjectRecord[],
): ReadonlyMap<string, string> {
  // `flatMap` drops an empty name, because an empty array adds nothing. The set then keeps each
  // name once, in the order of the tasks.
  const names = new Set(tasks.flatMap(({ projectName }) => projectName || []))
  const known = projects.filter(({ name }) => name && names.has(name))
  // A map keeps the order of insertion, and the menu shows it. Names without a project record
  // serve as their own label.
  return new Map([
    ...known.map((one) => [one.name ?? '', projectDisplayName(one)] as const),
    ...[...names]
      .filter((name) => !known.some((one) => one.name === name))
      .map((name) => [name, name] as const),
  ])
}
