/** What runs by itself at its times. */
import { createStore } from '../../../lib/store'
import { fetchSchedules } from '../../api/schedules'
import { readSchedule, type ScheduleRecord } from '../../lib/schedules/schedule'

export const schedules = createStore<readonly ScheduleRecord[]>([])

/** What cannot be had says nothing: the list stays. */
export async function reloadSchedules(): Promise<void> {
  const answer = await fetchSchedules()
  if (answer) schedules.set(answer.schedules.map(readSchedule))
}
