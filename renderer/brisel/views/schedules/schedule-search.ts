/** Which schedules the list shows, and in which order. */
import { compareNames } from '../../lib/compare-names'
import { matchesSearch } from '../../lib/matches-search'
import { projectDisplayName } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'
import { timeOf } from '../../lib/relative-time'
import type { ScheduleRecord } from '../../lib/schedules/schedule'

/**
 * The type, the comparators and the options of the toolbar all derive from this list. A new entry
 * needs a comparator below and a text under scheduledView.sort.
 */
export const SCHEDULE_SORTS = ['next', 'name', 'created'] as const
export type ScheduleSort = (typeof SCHEDULE_SORTS)[number]

type Compare = (one: ScheduleRecord, other: ScheduleRecord) => number

const ORDERS: Readonly<Record<ScheduleSort, Compare>> = {
  // Those without a next run come first: they may wait for the person.
  next: (one, other) => timeOf(one.nextRunAt) - timeOf(other.nextRunAt),
  name: (one, other) => compareNames(one.title ?? '', other.title ?? ''),
  // The operands are swapped to put the newest first: for times 100 and 200 the result is 200 -
  // 100, which is positive, so the later one moves ahead.
  created: (one, other) => timeOf(other.createdAt) - timeOf(one.createdAt),
}

/**
 * Sorts a copy, because the array belongs to the store and must not change under its other
 * readers.
 */
export const sortSchedules = (
  all: readonly ScheduleRecord[],
  sort: ScheduleSort,
): readonly ScheduleRecord[] => all.toSorted(ORDERS[sort])

export function findSchedules(
  all: readonly ScheduleRecord[],
  projects: readonly ProjectRecord[],
  query: string,
): readonly ScheduleRecord[] {
  // Built once per search, so each schedule finds its project by id without a scan. Both the
  // displayed and the raw name are included, and either one matches.
  const namesOf = new Map(
    projects.map((project) => [project.id, `${projectDisplayName(project)} ${project.name}`]),
  )
  // A missing or unknown project adds nothing, since join turns undefined into an empty string:
  // "Report" with the prompt "Sum up" is searched as "Report Sum up ".
  return all.filter(({ title = '', prompt = '', projectId }) =>
    matchesSearch(query, [title, prompt, projectId && namesOf.get(projectId)].join(' ')),
  )
}
