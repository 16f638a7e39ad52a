/*
 * Shows the selected schedule with its controls, its facts and its runs. The outermost component
 * finds the record in the store by the selected id, or picks a screen for failure, loading or not
 * found; everything below draws from that record. Controls pass a function of the schedule's id to
 * `act`, which runs it, holds the busy flag shared by the header and the alert callout, and turns
 * a throw into a toast. No component edits the record: a change shows when the store holds a new
 * one.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { Button, Icon, Switch } from '../../../ui'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { StatusDot } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { ScreenFailed, ScreenLoading } from '../../components/shell/screen-states'
import { formatMoment } from '../../lib/dates/formats'
import { projectDisplayName } from '../../lib/project-names'
import { relativeTimeSigned } from '../../lib/relative-time'
import { scheduleSentence } from '../../lib/schedules/cadence-text'
import { missedRunCopy } from '../../lib/schedules/missed-runs'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { onceFinished, scheduleState, scheduleStatusBadge } from '../../lib/schedules/status'
import { shownTitle } from '../../lib/schedules/titles'
import { reloadSchedules, schedules, schedulesStatus } from '../../state/data/schedules'
import { navigateTo } from '../../state/navigation'
import { markReviewed } from '../../state/schedules/auto-pauses'
import { handlePauseSchedule, handleResumeSchedule } from '../../state/schedules/operations'
import { runScheduleNowAndFollow, stopScheduleRun } from '../../state/schedules/runs'
import { notify } from '../../state/store/toasts'
import { projects } from '../../state/store/projects'
import { selection } from '../../state/store/selection'
import { scheduleMenuItems } from './schedule-menu'
import { ScheduleRunAlertCallout } from './ScheduleRunAlertCallout'
import { ScheduleRuns } from './ScheduleRuns'
import { useFreshSchedules } from './use-fresh-schedules'
import { useModelName } from './use-model-name'
import { useScheduleRuns, type ScheduleRuns as Runs } from './use-schedule-runs'
import './schedules.css'

/** The scheduled task that was opened. */
export function ScheduleDetail() {
  const id = useStore(selection).selectedScheduleId
  const schedule = useStore(schedules).find((one) => one.id === id)
  const status = useStore(schedulesStatus)
  useFreshSchedules()
  // A record at hand comes before the status, so a reload that is running or has failed doesn't
  // take away a page that can be shown. The key gives each schedule a busy flag of its own.
  if (schedule) return <SchedulePage key={schedule.id} schedule={schedule} />
  if (status === 'failed') return <ScreenFailed onRetry={() => void reloadSchedules()} />
  // An unknown id counts as not found only when the list is neither loading nor failed; before
  // that it may yet turn up.
  return status === 'loading' ? <ScreenLoading /> : <NotFound />
}

/**
 * The way back for the breadcrumb and the not-found link, and handed to the menu as well.
 */
const toList = (): void => navigateTo('scheduled')

function NotFound() {
  const t = useTexts('projects')
  return (
    <div className="schedule-not-found">
      <p>{t('scheduleDetail.notFound')}</p>
      <button type="button" className="link" onClick={toList}>
        {t('scheduleDetail.backToList')}
      </button>
    </div>
  )
}

interface ScheduleProps {
  readonly schedule: ScheduleRecord
}

/**
 * How child components start an action: they name the function, and the page supplies the id. It
 * returns nothing, so there is no promise for them to handle; waiting and failures are dealt with
 * in the page.
 */
export type Act = (action: (id: string) => Promise<unknown>) => void

function SchedulePage({ schedule }: ScheduleProps) {
  const t = useTexts('projects')
  const [isBusy, setIsBusy] = useState(false)
  // Fetched here once and passed down twice, so the success count and the list of runs rest on the
  // same data.
  const runs = useScheduleRuns(schedule)
  // Runs on opening and again whenever the store brings a new object for this schedule, so what
  // changes while the page is open is marked too.
  useEffect(() => markReviewed(schedule), [schedule])
  // Runs one action with the controls held. The `catch` doesn't rethrow, so the line that clears
  // the busy flag is reached after a failure as well, and the controls come back.
  const act = async (action: (id: string) => Promise<unknown>) => {
    setIsBusy(true)
    try {
      await action(schedule.id)
    } catch (error) {
      notify({ type: 'danger', title: messageOf(error, t('scheduleDetail.actionFailed')) })
    }
    setIsBusy(false)
  }
  const { prompt } = schedule
  return (
    <CollectionPage name={`schedule ${schedule.id}`}>
      <CollectionHeader
        crumbs={[
          {
            label: t('scheduleCommon.breadcrumb'),
            title: t('scheduleDetail.allScheduledTasks'),
            onClick: toList,
          },
        ]}
        title={shownTitle(schedule) || t('scheduleCommon.untitled')}
        subtitle={<Subtitle schedule={schedule} />}
        actions={<Actions schedule={schedule} isBusy={isBusy} act={(what) => void act(what)} />}
      />
      <About schedule={schedule} runs={runs} />
      <ScheduleRunAlertCallout schedule={schedule} isBusy={isBusy} act={(what) => void act(what)} />
      {prompt && (
        <section className="schedule-prompt" aria-label={t('scheduleDetail.promptAriaLabel')}>
          {prompt}
        </section>
      )}
      <ScheduleRuns schedule={schedule} runs={runs} />
    </CollectionPage>
  )
}

