/*
 * Shows the pinned and the recent tasks in the sidebar, or what stands in for them while they
 * load, fail to load or do not exist. Tasks, pins and schedules come from stores and are turned
 * into rows by buildPinnedRows and buildRecentRows; one function then draws the rows of both
 * lists. The two lists share one set of roving rows, so the arrow keys treat them as a single list
 * with one Tab stop.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { SkeletonBar } from '../../../../ui'
import { isAsking } from '../../../lib/turn/open-question'
import { pins } from '../../../state/data/pins'
import { refreshData } from '../../../state/data/refresh'
import { useListedSchedules } from '../../../state/data/schedules'
import { settings } from '../../../state/data/settings'
import { navigateTo } from '../../../state/navigation'
import { builtRoutes, selection } from '../../../state/store/selection'
import { listedTasks, tasksStatus } from '../../../state/store/tasks'
import { useRunning } from '../../../state/store/work'
import { openRecentTasks } from '../open-dialogs'
import { surfaceNotes } from '../surface-notes'
import { buildPinnedRows, buildRecentRows, type SidebarRow } from './sidebar-rows'
import { SidebarTaskRow } from './SidebarTaskRow'
import { useRovingRows } from './use-roving-rows'
import './sidebar.css'

/**
 * The widths also serve as React keys, so no two of them may be equal.
 */
const BAR_WIDTHS = ['72%', '63%', '54%', '45%', '36%']

export function TaskSections() {
  const t = useTexts('shell')
  const tasks = useStore(listedTasks)
  const pinned = useStore(pins)
  const planned = useListedSchedules()
  const isRunning = useRunning()
  const status = useStore(tasksStatus)
  const { route, activeTaskId: openedId } = useStore(selection)
  // An id in the selection counts only on the task screen. Elsewhere no row is selected, and null
  // is also what the roving rows get.
  const activeTaskId = route === 'task' ? openedId : null
  const canViewAll = useStore(builtRoutes).has('tasks')
  // The setting for the counters also governs the times at the end of the rows. A missing value
  // counts as off.
  const showTimestamp = useStore(settings).showCounters === true
  // Worked out before the memo and listed among its dependencies, so that a change of language
  // builds the rows again. Being a string, it is compared by value and does not upset the memo on
  // other renders.
  const untitledSchedule = t('sidebar.scheduledTask')
  const pinnedRows = useMemo(() => buildPinnedRows(tasks, pinned), [tasks, pinned])
  const recent = useMemo(
    () => buildRecentRows(tasks, pinned, planned, untitledSchedule),
    [tasks, pinned, planned, untitledSchedule],
  )
  // Pinned rows come first because they are drawn first. This order has to follow the one on the
  // screen, or the arrow keys would jump about.
  const keys = useRovingRows([...pinnedRows, ...recent], activeTaskId)

  // A group stands for several runs, so it is never marked as running or selected by its id. It
  // can still be marked as asking, if its row carries a task whose agent asks.
  const drawRow = (row: SidebarRow) => (
    <SidebarTaskRow
      key={row.id}
      row={row}
      showTimestamp={showTimestamp}
      isActive={!row.group && isRunning(row.id)}
      isAsking={row.task !== undefined && isAsking(row.task)}
      selected={!row.group && row.id === activeTaskId}
      isTabStop={row.id === keys.tabStop}
      onFocusRow={keys.onFocusRow}
    />
  )
  // The pinned section disappears when it has no rows, while the heading of the recent tasks stays
  // in any case. The notes of NoTasks depend on the tasks themselves: if there are tasks but no
  // recent rows, as when all are pinned, the list is just empty.
  const lists = (
    <>
      {pinnedRows.length > 0 && (
        <section aria-labelledby="sidebar-pinned">
          <h2 id="sidebar-pinned" className="nav-heading">
            {t('sidebar.pinned')}
          </h2>
          <ul className="nav">{pinnedRows.map(drawRow)}</ul>
        </section>
      )}
      <section aria-labelledby="sidebar-recent">
        <div className="nav-heading">
          <h2 id="sidebar-recent">
            <button
              type="button"
              className="recent-heading"
              aria-haspopup="dialog"
              onClick={() => void openRecentTasks()}
            >
              {t('search.recentTasks')}
            </button>
          </h2>
          {canViewAll && (
            <button
              type="button"
              className="view-all"
              title={t('sidebar.viewAllTasks')}
              onClick={() => navigateTo('tasks')}
            >
              {t('sidebar.viewAll')}
            </button>
          )}
        </div>
        {tasks.length === 0 ? (
          <NoTasks status={status} />
        ) : (
          <ul className="nav">{recent.map(drawRow)}</ul>
        )}
      </section>
    </>
  )
  // Without a heading, which pinned tasks would push down.
  const isLoading = status === 'loading' && tasks.length === 0 && pinned.length === 0
  return (
    // The arrow keys only move the focus between the rows, which are buttons.
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <div className="tasks" ref={keys.ref} onKeyDown={keys.onKeyDown}>
      {isLoading ? <LoadingTasks /> : lists}
    </div>
  )
}

/**
 * Shared by the first load, where it replaces both lists, and by NoTasks, where it stands under
 * the heading. The bars have no text, so the label says what is going on.
 */
function LoadingTasks() {
  const t = useTexts('shell')
  return (
    <output className="tasks-note" aria-busy aria-label={t('sidebar.loadingTasks')}>
      {BAR_WIDTHS.map((width) => (
        <SkeletonBar key={width} width={width} />
      ))}
    </output>
  )
}

/**
 * Taken from the store itself, so that the switch below is checked against the statuses that the
 * store can hold.
 */
type Status = ReturnType<typeof tasksStatus.get>

function NoTasks({ status }: { readonly status: Status }) {
  const t = useTexts('shell')
  switch (status) {
    // Reached only when there are pins: without them, TaskSections shows the loading bars in place
    // of the lists.
    case 'loading':
      return <LoadingTasks />
    case 'failed':
      return (
        <p className="tasks-note" role="alert">
          {t('sidebar.loadFailed')}{' '}
          <button type="button" className="link" onClick={() => void refreshData()}>
            {t('loadStatus.retry')}
          </button>
        </p>
      )
    // Loaded, and there is nothing to list. The second line depends on whether the app runs on the
    // web.
    case 'ready':
      return (
        <div className="tasks-note">
          <p>{t('sidebar.noTasks')}</p>
          <p className="tasks-elsewhere">{surfaceNotes(host.isWeb).tasksNote}</p>
        </div>
      )
  }
}
