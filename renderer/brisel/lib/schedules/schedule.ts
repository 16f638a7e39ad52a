import type { JsonRecord } from '../../../../shared/json'
import { shaped, type Identified, type Shaped } from '../records'
import { timeOf } from '../relative-time'
import type { TaskRecord } from '../turn/types'

const RUN = {
  id: 'text',
  conversationId: 'text',
  startedAt: 'time',
  /** When it was due. */
  slotAt: 'time',
  durationMs: 'number',
  status: 'text',
  outcome: 'text',
  error: 'text',
  /** Somebody pressed the button. */
  isManual: 'flag',
  /** The model that was asked for, where the default one had to do. */
  unavailableModel: 'text',
} as const

/** What came of a schedule one time. */
export type ScheduleRun = Shaped<typeof RUN>

export const readScheduleRun = (record: JsonRecord): ScheduleRun => shaped(record, RUN)

const SCHEDULE = {
  title: 'text',
  prompt: 'text',
  project: 'text',
  projectId: 'text',
  /** It had one of its own. */
  isProjectGone: 'flag',
  model: 'text',
  disabledConnections: 'records',
  createdAt: 'time',
  cadence: 'text',
  recurrence: 'record',
  timezone: 'text',
  nextRunAt: 'time',
  enabled: 'flag',
  state: 'text',
  autoPausedAt: 'text',
  consecutiveFailures: 'number',
  running: 'flag',
  missedRuns: 'number',
  runCount: 'number',
  lastRun: 'record',
  lastRunAt: 'time',
  lastError: 'text',
  lastResultConversationId: 'text',
} as const

/** A schedule as the local server lists it. */
export type ScheduleRecord = Shaped<typeof SCHEDULE> & {
  readonly id: string
  readonly lastRun?: ScheduleRun
}

export function readSchedule(record: Identified): ScheduleRecord {
  const { lastRun, ...schedule } = shaped(record, SCHEDULE)
  return { ...schedule, id: record.id, ...(lastRun ? { lastRun: readScheduleRun(lastRun) } : {}) }
}

/** The server keeps no more of a task's title. */
const TITLE_LENGTH = 255

const titleKey = (projectId: string, title: string): string => `${projectId}\0${title}`

const idsOfRuns = (schedule: ScheduleRecord): readonly string[] =>
  [schedule.lastResultConversationId, schedule.lastRun?.conversationId].flatMap((id) => id || [])

type ScheduledTask = Pick<TaskRecord, 'id' | 'title' | 'projectId' | 'scheduledId' | 'createdAt'>

/**
 * Finds the schedule whose run made a task, unless it was deleted.
 * @param listed null until they have been read: nobody can say then which are gone
 */
export function buildScheduleResolver(
  listed: readonly ScheduleRecord[] | null,
): (task: ScheduledTask | null | undefined) => string | null {
  const byConversation = new Map<string, string>()
  const byTitle = new Map<string, ScheduleRecord | null>()
  const schedules = listed ?? []
  const ids = new Set(schedules.map(({ id }) => id))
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
    const { scheduledId } = task
    if (scheduledId) return listed === null || ids.has(scheduledId) ? scheduledId : null
    const known = byConversation.get(task.id)
    if (known) return known
    if (!task.projectId || !task.title) return null
    const schedule = byTitle.get(titleKey(task.projectId, task.title))
    const isOlder =
      timeOf(task.createdAt) > 0 && timeOf(task.createdAt) < timeOf(schedule?.createdAt)
    return schedule && !isOlder ? schedule.id : null
  }
}
