import { type JsonRecord, recordsOf } from '../../../shared/json'
import { identified, type Identified } from '../lib/records'
import { apiJson, apiRecord, route, sending, withQuery } from './core'

/** Null when they cannot be had, which is not the same as none. */
export const fetchSchedules = (): Promise<{ readonly schedules: readonly Identified[] } | null> =>
  apiRecord('/schedules/').then(
    (answer) => ({ ...answer, schedules: identified(answer['schedules']) }),
    () => null,
  )

export const createSchedule = (schedule: JsonRecord): Promise<JsonRecord> =>
  apiRecord('/schedules/', sending('POST', schedule))

export const updateSchedule = (id: string, schedule: JsonRecord): Promise<JsonRecord> =>
  apiRecord(route`/schedules/${id}`, sending('PUT', schedule))

export const deleteSchedule = (id: string): Promise<unknown> =>
  apiJson(route`/schedules/${id}`, { method: 'DELETE' })

export const pauseSchedule = (id: string): Promise<unknown> =>
  apiJson(route`/schedules/${id}/pause`, { method: 'POST' })

export const resumeSchedule = (id: string): Promise<unknown> =>
  apiJson(route`/schedules/${id}/resume`, { method: 'POST' })

/** The answer may name the task of the run as `conversation_id`. */
export const runScheduleNow = (id: string, { trial = false } = {}): Promise<JsonRecord> => {
  const path = withQuery(route`/schedules/${id}/run-now`, { trial: trial || undefined })
  return apiRecord(path, { method: 'POST' })
}

/** @param options `strict` tells a failure apart from a schedule that never ran */
export async function fetchScheduleRuns(
  id: string,
  { limit = 100, strict = false } = {},
): Promise<JsonRecord & { readonly runs: readonly JsonRecord[] }> {
  try {
    const answer = await apiRecord(withQuery(route`/schedules/${id}/runs`, { limit }))
    return { ...answer, runs: recordsOf(answer['runs']) }
  } catch (error) {
    if (strict) throw error
    return { schedule_id: id, runs: [] }
  }
}
