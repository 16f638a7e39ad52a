/** What runs by itself at its times. */
import { createStore } from '../../../lib/store'
import { fetchSchedules } from '../../api/schedules'
import { readSchedule, type ScheduleRecord } from '../../lib/schedules/schedule'
import { giveUp, lookAgain, type ListStatus } from '../store/list-status'

export const schedules = createStore<readonly ScheduleRecord[]>([])
export const schedulesStatus = createStore<ListStatus>('loading')

/** Looks are numbered: a slow answer must not take the place of a newer one. */
let looks = 0

/** What cannot be had stays as it was. */
export async function reloadSchedules(): Promise<void> {
  looks += 1
  const look = looks
  lookAgain(schedulesStatus)
  const answer = await fetchSchedules()
  if (look !== looks) return
  if (answer) {
    schedules.set(answer.schedules.map(readSchedule))
    schedulesStatus.set('ready')
  } else giveUp(schedulesStatus)
}
