import { memo, useRef, useState, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTexts } from '../../../../lib/i18n'
import { usePassingTime } from '../../../../lib/passing-time'
import { IconButton, Input, cx, type AnchorRectangle } from '../../../../ui'
import { relativeTimeAgo } from '../../../lib/relative-time'
import { renameTask } from '../../../state/actions/tasks'
import { openSchedule, selectTask } from '../../../state/navigation'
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

export const SidebarTaskRow = memo(function SidebarTaskRow(props: SidebarTaskRowProps) {
  const { row, selected, isTabStop } = props
  const t = useTexts('shell')
  const [isEditing, setIsEditing] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const [anchor, setAnchor] = useState<AnchorRectangle | null>(null)
  // The menu stays mounted once it was opened: it has to hand the focus on as it closes.
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const [isMenuReached, setIsMenuReached] = useState(false)
  const { revealed, hoverProps } = useHoverReveal(isMenuOpen || isMenuReached)
  const title = row.title || t('recents.untitled')
  const { group } = row

  if (isEditing) {
    const rename = (next: string) => void renameTask(row.id, next)
    const close = () => flushSync(() => setIsEditing(false))
    const goBack = () => button.current?.focus()
    return <RenameField title={title} onRename={rename} onClose={close} onKeyDone={goBack} />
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
          label={t('sidebar.taskMenu')}
          aria-description={title}
          tooltip={null}
          tabIndex={isTabStop ? 0 : -1}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          onFocus={({ target }) => setIsMenuReached(target.matches(':focus-visible'))}
          onBlur={() => setIsMenuReached(false)}
          onClick={({ currentTarget }) => {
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
  const time = showTimestamp && (relativeTimeAgo(row.updatedAt || row.subtitle) ?? row.subtitle)
  return time ? <span className="task-trailing num">{time}</span> : null
}

interface RenameFieldProps {
  readonly title: string
  readonly onRename: (title: string) => void
  readonly onClose: () => void
  /** A key has closed the field, which takes the focus with it. */
  readonly onKeyDone: () => void
}

function RenameField({ title, onRename, onClose, onKeyDone }: RenameFieldProps) {
  const t = useTexts('shell')
  const [text, setText] = useState(title)
  // Enter closes the field, which then loses the focus: that must not rename again.
  const isDone = useRef(false)
  const close = (isCommitted: boolean) => {
    if (isDone.current) return
    isDone.current = true
    onClose()
    const next = text.trim()
    if (isCommitted && next !== '' && next !== title.trim()) onRename(next)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    // The focus goes to the row while the key is down, which would press it.
    event.preventDefault()
    close(event.key === 'Enter')
    onKeyDone()
  }
  return (
    <li className="task-rename">
      <Input
        size="sm"
        aria-label={t('sidebar.renameTask')}
        value={text}
        onChange={setText}
        ref={selectAll}
        spellCheck={false}
        autoCapitalize="off"
        autoCorrect="off"
        onKeyDown={onKeyDown}
        onBlur={() => close(true)}
      />
    </li>
  )
}

function selectAll(field: HTMLInputElement | null): void {
  field?.focus()
  field?.select()
}
