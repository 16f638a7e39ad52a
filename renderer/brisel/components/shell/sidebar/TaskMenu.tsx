import { useTexts } from '../../../../lib/i18n'
import { Icon, Menu, type AnchorRectangle } from '../../../../ui'
import type { TaskRecord } from '../../../lib/turn/types'
import { pinTask, unpinTask } from '../../../state/actions/tasks'
import { handleDeleteTask, isForTool } from '../../../state/settle/delete-task'
import { findTask } from '../../../state/store/tasks'
import { openMoveTask } from '../open-dialogs'

export interface TaskMenuProps {
  readonly task: Pick<TaskRecord, 'id' | 'title' | 'pinned'>
  readonly open: boolean
  /** Of the button that opened it, on the screen. */
  readonly anchorRect: AnchorRectangle | null
  readonly align?: 'left' | 'right'
  readonly onClose: () => void
  /** The title is changed where it stands. */
  readonly onRename: () => void
}

/**
 * What can be done with a task. Leave it mounted when it closes: otherwise the focus that it gives back is
 * taken from the dialog that it opened.
 */
export function TaskMenu(props: TaskMenuProps) {
  const { task, align = 'right' } = props
  const t = useTexts('shell')
  // A pinned task may be older than the list goes.
  const listed = props.open ? findTask(task.id) : undefined
  const movable = listed && !isForTool(listed) && listed
  return (
    <Menu
      open={props.open}
      anchor={props.anchorRect}
      align={align === 'left' ? 'start' : 'end'}
      width={220}
      zIndex={60}
      ariaLabel={t('taskMenu.ariaLabel')}
      onClose={props.onClose}
      items={[
        movable && {
          label: t('taskMenu.moveToProject'),
          icon: <Icon of="folder" size={14} />,
          onClick: () => void openMoveTask(movable),
        },
        movable && { divider: true },
        {
          label: t(task.pinned ? 'taskMenu.unpin' : 'taskMenu.pin'),
          icon: <Icon of={task.pinned ? 'pinOff' : 'pin'} size={14} />,
          onClick: () => void (task.pinned ? unpinTask(task.id) : pinTask(task)),
        },
        {
          label: t('taskMenu.rename'),
          icon: <Icon of="edit" size={14} />,
          onClick: props.onRename,
        },
        { divider: true },
        {
          label: t('common.delete'),
          icon: <Icon of="trash" size={14} />,
          danger: true,
          onClick: () => void handleDeleteTask(task.id),
        },
      ]}
    />
  )
}
