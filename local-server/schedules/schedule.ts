import { randomUUID } from 'node:crypto'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { asList, asText, isRecord, type JsonRecord } from '../../shared/json'
import type { Projects } from '../store/projects'
import type { Schedule, ScheduleRun } from '../store/schedules'
import { latestRun } from './cadence'

export const newSchedule = (locale: SupportedLocale): Schedule => ({
  id: randomUUID(),
  title: '',
  prompt: '',
  cadence: 'daily',
  recurrence: null,
  timezone: '',
  state: 'active',
  nextRunAt: null,
  projectId: null,
  model: 'default',
  disabledConnections: [],
  createdAt: new Date().toISOString(),
  locale,
  autoPausedAt: null,
  consecutiveFailures: 0,
  missedRuns: 0,
})

const resumed = {
  state: 'active',
  autoPausedAt: null,
  consecutiveFailures: 0,
} as const satisfies Partial<Schedule>

/** The latest run that was due during the pause is caught up. The others were not missed, but unwanted. */
export function resume(schedule: Schedule, projects: Projects): Schedule {
  const projectId = lostItsProject(schedule, projects) ? null : schedule.projectId
  const active = { ...schedule, ...resumed, projectId }
  const [due, now] = [Date.parse(schedule.nextRunAt ?? ''), Date.now()]
  if (!(due <= now)) return active
  const { slot, timeOfDay } = latestRun(schedule, due, now)
  return { ...active, nextRunAt: new Date(slot).toISOString(), timeOfDay }
}

/** It ran, or its time has passed. */
export const isOver = ({ state }: Schedule): boolean => state === 'missed' || state === 'done'

/** The schedule with what a request's body changes of it, or null when it says no time to run at. */
export function changed(schedule: Schedule, body: JsonRecord): Schedule | null {
  const given = <T>(key: string, read: (value: unknown) => T, old: T) =>
    body[key] === undefined ? old : read(body[key])
  const nextRunAt = given('next_run_at', timeOf, schedule.nextRunAt)
  if (nextRunAt === null && body.next_run_at !== undefined) return null
  // What has nothing ahead of it any more gets another chance with a new time.
  const revived = body.enabled === true || (isOver(schedule) && isAhead(nextRunAt))
  const next = {
    ...schedule,
    ...(revived ? resumed : {}),
    title: given('title', asText, schedule.title),
    prompt: given('prompt', asText, schedule.prompt),
    cadence: given('cadence', asText, schedule.cadence),
    recurrence: given(
      'recurrence',
      (value) => (isRecord(value) ? value : null),
      schedule.recurrence,
    ),
    timezone: given('timezone', asText, schedule.timezone),
    nextRunAt,
    projectId: given('project_id', (value) => asText(value) || null, schedule.projectId),
    model: given('model', asText, schedule.model),
    disabledConnections: given('disabled_connections', asList, schedule.disabledConnections),
  }
  const isTimedAsBefore = TIMES.every((key) => next[key] === schedule[key])
  return isTimedAsBefore ? next : { ...next, timeOfDay: undefined }
}

const TIMES = ['cadence', 'timezone', 'nextRunAt'] as const

const timeOf = (value: unknown): string | null => {
  const time = Date.parse(asText(value))
  return Number.isNaN(time) ? null : new Date(time).toISOString()
}

const isAhead = (time: string | null) => time !== null && Date.parse(time) > Date.now()

/** Its files are gone with it: others would be read and written in their place. */
export const lostItsProject = ({ projectId }: Schedule, projects: Projects): boolean =>
  projectId !== null && !projects.find(projectId)

/** The schedule as the page lists it, with what its runs tell. */
export function scheduleRecord(
  schedule: Schedule,
  runs: readonly ScheduleRun[],
  projects: Projects,
): JsonRecord {
  const last = runs[0]
  return {
    ...schedule,
    isProjectGone: lostItsProject(schedule, projects),
    enabled: schedule.state === 'active',
    running: runs.some(({ status }) => status === 'running'),
    runCount: runs.length,
    lastRunAt: last?.startedAt ?? null,
    lastRun: last ?? null,
    lastError: last?.error ?? null,
    lastResultConversationId: last?.conversationId ?? null,
  }
}
