/*
 * Shows the recent tasks in a wide dialog, grouped by project, with a search field, and lets the
 * person open or delete them. The listed tasks come from a store, are narrowed to the recent ones,
 * then filtered and grouped by the query. The groups are flattened again for the count and for the
 * keyboard, which moves through the rows by way of useRovingRows. Opening a row closes the dialog
 * and selects the task. When no row is left, NothingShown picks the reason from the load status
 * and from whether there were tasks before the search.
 */
import { useMemo, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { usePassingTime } from '../../../../lib/passing-time'
import { useStore } from '../../../../lib/store'
import { Icon, IconButton, Input, Modal } from '../../../../ui'
import { relativeTimeAgo } from '../../../lib/relative-time'
import { isAsking } from '../../../lib/turn/open-question'
import type { TaskRecord } from '../../../lib/turn/types'
import { refreshData } from '../../../state/data/refresh'
import type { DialogProps } from '../../../state/dialogs'
import { selectTask } from '../../../state/navigation'
import { handleDeleteTask } from '../../../state/settle/delete-task'
import { selection } from '../../../state/store/selection'
import { listedTasks, tasksStatus } from '../../../state/store/tasks'
import { useRunning } from '../../../state/store/work'
import { LoadFailedNotice } from '../../common/LoadStatus'
import { recentTasks, tasksByProject } from './recent-tasks'
import { TaskState } from './TaskState'
import { useRovingRows } from './use-roving-rows'
import './recent-tasks.css'

/** The recent tasks of all projects side by side, across the top of the window. */
export function RecentTasksPanel({ open, onClose }: DialogProps) {
  const t = useTexts('shell')
  return (
    <Modal
      open={open}
      onClose={() => onClose()}
      placement="top"
      width="calc(100vw - 16px)"
      maxHeight="min(640px, calc(100dvh - 64px))"
      ariaLabel={t('search.recentTasks')}
    >
      <Panel onClose={() => onClose()} />
    </Modal>
  )
}

function Panel({ onClose }: { readonly onClose: () => void }) {
  const t = useTexts('shell')
  const [query, setQuery] = useState('')
  const listed = useStore(listedTasks)
  // Kept apart from the grouping, so that typing in the search field does not work this out again.
  // Its length is also the total in the header, which therefore stays the same while the query
  // narrows the rows.
  const recent = useMemo(() => recentTasks(listed), [listed])
  const groups = useMemo(() => tasksByProject(recent, query), [recent, query])
  // Flattened from the groups and not taken from recent, so that the order handed to the keyboard
  // handling is the order on the screen. With the groups [c, a] and [b], it is c, a, b.
  const shown = groups.flatMap(({ tasks }) => tasks)
  const { route, activeTaskId } = useStore(selection)
  // The selection carries a task id next to the route, so the id counts only while the task screen
  // is shown. On other screens no row is marked as the current page.
  const current = route === 'task' ? activeTaskId : null
  const keys = useRovingRows(shown, current)
  usePassingTime()
  // Used by the rows for opening a task. The dialog is told to close first, then the task is
  // selected.
  const open = (id: string) => {
    onClose()
    selectTask(id)
  }
  return (
    <>
      <header className="modal-header recents-head">
        <Input
          wrapperClassName="recents-search"
          leading={<Icon of="search" />}
          placeholder={t('recents.searchPlaceholder')}
          aria-label={t('recents.searchAriaLabel')}
          spellCheck={false}
          value={query}
          onChange={setQuery}
        />
        <output className="recents-count num">
          {t('recents.count', { shown: shown.length, total: recent.length })}
        </output>
        <IconButton of="close" size="sm" label={t('ui.modal.close')} onClick={onClose} />
      </header>
      {/* The arrow keys only move the focus between the rows, which are buttons. */}
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions */}
      <div className="modal-body" ref={keys.ref} onKeyDown={keys.onKeyDown}>
        <div className="recents">
          {groups.map(({ project, tasks }) => (
            <section key={project}>
              <h2 className="cut" title={project}>
                {project || t('recents.noProject')}
              </h2>
              <ul>
                {tasks.map((task) => (
                  <RecentTask
                    key={task.id}
                    task={task}
                    isCurrent={task.id === current}
                    isTabStop={task.id === keys.tabStop}
                    onFocus={() => keys.onFocusRow(task.id)}
                    onOpen={() => open(task.id)}
                  />
                ))}
              </ul>
            </section>
          ))}
        </div>
        {shown.length === 0 && <NothingShown isEmpty={recent.length === 0} />}
      </div>
    </>
  )
}

interface RecentTaskProps {
  /**
   * Its time is taken from updatedAt, or from subtitle when updatedAt is empty or missing. If
   * relativeTimeAgo gives null or undefined for that, the subtitle is shown as it stands.
   */
  readonly task: TaskRecord
  readonly isCurrent: boolean
  /** The one row that the Tab key stops at. */
  readonly isTabStop: boolean
  readonly onFocus: () => void
  readonly onOpen: () => void
}

function RecentTask({ task, isCurrent, isTabStop, onFocus, onOpen }: RecentTaskProps) {
  const t = useTexts('shell')
  // The hook returns a function that is asked by task id. A task that runs or asks shows its state
  // in the place where the time would be.
  const isActive = useRunning()(task.id)
  const title = task.title || t('recents.untitled')
  // The row and its delete button share this value, so Tab goes from the current row to its own
  // delete button and then leaves the list. With 0 on each row, Tab would have to pass through all
  // of them.
  const tabIndex = isTabStop ? 0 : -1
  return (
    <li className="recent-task">
      <button
        type="button"
        className="nav-row"
        data-task-row=""
        tabIndex={tabIndex}
        aria-current={isCurrent ? 'page' : undefined}
        title={title}
        onFocus={onFocus}
        onClick={onOpen}
      >
        <span className="cut">{title}</span>
        {isActive || isAsking(task) ? (
          <TaskState isAsking={isAsking(task)} isActive={isActive} />
        ) : (
          <span className="task-trailing num">
            {relativeTimeAgo(task.updatedAt || task.subtitle) ?? task.subtitle}
          </span>
        )}
      </button>
      <IconButton
        of="trash"
        size="xs"
        label={t('recents.deleteTask')}
        tabIndex={tabIndex}
        onClick={() => void handleDeleteTask(task.id)}
      />
    </li>
  )
}

/**
 * Drawn only when no row is shown. isEmpty tells the two causes apart: true means there are no
 * recent tasks at all, false means the query hid them.
 */
function NothingShown({ isEmpty }: { readonly isEmpty: boolean }) {
  const t = useTexts('shell')
  const status = useStore(tasksStatus)
  // A failed load is reported only when there is nothing to search. If tasks are there and the
  // query matches none of them, the note about no match is shown, whatever the status.
  if (isEmpty && status === 'failed') {
    return <LoadFailedNotice message={t('sidebar.loadFailed')} onRetry={() => void refreshData()} />
  }
  const note = () => {
    if (!isEmpty) return t('recents.noMatch')
    return t(status === 'loading' ? 'sidebar.loadingTasks' : 'recents.empty')
  }
  return <output className="recents-note">{note()}</output>
}
