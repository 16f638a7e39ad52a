/*
 * Builds the rows for single tasks and for schedules with their runs, together with the hidden row
 * that sizes their columns. Both kinds of row settle on a time and a running state and pass them
 * to the same set of facts, so their columns line up. Actions go out to navigation, dialogs and
 * deletion; nothing is changed here directly. Whether the project column exists must be decided
 * alike for the rows and the sizer.
 */
import { memo, useState } from 'react'
import { currentUiLocale, sharedTranslator, useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { Icon, type MenuEntry } from '../../../ui'
import { projectDisplayName } from '../../lib/project-names'
import { relativeTimeAgo, timeOf, type TimeValue } from '../../lib/relative-time'
import { shownTitle } from '../../lib/schedules/titles'
import { isAsking } from '../../lib/turn/open-question'
import type { TaskRecord } from '../../lib/turn/types'
import { openProject, openSchedule, selectTask } from '../../state/navigation'
import { handleDeleteTask, isForTool } from '../../state/settle/delete-task'
import { projects } from '../../state/store/projects'
import { useRunning } from '../../state/store/work'
import { ItemButton } from '../collection/ItemButton'
import { ListItem, StatusDot } from '../collection/items'
import { MoreActionsMenu } from '../collection/MoreActionsMenu'
import { openMoveTask } from '../shell/open-dialogs'
import { TaskState } from '../shell/sidebar/TaskState'
import { ProjectChip } from './ProjectChip'
import { isEntryRunning, latestRun, taskTime, type ScheduledRuns } from './task-entries'
import './task-rows.css'

interface FactsProps {
  /** Missing where all rows are of one project. */
  readonly project?: string
  readonly isRunning: boolean
  readonly time: TimeValue
}

/** In columns: where it belongs, whether the agent is at it, and when something last happened. */
function Facts({ project, isRunning, time }: FactsProps) {
  const t = useTexts('chat')
  // Undefined and an empty project differ: undefined removes the column, while an empty string
  // keeps an empty cell so that the following columns stay in place. The running cell is likewise
  // kept when idle.
  return (
    <>
      {project !== undefined && <span>{project && <ProjectOfTask name={project} />}</span>}
      <span>{isRunning && <StatusDot tone="accent">{t('taskRows.running')}</StatusDot>}</span>
      <TimeAgo time={time} />
    </>
  )
}

function ProjectOfTask({ name }: { readonly name: string }) {
  const t = useTexts('chat')
  const project = useStore(projects).find((one) => one.name === name)
  // A name that matches no known project still gets a chip, but one that cannot be pressed.
  if (!project) return <ProjectChip name={name} />
  const label = projectDisplayName(project) || name
  return (
    <ProjectChip
      name={label}
      tooltip={t('taskRows.openProject', { project: label })}
      onOpen={() => openProject(project)}
    />
  )
}

function TimeAgo({ time }: { readonly time: TimeValue }) {
  usePassingTime()
  const label = relativeTimeAgo(time)
  // Has to come before the date is built, because toISOString throws on an invalid date.
  if (label === null) return <span className="time-ago">—</span>
  const moment = new Date(timeOf(time))
  return (
    <time
      className="time-ago"
      dateTime={moment.toISOString()}
      title={moment.toLocaleString(currentUiLocale())}
    >
      {label}
    </time>
  )
}

/** A subtitle that only says the time again is left out. */
const subtitleOf = ({ subtitle }: TaskRecord, time: TimeValue): string | undefined =>
  subtitle && subtitle !== relativeTimeAgo(time) ? subtitle : undefined

interface TaskRowProps {
  readonly task: TaskRecord
  readonly showsProject?: boolean
}

/**
 * Memoised, so a new render of the list skips rows whose task is the same object. Changes in what
 * is running still arrive through the hook.
 */
export const TaskRow = memo(function TaskRow({ task, showsProject = false }: TaskRowProps) {
  const t = useTexts('chat')
  const isRunning = useRunning()
  // Falls back to the creation time. The same value goes to the subtitle check and to the time
  // column, so a subtitle is compared with the very label shown beside it.
  const time = taskTime(task) || task.createdAt
  return (
    <ListItem
      leading={<Icon of="chat" />}
      title={task.title || t('taskRows.untitled')}
      badges={isAsking(task) && <TaskState isAsking />}
      description={subtitleOf(task, time)}
      onActivate={() => selectTask(task.id)}
      meta={
        <Facts
          project={showsProject ? (task.projectName ?? '') : undefined}
          isRunning={isRunning(task.id)}
          time={time}
        />
      }
      actions={
        <MoreActionsMenu
          label={
            task.title
              ? t('taskRows.actionsFor', { title: task.title })
              : t('taskRows.actionsForUntitled')
          }
          items={() => menuOf(task)}
        />
      }
    />
  )
})

function menuOf(task: TaskRecord): readonly MenuEntry[] {
  // This runs from the menu's items callback and not during a component's render, where the hook
  // could not be used; hence the shared translator.
  const t = sharedTranslator('chat')
  // The divider belongs to the move entry, so both disappear together and a menu with only the
  // delete entry does not start with a line.
  const move: readonly MenuEntry[] = [
    {
      id: 'move',
      icon: <Icon of="folder" size={14} />,
      label: t('taskRows.moveToProject'),
      onClick: () => void openMoveTask(task),
    },
    { divider: true },
  ]
  return [
    ...(isForTool(task) ? [] : move),
    {
      id: 'delete',
      icon: <Icon of="trash" size={14} />,
      label: t('taskRows.delete'),
      danger: true,
      onClick: () => void handleDeleteTask(task.id),
    },
  ]
}

interface ScheduledTaskRowProps {
  readonly group: ScheduledRuns
  readonly showsProject?: boolean
}

/** All runs of a schedule. */
export function ScheduledTaskRow({ group, showsProject = false }: ScheduledTaskRowProps) {
  const t = useTexts('chat')
  const { schedule, runs, scheduledId } = group
  const isRunning = useRunning()
  // May be undefined, and so may the schedule. The title then tries the schedule, the latest run
  // and a general text in turn, the time falls back to the schedule's last run, and the button for
  // the latest run is left out.
  const latest = latestRun(runs)
  // Older runs may not be loaded, and the newest may not be counted yet.
  const count = Math.max(schedule?.runCount ?? 0, runs.length)
  return (
    <ListItem
      leading={<Icon of="clock" />}
      title={(schedule && shownTitle(schedule)) || latest?.title || t('taskRows.scheduledTask')}
      badges={
        <>
          <span className="task-runs">{t('taskRows.runs', { count })}</span>
          {runs.some(isAsking) && <TaskState isAsking />}
        </>
      }
      onActivate={() => openSchedule(scheduledId)}
      meta={
        <Facts
          project={showsProject ? (schedule?.project ?? latest?.projectName ?? '') : undefined}
          isRunning={isEntryRunning(group, isRunning)}
          time={(latest && taskTime(latest)) || schedule?.lastRunAt}
        />
      }
      actions={
        latest && (
          <ItemButton
            of="externalLink"
            label={t('taskRows.openLatestRun')}
            onClick={() => selectTask(latest.id)}
          />
        )
      }
    />
  )
}

/**
 * In milliseconds, so the ages below are now, 59 minutes, 23 hours, 6 days and 300 days.
 */
const MINUTE = 60_000
/** Their labels are as wide as labels get. */
const AGES = [0, 59 * MINUTE, 23 * 60 * MINUTE, 6 * 24 * 60 * MINUTE, 300 * 24 * 60 * MINUTE]

interface TaskColumnsProps {
  /** The longest name. */
  readonly project?: string
  /**
   * True if at least one entry of the whole list is running, including entries that are not drawn
   * at the moment.
   */
  readonly hasRunning: boolean
}

/** Keeps the columns of a long list as they are, whichever of its rows are drawn. */
export function TaskColumns({ project, hasRunning }: TaskColumnsProps) {
  const t = useTexts('chat')
  // Passed as a function, so the clock is read once on mount and the sample labels do not shift
  // with later renders.
  const [now] = useState(Date.now)
  return (
    <div className="task-columns" aria-hidden="true" inert>
      <span />
      {project !== undefined && <ProjectChip name={project} />}
      <span>{hasRunning && <StatusDot>{t('taskRows.running')}</StatusDot>}</span>
      <span>
        {AGES.map((age) => (
          <div key={age}>{relativeTimeAgo(now - age)}</div>
        ))}
      </span>
    </div>
  )
}
