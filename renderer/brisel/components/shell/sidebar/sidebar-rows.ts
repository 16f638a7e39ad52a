/** What the sidebar lists: the pinned tasks, and the recent ones with a schedule's runs as one row. */
import type { Pin } from '../../../api/conversations'
import { timeOf } from '../../../lib/relative-time'
import { buildScheduleResolver, type ScheduleRecord } from '../../../lib/schedules'
import type { TaskRecord } from '../../../lib/turn/types'

const MOST_PINNED = 8
const MOST_RECENT = 100

/** Stands for all recent runs of a schedule. */
export interface ScheduleGroup {
  readonly scheduleId: string
  readonly runs: number
  readonly baseTitle: string
}

export interface SidebarRow extends Pick<
  TaskRecord,
  'id' | 'title' | 'subtitle' | 'updatedAt' | 'projectName' | 'pinned'
> {
  /** None for a pin whose task is not in the list, and for a group. */
  readonly task?: TaskRecord
  readonly group?: ScheduleGroup
}

const newestTime = ({ updatedAt, subtitle }: SidebarRow): number => timeOf(updatedAt || subtitle)

const rowOf = (task: TaskRecord, pinned: boolean): SidebarRow => {
  const { id, title, subtitle, updatedAt, projectName } = task
  return { id, title, subtitle, updatedAt, projectName, pinned, task }
}

const pinnedIds = (pins: readonly Pin[]): readonly string[] =>
  pins.flatMap((pin) => (pin.item_type === 'conversation' && pin.item_id ? [pin.item_id] : []))

export function buildPinnedRows(
  tasks: readonly TaskRecord[],
  pins: readonly Pin[],
): readonly SidebarRow[] {
  const byId = new Map(tasks.map((task) => [task.id, task]))
  return pinnedIds(pins)
    .slice(0, MOST_PINNED)
    .map((id) => {
      const task = byId.get(id)
      const title = pins.find(({ item_id: pinned }) => pinned === id)?.title || id
      return task ? rowOf(task, true) : { id, title, pinned: true }
    })
}

export function buildRecentRows(
  tasks: readonly TaskRecord[],
  pins: readonly Pin[],
  schedules: readonly ScheduleRecord[],
  untitledSchedule: string,
): readonly SidebarRow[] {
  const pinned = new Set(pinnedIds(pins))
  const resolve = buildScheduleResolver(schedules)
  const rows = new Map<string, SidebarRow>()
  for (const task of tasks) {
    if (pinned.has(task.id)) continue
    const row = rowOf(task, false)
    const scheduleId = resolve(task)
    if (!scheduleId) {
      rows.set(task.id, row)
      continue
    }
    const id = `sched:${scheduleId}`
    const group = rows.get(id)
    const schedule = schedules.find((one) => one.id === scheduleId)
    rows.set(id, group ? withRun(group, row) : groupOf(scheduleId, row, schedule, untitledSchedule))
  }
  return [...rows.values()]
    .toSorted((one, other) => newestTime(other) - newestTime(one))
    .slice(0, MOST_RECENT)
}

function groupOf(
  scheduleId: string,
  { title: runTitle, subtitle, updatedAt, projectName }: SidebarRow,
  schedule: ScheduleRecord | undefined,
  untitled: string,
): SidebarRow {
  const title = schedule?.title || runTitle || untitled
  return {
    id: `sched:${scheduleId}`,
    title,
    subtitle,
    updatedAt,
    projectName: schedule?.project || projectName || 'general',
    group: { scheduleId, runs: 1, baseTitle: title },
  }
}

function withRun(row: SidebarRow, run: SidebarRow): SidebarRow {
  if (!row.group) return row
  const { subtitle, updatedAt } = newestTime(run) > newestTime(row) ? run : row
  return { ...row, subtitle, updatedAt, group: { ...row.group, runs: row.group.runs + 1 } }
}
