/** What the sidebar lists: the pinned tasks, and the recent ones with a schedule's runs as one row. */
import type { Pin } from '../../../api/pins'
import { timeOf } from '../../../lib/relative-time'
import { buildScheduleResolver, type ScheduleRecord } from '../../../lib/schedules/schedule'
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
  /** When it was last touched, in milliseconds. */
  readonly time: number
  /** None for a pin whose task is not in the list, and for a group. */
  readonly task?: TaskRecord
  readonly group?: ScheduleGroup
}

type Rows = WeakMap<TaskRecord, SidebarRow>
/** A task that stays as it is keeps its row, which then is not drawn again. */
const rows: { readonly pinned: Rows; readonly recent: Rows } = {
  pinned: new WeakMap(),
  recent: new WeakMap(),
}

function rowOf(task: TaskRecord, section: keyof typeof rows): SidebarRow {
  const known = rows[section].get(task)
  if (known) return known
  const { id, title, subtitle, updatedAt, projectName } = task
  const time = timeOf(updatedAt || subtitle)
  const pinned = section === 'pinned'
  const row = { id, title, subtitle, updatedAt, projectName, pinned, time, task }
  rows[section].set(task, row)
  return row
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
      return task ? rowOf(task, 'pinned') : { id, title, pinned: true, time: 0 }
    })
}

/** @param schedules null until they have been read */
export function buildRecentRows(
  tasks: readonly TaskRecord[],
  pins: readonly Pin[],
  schedules: readonly ScheduleRecord[] | null,
  untitledSchedule: string,
): readonly SidebarRow[] {
  const pinned = new Set(pinnedIds(pins))
  const resolve = buildScheduleResolver(schedules)
  const found = new Map<string, SidebarRow>()
  for (const task of tasks) {
    if (pinned.has(task.id)) continue
    const row = rowOf(task, 'recent')
    const scheduleId = resolve(task)
    if (!scheduleId) {
      // Of a schedule that was deleted, the latest run stands there alone.
      const key = task.scheduledId || task.id
      const known = found.get(key)
      if (!known || row.time > known.time) found.set(key, row)
      continue
    }
    const id = `sched:${scheduleId}`
    const group = found.get(id)
    const schedule = schedules?.find((one) => one.id === scheduleId)
    found.set(
      id,
      group ? withRun(group, row) : groupOf(scheduleId, row, schedule, untitledSchedule),
    )
  }
  return [...found.values()].toSorted((one, other) => other.time - one.time).slice(0, MOST_RECENT)
}

function groupOf(
  scheduleId: string,
  { title: runTitle, subtitle, updatedAt, projectName, time }: SidebarRow,
  schedule: ScheduleRecord | undefined,
  untitled: string,
): SidebarRow {
  const title = schedule?.title || runTitle || untitled
  return {
    id: `sched:${scheduleId}`,
    title,
    subtitle,
    updatedAt,
    time,
    projectName: schedule?.project || projectName || 'general',
    group: { scheduleId, runs: 1, baseTitle: title },
  }
}

function withRun(row: SidebarRow, run: SidebarRow): SidebarRow {
  if (!row.group) return row
  const { subtitle, updatedAt, time } = run.time > row.time ? run : row
  return { ...row, subtitle, updatedAt, time, group: { ...row.group, runs: row.group.runs + 1 } }
}
