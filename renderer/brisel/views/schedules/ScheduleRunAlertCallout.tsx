/*
 * Shows what is wrong with one schedule and offers the actions that fit. The alert is derived from
 * the schedule on each render, and its kind decides both the role of the callout and the set of
 * buttons. Buttons that run or resume the schedule go through the caller's act and are disabled
 * while isBusy. Those that open the run or the settings call their function directly and stay
 * usable meanwhile.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Callout } from '../../../ui'
import { scheduleRunAlertOf, type ScheduleRunAlert } from '../../lib/schedules/run-alert'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { stoppedAtLimit } from '../../lib/schedules/status'
import { handleResumeSchedule } from '../../state/schedules/operations'
import { openRunTask, runScheduleNowAndFollow } from '../../state/schedules/runs'
import { openSettings } from '../../state/settings-dialog'
import './schedules.css'

interface ScheduleRunAlertCalloutProps {
  readonly schedule: ScheduleRecord
  readonly isBusy: boolean
  /**
   * Takes the operation itself, not a finished call: whoever supplies act also supplies the id, so
   * the buttons pass handleResumeSchedule and the like uncalled.
   */
  readonly act: (action: (id: string) => Promise<unknown>) => void
}

/** What went wrong, and what can be done about it. */
export function ScheduleRunAlertCallout(props: ScheduleRunAlertCalloutProps) {
  const alert = scheduleRunAlertOf(props.schedule)
  if (!alert) return null
  const { kind, variant, title, reason, note } = alert
  return (
    <Callout
      className="schedule-alert"
      variant={variant}
      role={kind === 'finishing' ? 'status' : undefined}
      title={title}
      actions={<Buttons {...props} alert={alert} />}
    >
      {reason && <p>{reason}</p>}
      {note && <p className="schedule-alert-note">{note}</p>}
    </Callout>
  )
}

interface ButtonsProps extends ScheduleRunAlertCalloutProps {
  readonly alert: ScheduleRunAlert
}

function Buttons({ schedule, isBusy, act, alert: { kind } }: ButtonsProps): ReactNode {
  const t = useTexts('projects')
  const taskId = schedule.lastRun?.conversationId
  // In both cases resuming is the main step, so the review button steps back to subtle and no "run
  // again" is offered.
  const isPaused = kind === 'auto_paused' || kind === 'project_gone'
  // The callout itself still appears, as a status, but has no buttons.
  if (kind === 'finishing') return null
  if (kind === 'missed') {
    return (
      <Button size="sm" disabled={isBusy} onClick={() => act(runScheduleNowAndFollow)}>
        {t('scheduleRunAlert.runNow')}
      </Button>
    )
  }
  // Several buttons can apply at once. A 'limit' alert whose last run has a conversation gets
  // review, settings and run again; without a conversation the review button drops out and the
  // other two remain.
  return (
    <>
      {isPaused && (
        <Button size="sm" disabled={isBusy} onClick={() => act(handleResumeSchedule)}>
          {t('scheduleRunAlert.resume')}
        </Button>
      )}
      {taskId && (
        <Button
          size="sm"
          variant={isPaused ? 'subtle' : 'default'}
          onClick={() => void openRunTask(taskId)}
        >
          {t('scheduleRunAlert.reviewRun')}
        </Button>
      )}
      {(kind === 'limit' || (isPaused && stoppedAtLimit(schedule))) && (
        <Button size="sm" variant="subtle" onClick={() => openSettings('agent')}>
          {t('scheduleRunAlert.openSettings')}
        </Button>
      )}
      {(kind === 'partial' || kind === 'limit' || kind === 'approval') && (
        <Button
          size="sm"
          variant="subtle"
          disabled={isBusy}
          onClick={() => act(runScheduleNowAndFollow)}
        >
          {t('scheduleRunAlert.runAgain')}
        </Button>
      )}
    </>
  )
}
