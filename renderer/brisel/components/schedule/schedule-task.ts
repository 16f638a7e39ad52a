import { openDialog } from '../../state/dialogs'
import type { ScheduleTaskOptions } from './schedule-form'

/** Makes or changes a scheduled task. */
export const scheduleTask = (options: ScheduleTaskOptions = {}): Promise<void> =>
  openDialog(
    'schedule-task',
    async () => (await import('./ScheduleTaskModal')).ScheduleTaskModal,
    options,
  )
