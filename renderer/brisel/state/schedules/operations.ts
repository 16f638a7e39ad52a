/** What people do with their schedules. Each reads the list anew; what fails, the screen tells. */
import type { JsonRecord } from '../../../../shared/json'
import {
  createSchedule,
  deleteSchedule,
  pauseSchedule,
  resumeSchedule,
  updateSchedule,
} from '../../api/schedules'
import { reloadTasks } from '../data/refresh'
import { reloadSchedules } from '../data/schedules'

async function thenReload<Answer>(change: Promise<Answer>): Promise<Answer> {
  const answer = await change
  await reloadSchedules()
  return answer
}

export const handleCreateSchedule = (schedule: JsonRecord): Promise<JsonRecord> =>
  thenReload(createSchedule(schedule))

export const handleUpdateSchedule = (id: string, schedule: JsonRecord): Promise<JsonRecord> =>
  thenReload(updateSchedule(id, schedule))

/** Its runs were one entry among the tasks, and are tasks of their own now. */
export async function handleDeleteSchedule(id: string): Promise<void> {
  await thenReload(deleteSchedule(id))
  await reloadTasks()
}
export const handlePauseSchedule = (id: string): Promise<unknown> => thenReload(pauseSchedule(id))
export const handleResumeSchedule = (id: string): Promise<unknown> => thenReload(resumeSchedule(id))
