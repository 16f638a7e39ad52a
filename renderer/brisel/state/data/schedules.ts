/** What runs by itself at its times. */
import { createLatest } from '../../../lib/latest'
import { createStore, useStore } from '../../../lib/store'
import { fetchSchedules } from '../../api/schedules'
import { readSchedule, type ScheduleRecord } from '../../lib/schedules/schedule'
import { giveUp, lookAgain, type ListStatus } from '../store/list-status'

export const schedules = createStore<readonly ScheduleRecord[]>([])
export const schedulesStatus = createStore<ListStatus>('loading')

/** Null until they have been read. */
export function useListedSchedules(): readonly ScheduleRecord[] | null {
  const listed = useStore(schedules)
  return useStore(schedulesStatus) === 'ready' ? listed : null
}

const look = createLatest()

/**
 * What cannot be had stays as it was.
 * @returns false when they cannot be had now
 */
export async function reloadSchedules(): Promise<boolean> {
  const isLatest = look()
  lookAgain(schedulesStatus)
  const answer = await fetchSchedules()
  if (!isLatest()) return true
  if (!answer) return giveUp(schedulesStatus)
  schedules.set(answer.schedules.map(readSchedule))
  schedulesStatus.set('ready')
  return true
}
