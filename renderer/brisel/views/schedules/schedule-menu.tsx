/*
 * Builds the menu entries of a schedule: one set for its row in the list, with pause or resume,
 * and one for its own page, without. Both share the edit and delete entries. Deleting goes through
 * a dialog that is given the deletion to carry out, and the caller hears of it only after the
 * dialog has answered true.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { Icon, type MenuEntry } from '../../../ui'
import { scheduleTask } from '../../components/schedule/schedule-task'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { confirm } from '../../state/dialogs'
import {
  handleDeleteSchedule,
  handlePauseSchedule,
  handleResumeSchedule,
} from '../../state/schedules/operations'

type Act = (action: (id: string) => Promise<unknown>) => void

/** What can be done with a schedule in the list, read when the menu opens. */
export function scheduleRowMenuItems(schedule: ScheduleRecord, act: Act): readonly MenuEntry[] {
  const t = sharedTranslator('projects')
  // Read once for icon, label and operation, so that the entry cannot say "pause" and resume.
  const { enabled } = schedule
  return [
    editItem(schedule),
    {
      id: 'pause',
      icon: <Icon of={enabled ? 'pause' : 'play'} size={14} />,
      label: t(enabled ? 'scheduleRow.pause' : 'scheduleRow.resume'),
      // Hands over the operation uncalled; act supplies the id.
      onClick: () => act(enabled ? handlePauseSchedule : handleResumeSchedule),
    },
    { divider: true },
    deleteItem(schedule),
  ]
}

/** On its own page a switch pauses it. */
export const scheduleMenuItems = (
  schedule: ScheduleRecord,
  onDeleted: () => void,
): readonly MenuEntry[] => [editItem(schedule), { divider: true }, deleteItem(schedule, onDeleted)]

const editItem = (edited: ScheduleRecord): MenuEntry => ({
  id: 'edit',
  icon: <Icon of="edit" size={14} />,
  label: sharedTranslator('projects')('scheduleCommon.edit'),
  onClick: () => void scheduleTask({ edited }),
})

const deleteItem = (schedule: ScheduleRecord, onDeleted?: () => void): MenuEntry => ({
  id: 'delete',
  icon: <Icon of="trash" size={14} />,
  label: sharedTranslator('projects')('scheduleCommon.delete'),
  danger: true,
  onClick: async () => {
    // No deletion happens here, as the dialog has been given it. On false nothing follows. The
    // list passes no onDeleted; the schedule's own page does, since what it shows is then gone.
    if (await askToDelete(schedule)) onDeleted?.()
  },
})

function askToDelete({ id, title }: ScheduleRecord): Promise<boolean> {
  const t = sharedTranslator('projects')
  return confirm({
    title: t('scheduleCommon.deleteTitle'),
    message: t('scheduleCommon.deleteMessage', {
      title: title || t('scheduleCommon.untitled'),
    }),
    confirmLabel: t('scheduleCommon.delete'),
    cancelLabel: t('scheduleCommon.keep'),
    busyLabel: t('scheduleCommon.deleting'),
    destructive: true,
    // Passed in together with the busy and failure texts, so the deletion belongs to the dialog
    // and does not start before the person confirms.
    act: () => handleDeleteSchedule(id),
    failedText: t('scheduledView.deleteFailed'),
  })
}
