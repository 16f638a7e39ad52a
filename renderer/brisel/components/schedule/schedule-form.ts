/** What the dialog of a schedule holds, and what it sends. */
import type { JsonRecord } from '../../../../shared/json'
import { localTimeZone, resolveTimeZone } from '../../lib/dates/zones'
import type { ProjectRecord } from '../../lib/projects'
import {
  cadenceFromRunTime,
  cadenceRecurrence,
  nextRunTimes,
  nextTopOfHour,
  type ScheduleCadence,
} from '../../lib/schedules/cadence'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { titleFrom } from '../../lib/schedules/titles'
import { scheduleState } from '../../lib/schedules/status'
import { parseTime } from '../../lib/turn/parse-time'
import { normalizeDisabledConnections, type DisabledConnection } from './disabled-connections'

/** What the dialog is opened for. */
export interface ScheduleTaskOptions {
  /** The schedule to change. Without one, a new one is made. */
  readonly edited?: ScheduleRecord
  /** What a new one begins with. */
  readonly prompt?: string
  readonly projectId?: string
  /** The answer in the chat from which it is made. */
  readonly answerKey?: string
}

export interface ScheduleForm extends ScheduleCadence {
  readonly title: string
  readonly prompt: string
  /** What the person picked: an id, or that there is none. Until then it stays as it is. */
  readonly project?: string
  readonly model: string
  readonly disabledConnections: readonly DisabledConnection[]
  readonly timezone: string
}

/** People write in these. Whatever else two hands changed, the later choice counts. */
export const WRITTEN_FIELDS = ['title', 'prompt'] as const satisfies readonly (keyof ScheduleForm)[]

export const NO_PROJECT = '__no_project__'
export const DEFAULT_MODEL = 'default'

export const newScheduleForm = (prompt = '', now = Date.now()): ScheduleForm => ({
  title: '',
  prompt,
  model: DEFAULT_MODEL,
  disabledConnections: [],
  timezone: localTimeZone(),
  ...nextTopOfHour(now),
})

export function formOfSchedule(schedule: ScheduleRecord, now = Date.now()): ScheduleForm {
  const { title = '', prompt = '', model, cadence = 'daily' } = schedule
  const timezone = resolveTimeZone(schedule.timezone)
  const next = parseTime(schedule.nextRunAt)
  const times =
    next === null
      ? { ...nextTopOfHour(now, timezone), cadence }
      : cadenceFromRunTime(next, schedule)
  return {
    title,
    prompt,
    model: model || DEFAULT_MODEL,
    disabledConnections: normalizeDisabledConnections(schedule.disabledConnections),
    timezone,
    ...times,
  }
}

/** What must be the same for a schedule to go on as it is. */
const timingOf = (form: ScheduleForm): string =>
  JSON.stringify([
    form.timezone,
    form.cadence,
    form.time,
    cadenceRecurrence(form),
    form.cadence === 'once' && form.date,
  ])

/** The next three runs. Who changes nothing of the times keeps the run that the server has planned. */
export function scheduleRunPreview(
  form: ScheduleForm,
  edited: ScheduleRecord | undefined,
  now = Date.now(),
): readonly number[] {
  const { timezone } = form
  const planned = parseTime(edited?.nextRunAt)
  const isKept =
    edited !== undefined &&
    planned !== null &&
    planned > now &&
    timingOf(form) === timingOf(formOfSchedule(edited))
  return isKept
    ? [planned, ...nextRunTimes(form, { from: planned, count: 2, timezone })]
    : nextRunTimes(form, { from: now, timezone })
}

export interface ScheduleContext {
  readonly edited?: ScheduleRecord
  /** Those in which tasks can run. */
  readonly projects: readonly ProjectRecord[]
  /** Where new schedules go unless the person picks another. */
  readonly defaultProject?: string
}

/** The id of the project in which it will run, whether or not the list has it. */
export function chosenProject(form: ScheduleForm, context: ScheduleContext): string {
  const { edited, defaultProject } = context
  return form.project ?? ((edited ? edited.projectId : defaultProject) || NO_PROJECT)
}

function projectIdOf(form: ScheduleForm, context: ScheduleContext): string | null {
  const id = chosenProject(form, context)
  const isAsItWas = form.project === undefined && context.edited !== undefined
  const isListed = context.projects.some((project) => project.id === id)
  return id !== NO_PROJECT && (isAsItWas || isListed) ? id : null
}

/** @param firstRun the first of the preview */
export function scheduleWriteBody(
  form: ScheduleForm,
  firstRun: number,
  context: ScheduleContext,
): JsonRecord {
  const { edited } = context
  const isRevived =
    form.cadence === 'once' && edited?.cadence === 'once' && scheduleState(edited) === 'done'
  return {
    title: form.title.trim() || titleFrom(form.prompt),
    prompt: form.prompt,
    cadence: form.cadence,
    recurrence: cadenceRecurrence(form),
    timezone: form.timezone,
    next_run_at: new Date(firstRun).toISOString(),
    project_id: projectIdOf(form, context),
    model: form.model,
    disabled_connections: form.disabledConnections,
    ...(isRevived ? { enabled: true } : {}),
  }
}
