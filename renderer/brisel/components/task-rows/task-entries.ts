/** Lists of tasks, with the runs of one schedule as one entry. */
import { timeOf, type TimeValue } from '../../lib/relative-time'
import { buildScheduleResolver, type ScheduleRecord } from '../../lib/schedules/schedule'
import type { TaskRecord } from '../../lib/turn/types'

export type TaskListEntry = { readonly kind: 'task'; readonly task: TaskRecord } | ScheduledRuns

export interface ScheduledRuns {
  readonly kind: 'group'
  readonly scheduledId: string
  readonly schedule?: ScheduleRecord
  readonly runs: readonly TaskRecord[]
}

/** When something last happened in a task. Its subtitle may say so, too. */
export const taskTime = ({ updatedAt, subtitle }: TaskRecord): TimeValue => updatedAt || subtitle

export const keyOfEntry = (entry: TaskListEntry): string =>
  entry.kind === 'task' ? entry.task.id : `sched:${entry.scheduledId}`

export const isEntryRunning = (entry: TaskListEntry, isRunning: (id: string) => boolean): boolean =>
  (entry.kind === 'task' ? [entry.task] : entry.runs).some(({ id }) => isRunning(id))

/**
 * Each stands where its first task stood.
 * @param schedules null until they have been read
 */
export function groupTasksBySchedule(
  tasks: readonly TaskRecord[],
  schedules: readonly ScheduleRecord[] | null,
): readonly TaskListEntry[] {
  const scheduleOf = buildScheduleResolver(schedules)
  const entries = new Map<string, TaskListEntry | TaskRecord[]>()
  for (const task of tasks) {
    const id = scheduleOf(task)
    const runs = id && entries.get(`sched:${id}`)
    if (!id) entries.set(task.id, { kind: 'task', task })
    else if (Array.isArray(runs)) runs.push(task)
    else entries.set(`sched:${id}`, [task])
  }
  return [...entries].map(([key, entry]) => {
    if (!Array.isArray(entry)) return entry
    const scheduledId = key.slice('sched:'.length)
    const schedule = schedules?.find(({ id }) => id === scheduledId)
    return { kind: 'group', scheduledId, schedule, runs: entry }
  })
}

/** Of two at the same time, the one that is listed first. */
export function latestRun(runs: readonly TaskRecord[]): TaskRecord | undefined {
  let [latest] = runs
  for (const run of runs) {
    if (latest && timeOf(taskTime(run)) > timeOf(taskTime(latest))) latest = run
  }
  return latest
}
