import { isRecord, type JsonRecord } from '../../../../shared/json'
import { shaped, type Identified, type Shaped } from '../records'
import { timeOf } from '../relative-time'
import type { TaskRecord } from '../turn/types'

const SCHEDULE = {
  title: 'text',
  project: 'text',
  projectId: 'text',
  createdAt: 'text',
  lastResultConversationId: 'text',
  lastRun: 'record',
  lastRunAt: 'text',
  nextRunAt: 'text',
  runCount: 'number',
} as const

/** A schedule as the local server lists it. */
export type ScheduleRecord = Shaped<typeof SCHEDULE> & { readonly id: string }

export const readSchedule = (record: Identified): ScheduleRecord => ({
  ...shaped(record, SCHEDULE),
  id: record.id,
})

/** The server keeps no more of a task's title. */
const TITLE_LENGTH = 255

const titleKey = (projectId: string, title: string): string => `${projectId}\0${title}`

const idsOfRuns = ({ lastResultConversationId, lastRun }: ScheduleRecord): readonly string[] =>
  [lastResultConversationId, isRecord(lastRun) ? conversationOf(lastRun) : undefined].flatMap(
    (id) => id || [],
  )

const conversationOf = (run: JsonRecord): string | undefined => {
  const id = run['conversationId']
  return typeof id === 'string' || typeof id === 'number' ? String(id) : undefined
}

type ScheduledTask = Pick<TaskRecord, 'id' | 'title' | 'projectId' | 'scheduledId' | 'createdAt'>

/** Finds the schedule whose run made a task. */
export function buildScheduleResolver(
  schedules: readonly ScheduleRecord[],
): (task: ScheduledTask | null | undefined) => string | null {
  const byConversation = new Map<string, string>()
  const byTitle = new Map<string, ScheduleRecord | null>()
  for (const schedule of schedules) {
    for (const id of idsOfRuns(schedule)) byConversation.set(id, schedule.id)
    const { projectId, title } = schedule
    if (!projectId || !title) continue
    const key = titleKey(projectId, title.slice(0, TITLE_LENGTH))
    // Two of the same name cannot be told apart.
    byTitle.set(key, byTitle.has(key) ? null : schedule)
  }
  return (task) => {
    if (!task) return null
    const known = task.scheduledId || byConversation.get(task.id)
    if (known) return known
    if (!task.projectId || !task.title) return null
    const schedule = byTitle.get(titleKey(task.projectId, task.title))
    const isOlder =
      timeOf(task.createdAt) > 0 && timeOf(task.createdAt) < timeOf(schedule?.createdAt)
    return schedule && !isOlder ? schedule.id : null
  }
}
