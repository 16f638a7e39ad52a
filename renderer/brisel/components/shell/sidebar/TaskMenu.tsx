import { useTexts } from '../../../../lib/i18n'
import { Icon, Menu, type AnchorRectangle } from '../../../../ui'

export interface TaskMenuProps {
  readonly task: { readonly pinned?: boolean }
  readonly open: boolean
  /** Of the button that opened it, on the screen. */
  readonly anchorRect: AnchorRectangle | null
  readonly align?: 'left' | 'right'
  readonly onClose: () => void
  readonly onPin?: () => void
  readonly onUnpin?: () => void
  readonly onRename?: () => void
  readonly onDelete?: () => void
  readonly onMoveToProject?: () => void
  readonly hideMoveToProject?: boolean
  readonly hideRename?: boolean
}

/**
 * What can be done with a task. Only what the caller can do shows. Leave it mounted when it closes:
 * otherwise the focus that it gives back is taken from the dialog that it opened.
 */
export function TaskMenu(props: TaskMenuProps) {
  const t = useTexts('shell')
  const {
    task,
    align = 'right',
    onPin,
    onUnpin,
    hideMoveToProject = true,
    hideRename = true,
  } = props
  const canPin = Boolean(onPin ?? onUnpin)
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
        !hideMoveToProject && {
          label: t('taskMenu.moveToProject'),
          icon: <Icon of="folder" size={14} />,
          onClick: props.onMoveToProject,
        },
        !hideMoveToProject && { divider: true },
        canPin && {
          label: t(task.pinned ? 'taskMenu.unpin' : 'taskMenu.pin'),
          icon: <Icon of={task.pinned ? 'pinOff' : 'pin'} size={14} />,
          onClick: task.pinned ? onUnpin : onPin,
        },
        !hideRename && {
          label: t('taskMenu.rename'),
          icon: <Icon of="edit" size={14} />,
          onClick: props.onRename,
        },
        (!hideMoveToProject || canPin || !hideRename) && { divider: true },
        {
          label: t('common.delete'),
          icon: <Icon of="trash" size={14} />,
          danger: true,
          onClick: props.onDelete,
        },
      ]}
    />
  )
}
