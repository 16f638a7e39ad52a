/*
 * Draws one coding task of the sidebar as a list item with two buttons, one that selects the task
 * and one that opens its menu. The status derived from the task decides the rest: its tone picks
 * the spinner or the dot, and whether a reason or the time stands beside the title. The row keeps
 * no state of its own; selection, unread mark, open menu and tab stop come from the parent, and
 * clicks and focus go back through the callbacks.
 */
import { type MouseEvent, memo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { cx, Icon, Spinner } from '../../../ui'
import { codeTaskProjectName } from '../../lib/code-tasks/list'
import { formatCodeRelativeTime } from '../../lib/code-tasks/relative-time'
import { describeCodeTaskStatus, type CodeTask } from '../../lib/code-tasks/status'
import '../../components/shell/sidebar/sidebar.css'
import './code-sidebar.css'

/**
 * The row is memoized and props are compared by identity, so a callback made anew on each render
 * of the parent would draw every row again.
 */
interface CodeSidebarRowProps {
  readonly task: CodeTask
  readonly isSelected: boolean
  /** It ended, and the person has not looked yet. */
  readonly isUnread: boolean
  /**
   * A wish of the list; the row still hides the time when it has something more pressing to show.
   */
  readonly showsTime: boolean
  readonly isMenuOpen: boolean
  /** The one row that the Tab key stops at. */
  readonly isTabStop: boolean
  readonly onFocusRow: (id: string) => void
  readonly onSelect: (id: string) => void
  /**
   * The event goes along because the parent places the menu by the button that was clicked.
   */
  readonly onMenu: (task: CodeTask, event: MouseEvent<HTMLButtonElement>) => void
}

/** One task: a mark in the margin where it works or waits, and in words what it waits for. */
export const CodeSidebarRow = memo(function CodeSidebarRow(props: CodeSidebarRowProps) {
  const { task, isSelected, isUnread, isTabStop } = props
  const t = useTexts('code')
  // The relative time is worked out while rendering, and memo skips renders as long as the props
  // stay equal, so the row needs its own prompt to keep that text current.
  usePassingTime()
  const status = describeCodeTaskStatus(task)
  const tone = status?.tone
  // Both tones put the reason in words after the title and colour the mark. The accent tone gets
  // the spinner instead and no words.
  const isWaiting = tone === 'warning' || tone === 'danger'
  const title = task.title || t('sidebarSessions.untitled')
  const repository = codeTaskProjectName(task)
  const updated = formatCodeRelativeTime(task.updated_at)
  // A quiet task that has been seen shows its time. A waiting, working or unread one does not,
  // though the label for screen readers still names the time, which is why the visible text is
  // hidden from them.
  const showsTime = props.showsTime && !isWaiting && tone !== 'accent' && !isUnread
  return (
    <li className="code-task" data-unread={isUnread || undefined}>
      <button
        type="button"
        className="nav-row"
        data-task-row=""
        tabIndex={isTabStop ? 0 : -1}
        aria-current={isSelected ? 'page' : undefined}
        aria-label={t('sidebarSessions.rowAriaLabel', {
          title,
          status: status?.label ?? '',
          unread: isUnread ? 'yes' : 'no',
          repository,
          updated,
        })}
        title={[title, repository].filter(Boolean).join(' · ')}
        onFocus={() => props.onFocusRow(task.id)}
        onClick={() => props.onSelect(task.id)}
      >
        <span className={cx('code-task-mark', isWaiting && `is-${tone}`)}>
          {tone === 'accent' ? (
            <Spinner />
          ) : (
            (isWaiting || isUnread) && <span className="code-task-dot" />
          )}
        </span>
        <span className="code-task-words">
          <span className="cut">{title}</span>{' '}
          {isWaiting && (
            <span className={cx('code-task-reason', `is-${tone}`)}>{status?.label}</span>
          )}
        </span>
        {showsTime && (
          <span className="code-task-time" aria-hidden="true">
            {updated}
          </span>
        )}
      </button>
      <button
        type="button"
        className="btn subtle icon xs code-task-more"
        aria-label={t('sidebarSessions.actionsFor', {
          name: task.title || t('sidebarSessions.untitledLower'),
        })}
        aria-haspopup="menu"
        aria-expanded={props.isMenuOpen}
        tabIndex={isTabStop ? 0 : -1}
        onClick={(event) => props.onMenu(task, event)}
      >
        <Icon of="more" size={14} />
      </button>
    </li>
  )
})
