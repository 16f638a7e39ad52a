import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { openDialog } from '../../state/dialogs'

export interface ScheduleTaskOptions {
  /** The schedule to change. Without one, a new one is made. */
  readonly edited?: ScheduleRecord
  /** What a new one begins with. */
  readonly prompt?: string
  readonly projectId?: string
  /** The answer in the chat from which it is made. */
  readonly answerKey?: string
}

/** Makes or changes a scheduled task. */
export const scheduleTask = (options: ScheduleTaskOptions = {}): Promise<void> =>
  openDialog(
    'schedule-task',
    async () => (await import('./ScheduleTaskModal')).ScheduleTaskModal,
    options,
  )