/** How it stands, when it runs, and when that is next. */
function Subtitle({ schedule }: ScheduleProps) {
  const t = useTexts('projects')
  const badge = scheduleStatusBadge(schedule, 'scheduleStatus.lastRunFailed')
  const sentence = scheduleSentence(schedule)
  // Null when there is nothing to say about the next run; its separator is then left out with it,
  // so the line doesn't end in a dot.
  const next = useNextRunLine(schedule)
  return (
    <>
      <StatusDot className="schedule-status" tone={badge.variant}>
        {t(badge.label)}
      </StatusDot>
      {sentence && ` · ${sentence}`}
      {next && (
        <>
          {' · '}
          <span className="schedule-next" title={formatMoment(schedule.nextRunAt) || undefined}>
            {next}
          </span>
        </>
      )}
    </>
  )
}

/**
 * The order of the checks matters. A run in progress is named first, even if the schedule is
 * paused, since one can be started by hand. After that only an active schedule has a next run to
 * announce.
 */
function useNextRunLine(schedule: ScheduleRecord): string | null {
  // Called for the renders it causes, not for a result: the relative time would otherwise stay as
  // it was when last drawn.
  usePassingTime()
  const t = useTexts('projects')
  if (schedule.running) return t('scheduleDetail.runningNow')
  if (scheduleState(schedule) !== 'active') return null
  const when = relativeTimeSigned(schedule.nextRunAt)
  return when && t('scheduleDetail.nextRun', { when })
}

interface ActionsProps extends ScheduleProps {
  readonly isBusy: boolean
  readonly act: Act
}

/**
 * The switch takes its position from the record and not from the press, so it moves once the store
 * has the changed schedule. A one-time schedule that has finished has no switch, as there is
 * nothing left to pause. Stop and run share one place, chosen by `running`, and the busy flag
 * holds all the controls at once.
 */
function Actions({ schedule, isBusy, act }: ActionsProps) {
  const t = useTexts('projects')
  const chat = useTexts('chat')
  return (
    <>
      {!onceFinished(schedule) && (
        <Switch
          size="sm"
          aria-label={t('scheduleDetail.enabledAriaLabel')}
          title={t('scheduleDetail.enabledAriaLabel')}
          checked={scheduleState(schedule) === 'active'}
          disabled={isBusy}
          onCheckedChange={(isOn) => act(isOn ? handleResumeSchedule : handlePauseSchedule)}
        />
      )}
      {schedule.running ? (
        <Button busy={isBusy} onClick={() => act(stopScheduleRun)}>
          <Icon of="stop" size={14} />
          {t(isBusy ? 'scheduleDetail.stopping' : 'scheduleDetail.stopRun')}
        </Button>
      ) : (
        <Button variant="primary" busy={isBusy} onClick={() => act(runScheduleNowAndFollow)}>
          <Icon of="send" size={14} />
          {t(isBusy ? 'scheduleDetail.running' : 'scheduleDetail.runNow')}
        </Button>
      )}
      <MoreActionsMenu
        label={chat('taskRows.actionsFor', {
          title: shownTitle(schedule) || t('scheduleCommon.untitled'),
        })}
        disabled={isBusy}
        items={() => scheduleMenuItems(schedule, toList)}
      />
    </>
  )
}

interface AboutProps extends ScheduleProps {
  readonly runs: Runs
}

/** Where and with what it runs, how that went so far, and what becomes of runs that are missed. */
function About({ schedule, runs }: AboutProps) {
  const t = useTexts('projects')
  const nameOf = useModelName()
  const { projectId, model, cadence } = schedule
  // The `id &&` keeps a schedule without a project from matching a project without an id, where
  // `undefined === undefined` would hold.
  const project = useStore(projects).find(({ id }) => id && id === projectId)
  // A run still going has no outcome yet and would lower the rate. With one success, one failure
  // and one running, the total is 2 and the succeeded count 1.
  const finished = runs.list.filter(({ status }) => status !== 'running')
  const succeeded = finished.filter(({ status }) => status === 'success').length
  // Facts that don't apply are `false` and get filtered out before joining, so no separator is
  // left over; with no finished run the line is just project and model. A missing model and
  // `default` read the same.
  const facts = [
    projectDisplayName(project) || t('scheduleCommon.noProject'),
    !model || model === 'default' ? t('scheduleDetail.accountDefaultModel') : nameOf(model),
    finished.length > 0 &&
      t('scheduleDetail.succeededCount', { total: finished.length, succeeded }),
  ]
  return (
    <section className="schedule-about" aria-label={t('scheduleDetail.scheduleAriaLabel')}>
      <p>{facts.filter(Boolean).join(' · ')}</p>
      <p>{missedRunCopy(cadence)}</p>
    </section>
  )
}
