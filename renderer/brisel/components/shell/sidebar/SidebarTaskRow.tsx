/*
 * Draws one row of the sidebar's task lists, which stands either for a task or for a group of runs
 * of one schedule. A click opens the task or the schedule, and only a task has the button for its
 * menu. Choosing to rename in that menu swaps the whole row for a text field, and finishing there
 * brings the row back. The end of the row shows the agent's state or, failing that, a time.
 */
import { memo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { formatLabel, useTexts } from '../../../../lib/i18n'
import { usePassingTime } from '../../../../lib/passing-time'
import { IconButton, cx, type AnchorRectangle } from '../../../../ui'
import { relativeTimeAgo } from '../../../lib/relative-time'
import { renameTask } from '../../../state/actions/tasks'
import { openSchedule, selectTask } from '../../../state/navigation'
import { RenameField } from '../../common/RenameField'
import type { SidebarRow } from './sidebar-rows'
import { TaskMenu } from './TaskMenu'
import { TaskState } from './TaskState'
import { useHoverReveal } from './use-hover-reveal'
import './sidebar.css'

interface SidebarTaskRowProps {
  readonly row: SidebarRow
  readonly showTimestamp: boolean
  readonly isActive: boolean
  /** The agent waits for the person. */
  readonly isAsking: boolean
  readonly selected: boolean
  /** The one row that the Tab key stops at. */
  readonly isTabStop: boolean
  readonly onFocusRow: (id: string) => void
}

/**
 * The default memo compares props one by one by identity. A row is skipped only while its row
 * object and onFocusRow stay the same, which is why the caller builds the row objects inside
 * useMemo.
 */
export const SidebarTaskRow = memo(function SidebarTaskRow(props: SidebarTaskRowProps) {
  const { row, selected, isTabStop } = props
  const t = useTexts('shell')
  const [isEditing, setIsEditing] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  // Null until the menu is first opened, and never reset. That keeps the menu from being mounted
  // for rows where nobody has asked for it.
  const [anchor, setAnchor] = useState<AnchorRectangle | null>(null)
  // The menu stays mounted once it was opened: it has to hand the focus on as it closes.
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  // True only when the focus came in a way that shows a focus ring, as with the Tab key. The row
  // is then revealed without a pointer over it.
  const [isMenuReached, setIsMenuReached] = useState(false)
  const { revealed, hoverProps } = useHoverReveal(isMenuOpen || isMenuReached)
  const title = row.title || t('recents.untitled')
  // Set when the row stands for the runs of a schedule. The click then leads to the schedule, and
  // the number of runs follows the title.
  const { group } = row

  // While editing, the row's button is not in the document and its ref is null. The hooks stand
  // above this return so that they run in both modes.
  if (isEditing) {
    return (
      <li className="task-rename">
        <RenameField
          name={title}
          label={t('sidebar.renameTask')}
          onDone={(name, isByKey) => {
            // React would otherwise put off the update, and button.current would still be null
            // when the focus is set below. flushSync brings the row back at once.
            flushSync(() => setIsEditing(false))
            // A null name means that nothing is to be saved.
            if (name !== null) void renameTask(row.id, name)
            // The focus goes back to the row only if the keyboard ended the editing. After a click
            // elsewhere it would be pulled away from where the person clicked.
            if (isByKey) button.current?.focus()
          }}
        />
      </li>
    )
  }
  return (
    <li className={cx('task-row', revealed && 'is-revealed', group && 'is-group')} {...hoverProps}>
      <button
        ref={button}
        type="button"
        className="nav-row task"
        data-task-row=""
        tabIndex={isTabStop ? 0 : -1}
        aria-current={selected ? 'page' : undefined}
        title={title}
        onFocus={() => props.onFocusRow(row.id)}
        onClick={() => (group ? openSchedule(group.scheduleId) : selectTask(row.id))}
      >
        <span className="cut">
          {title}
          {group && ` · ${t('sidebar.runs', { count: group.runs })}`}
        </span>
        <Trailing {...props} />
      </button>
      {!group && (
        <IconButton
          of="more"
          size="xs"
          className="task-row-menu"
          label={formatLabel(t('sidebar.taskMenu'), title)}
          tooltip={null}
          tabIndex={isTabStop ? 0 : -1}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          onFocus={({ target }) => setIsMenuReached(target.matches(':focus-visible'))}
          onBlur={() => setIsMenuReached(false)}
          onClick={({ currentTarget }) => {
            // Measured on each click, since the row may have been scrolled since the menu was last
            // open.
            const { x, y, width, height } = currentTarget.getBoundingClientRect()
            setAnchor({ x, y, width, height })
            setIsMenuOpen(!isMenuOpen)
          }}
        />
      )}
      {anchor && (
        <TaskMenu
          task={row}
          open={isMenuOpen}
          anchorRect={anchor}
          onClose={() => setIsMenuOpen(false)}
          onRename={() => setIsEditing(true)}
        />
      )}
    </li>
  )
})

/** What the row says at its end: that the agent asks or works, or when the task was last touched. */
function Trailing({ row, isAsking, isActive, showTimestamp }: SidebarTaskRowProps) {
  usePassingTime()
  if (isAsking || isActive) return <TaskState isAsking={isAsking} isActive={isActive} />
  // This is false when timestamps are off and may be an empty string when the row has no time.
  // Both lead to an empty end of the row.
  const time = showTimestamp && (relativeTimeAgo(row.updatedAt || row.subtitle) ?? row.subtitle)
  return time ? <span className="task-trailing num">{time}</span> : null
}
