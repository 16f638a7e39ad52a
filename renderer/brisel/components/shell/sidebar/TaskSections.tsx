import { useEffect, useMemo, useRef, useState, type KeyboardEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { SkeletonBar } from '../../../../ui'
import type { Pin } from '../../../api/conversations'
import type { ScheduleRecord } from '../../../lib/schedules/schedule'
import { isAsking } from '../../../lib/turn/open-question'
import type { TaskRecord } from '../../../lib/turn/types'
import { surfaceNotes } from '../surface-notes'
import { buildPinnedRows, buildRecentRows, type SidebarRow } from './sidebar-rows'
import { SidebarTaskRow, type TaskRowActions } from './SidebarTaskRow'

export interface TaskSectionsProps {
  readonly tasks: readonly TaskRecord[]
  readonly pins: readonly Pin[]
  readonly schedules: readonly ScheduleRecord[]
  readonly inFlightIds: ReadonlySet<string>
  readonly tasksStatus: 'loading' | 'ready' | 'failed'
  readonly onRetryTasks?: () => void
  readonly activeTaskId: string | null
  readonly agentLabel: string
  readonly showCounters: boolean
  readonly actions: TaskRowActions
  /** Opens the list of all tasks, where there is one. */
  readonly onViewAll?: () => void
}

const BAR_WIDTHS = ['72%', '63%', '54%', '45%', '36%']

export function TaskSections(props: TaskSectionsProps) {
  const { tasks, pins, schedules, inFlightIds, activeTaskId } = props
  const t = useTexts('shell')
  const untitledSchedule = t('sidebar.scheduledTask')
  const pinned = useMemo(() => buildPinnedRows(tasks, pins), [tasks, pins])
  const recent = useMemo(
    () => buildRecentRows(tasks, pins, schedules, untitledSchedule),
    [tasks, pins, schedules, untitledSchedule],
  )
  const keys = useRovingRows([...pinned, ...recent], activeTaskId)

  const drawRow = (row: SidebarRow) => (
    <SidebarTaskRow
      key={row.id}
      row={row}
      actions={props.actions}
      agentLabel={props.agentLabel}
      showTimestamp={props.showCounters}
      isActive={!row.group && (inFlightIds.has(row.id) || isStreaming(row.task))}
      isAsking={row.task !== undefined && isAsking(row.task)}
      selected={!row.group && row.id === activeTaskId}
      isTabStop={row.id === keys.tabStop}
      onFocusRow={keys.onFocusRow}
    />
  )
  const lists = (
    <>
      {pinned.length > 0 && (
        <section aria-labelledby="sidebar-pinned">
          <h2 id="sidebar-pinned" className="nav-heading">
            {t('sidebar.pinned')}
          </h2>
          <ul className="nav">{pinned.map(drawRow)}</ul>
        </section>
      )}
      <section aria-labelledby="sidebar-recent">
        <div className="nav-heading">
          <h2 id="sidebar-recent">{t('search.recentTasks')}</h2>
          {props.onViewAll && (
            <button
              type="button"
              className="view-all"
              title={t('sidebar.viewAllTasks')}
              onClick={props.onViewAll}
            >
              {t('sidebar.viewAll')}
            </button>
          )}
        </div>
        {tasks.length === 0 ? (
          <NoTasks {...props} />
        ) : (
          <ul className="nav">{recent.map(drawRow)}</ul>
        )}
      </section>
    </>
  )
  // Without a heading, which pinned tasks would push down.
  const isLoading = props.tasksStatus === 'loading' && tasks.length === 0 && pins.length === 0
  return (
    // The arrow keys only move the focus between the rows, which are buttons.
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <div className="tasks" ref={keys.ref} onKeyDown={keys.onKeyDown}>
      {isLoading ? <LoadingTasks /> : lists}
    </div>
  )
}

const isStreaming = (task: TaskRecord | undefined): boolean =>
  task?.messages.at(-1)?.role === '_streaming'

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

function NoTasks({ tasksStatus, onRetryTasks }: TaskSectionsProps) {
  const t = useTexts('shell')
  switch (tasksStatus) {
    case 'loading':
      return <LoadingTasks />
    case 'failed':
      return (
        <p className="tasks-note" role="alert">
          {t('sidebar.loadFailed')}{' '}
          {onRetryTasks && (
            <button type="button" className="link" onClick={onRetryTasks}>
              {t('loadStatus.retry')}
            </button>
          )}
        </p>
      )
    case 'ready':
      return (
        <div className="tasks-note">
          <p>{t('sidebar.noTasks')}</p>
          <p className="tasks-elsewhere">{surfaceNotes(host.isWeb).tasksNote}</p>
        </div>
      )
  }
}

const STEPS: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowDown: (at, last) => Math.min(at + 1, last),
  ArrowUp: (at) => Math.max(at - 1, 0),
  Home: () => 0,
  End: (_, last) => last,
}

/** Tab stops at one row; the arrow keys go on from there. Nobody has to tab through a hundred tasks. */
function useRovingRows(rows: readonly SidebarRow[], activeTaskId: string | null) {
  const ref = useRef<HTMLDivElement>(null)
  const [focusedId, setFocusedId] = useState<string | null>(null)
  const has = (id: string | null) => rows.some((row) => row.id === id)
  useEffect(() => {
    // A new task stands at the top, where somebody who has scrolled down does not see it.
    ref.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [activeTaskId])
  const tabStop = has(focusedId) ? focusedId : has(activeTaskId) ? activeTaskId : rows[0]?.id

  const onKeyDown = (event: KeyboardEvent) => {
    const step = STEPS[event.key]
    const buttons = [...(ref.current?.querySelectorAll<HTMLElement>('[data-task-row]') ?? [])]
    const at = buttons.findIndex((button) => button === event.target)
    if (!step || at === -1) return
    event.preventDefault()
    buttons[step(at, buttons.length - 1)]?.focus()
  }
  return { ref, tabStop, onKeyDown, onFocusRow: setFocusedId }
}
