/*
 * Draws one schedule as a row in a list: its title, when it runs, its project, its status, a
 * button to run or stop it and a menu. The button and the menu both go through one `act`, which
 * holds this row while the action runs and reports a failure as a toast. The timing text and the
 * project link are components of their own, so the clock and the projects store redraw just those
 * parts.
 */
import { memo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { Button, Icon, Spinner } from '../../../ui'
import { ItemActions, ListItem, StatusDot } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { ProjectChip } from '../../components/task-rows/ProjectChip'
import { formatMoment } from '../../lib/dates/formats'
import { localTimeZone, resolveTimeZone, timeZoneLabel } from '../../lib/dates/zones'
import { projectDisplayName } from '../../lib/project-names'
import { relativeTimeSigned } from '../../lib/relative-time'
import { cadenceLabel, describeSchedule } from '../../lib/schedules/cadence-text'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { scheduleState, scheduleStatusBadge } from '../../lib/schedules/status'
import { shownTitle } from '../../lib/schedules/titles'
import { openProject, openSchedule } from '../../state/navigation'
import { runScheduleNowAndFollow, stopScheduleRun } from '../../state/schedules/runs'
import { notify } from '../../state/store/toasts'
import { projects } from '../../state/store/projects'
import { scheduleRowMenuItems } from './schedule-menu'
import './schedules.css'

interface ScheduleRowProps {
  readonly schedule: ScheduleRecord
}

/**
 * With `memo` the row is skipped while it gets the same `schedule` object. A change must therefore
 * come as a new object; one made in place wouldn't show.
 */
export const ScheduleRow = memo(function ScheduleRow({ schedule }: ScheduleRowProps) {
  const t = useTexts('projects')
  const chat = useTexts('chat')
  const title = shownTitle(schedule) || t('scheduleCommon.untitled')
  // Belongs to this row alone, so other schedules can be run or stopped meanwhile.
  const [isBusy, setIsBusy] = useState(false)
  // A failure ends in the toast and isn't thrown on, which is why callers can drop the promise and
  // why the busy flag is cleared in either case.
  const act = async (action: (id: string) => Promise<unknown>) => {
    setIsBusy(true)
    try {
      await action(schedule.id)
    } catch (error) {
      notify({ type: 'danger', title: messageOf(error, t('scheduledView.actionFailed')) })
    }
    setIsBusy(false)
  }
  // Decides the action, the icon and the label of the button together, so what it says and what it
  // does agree.
  const { running } = schedule
  const badge = scheduleStatusBadge(schedule)
  return (
    <ListItem
      className="schedule"
      leading={<Icon of="clock" />}
      title={title}
      description={<Description schedule={schedule} />}
      onActivate={() => openSchedule(schedule.id)}
      meta={
        <>
          <span>
            <ProjectLink schedule={schedule} />
          </span>
          <StatusDot tone={badge.variant}>{t(badge.label)}</StatusDot>
          <ItemActions className="schedule-actions">
            <Button
              variant="subtle"
              size="xs"
              disabled={isBusy}
              onClick={() => void act(running ? stopScheduleRun : runScheduleNowAndFollow)}
            >
              {isBusy ? <Spinner /> : <Icon of={running ? 'stop' : 'play'} size={14} />}
              {t(running ? 'scheduleRow.stop' : 'scheduleRow.run')}
            </Button>
          </ItemActions>
        </>
      }
      actions={
        <MoreActionsMenu
          label={chat('taskRows.actionsFor', { title })}
          disabled={isBusy}
          items={() => scheduleRowMenuItems(schedule, (action) => void act(action))}
        />
      }
    />
  )
})

function Description({ schedule }: ScheduleRowProps) {
  // Drawn again as time passes, so the relative time of the next run doesn't go stale. Calling it
  // here rather than in the row keeps those renders to this line of text.
  usePassingTime()
  const t = useTexts('projects')
  const { cadence = '', nextRunAt, running } = schedule
  const zone = resolveTimeZone(schedule.timezone)
  // The plain cadence label steps in when the schedule can't be described in full.
  const when = describeSchedule(schedule) ?? cadenceLabel(cadence)
  // The zone is named only where it differs from the reader's own. A schedule in Europe/Paris
  // reads plainly there, while a reader in Asia/Tokyo sees the zone beside the time, which would
  // mislead without it.
  const sentence =
    zone === localTimeZone()
      ? when
      : t('scheduleDetail.sentence', { when, zone: timeZoneLabel(zone) })
  // A paused or running schedule gets no "next" in its text. The exact moment in the tooltip
  // doesn't depend on this, and shows whenever `nextRunAt` can be formatted.
  const isAhead = scheduleState(schedule) === 'active' && !running
  const next = isAhead ? relativeTimeSigned(nextRunAt) : null
  return (
    <span title={formatMoment(nextRunAt) || undefined}>
      {next ? t('scheduleRow.descriptionWithNext', { sentence, next }) : sentence}
    </span>
  )
}

function ProjectLink({ schedule: { projectId } }: ScheduleRowProps) {
  const t = useTexts('projects')
  // The `id &&` stops a schedule without a project from matching a project that has no id.
  const project = useStore(projects).find(({ id }) => id && id === projectId)
  // No chip for a schedule without a project, nor for one whose project isn't in the store.
  if (!project) return null
  const name = projectDisplayName(project)
  return (
    <ProjectChip
      name={name}
      tooltip={t('scheduleRow.openProject', { project: name })}
      onOpen={() => openProject(project)}
    />
  )
}
