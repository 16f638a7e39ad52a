/*
 * Lists the runs of one schedule with their time, duration, deviations from the plan and outcome.
 * The loaded runs come in from the parent, so this code holds no data of its own beyond whether
 * the older ones are unfolded. Each run becomes a row that opens its conversation if it has one.
 * The row decides whether a failure has a reason to show and hands that to the status, which adds
 * the tooltip.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Tooltip } from '../../../ui'
import { LoadFailedNotice } from '../../components/common/LoadStatus'
import { CollectionSection } from '../../components/collection/CollectionSection'
import { ItemActions, ListItem, ListItemNote, StatusDot } from '../../components/collection/items'
import { formatMoment } from '../../lib/dates/formats'
import { lateRunText } from '../../lib/schedules/missed-runs'
import type { ScheduleRecord, ScheduleRun } from '../../lib/schedules/schedule'
import { formatRunDuration, isLateRun, runBadge } from '../../lib/schedules/status'
import { openRunTask } from '../../state/schedules/runs'
import { useModelName } from './use-model-name'
import type { ScheduleRuns as Runs } from './use-schedule-runs'
import './schedules.css'

/**
 * Limits the first view alone; the whole list is already loaded, so showing the rest asks the
 * server for nothing.
 */
const RUNS_SHOWN = 20

interface ScheduleRunsProps {
  readonly schedule: ScheduleRecord
  readonly runs: Runs
}

/** What came of a schedule each time. */
export function ScheduleRuns({ schedule, runs }: ScheduleRunsProps) {
  const t = useTexts('projects')
  const shell = useTexts('shell')
  // hasFailed is true just while nothing has been read. When a later reload fails, the rows
  // already there stay and no notice appears.
  const { list, isLoading, hasFailed, reload } = runs
  const [showsAll, setShowsAll] = useState(false)
  // The schedule's own count wins, also when it is 0, since the loaded list may be shorter: a
  // runCount of 57 with 50 runs loaded puts 57 in the heading.
  const count = schedule.runCount ?? list.length
  // With 35 runs, 20 are shown and the button appears because 20 < 35. After the click shown is
  // the list itself, both lengths are equal and the button goes. With exactly 20 runs it never
  // appears.
  const shown = showsAll ? list : list.slice(0, RUNS_SHOWN)
  const title = t('scheduleDetail.runs')
  return (
    <CollectionSection
      className="has-columns schedule-runs"
      title={count > 0 && !isLoading ? `${title} · ${count}` : title}
      meta={isLoading && t('scheduleDetail.loading')}
    >
      {hasFailed && (
        <LoadFailedNotice
          message={shell('loadStatus.failed', { what: title })}
          onRetry={() => void reload()}
        />
      )}
      {!isLoading && !hasFailed && list.length === 0 && (
        <ListItemNote>{t('scheduleDetail.noRuns')}</ListItemNote>
      )}
      {shown.map((run) => (
        <RunRow key={run.id ?? run.startedAt} run={run} />
      ))}
      {shown.length < list.length && (
        <ListItemNote>
          <Button variant="subtle" size="xs" onClick={() => setShowsAll(true)}>
            {t('scheduleDetail.showOlder')}
          </Button>
        </ListItemNote>
      )}
    </CollectionSection>
  )
}

function RunRow({ run }: { readonly run: ScheduleRun }) {
  const t = useTexts('projects')
  const { conversationId, status, error: reason } = run
  const when = formatMoment(run.startedAt) || '—'
  // An error text counts only for a failed run. Everything that mentions a reason, the label of
  // the row and the tooltip of the status, depends on this one test, so the two agree.
  const isExplained = status === 'failed' && Boolean(reason)
  // Without a conversation onActivate is undefined, as there is nothing to open. The label of a
  // failed run includes the reason, so it is announced with the row as well as in the tooltip.
  return (
    <ListItem
      className="schedule-run"
      leading={<StatusDot tone={runBadge(run).variant} />}
      title={when}
      badges={run.isManual && <span>{t('scheduleDetail.manual')}</span>}
      onActivate={conversationId ? () => void openRunTask(conversationId) : undefined}
      activateLabel={
        isExplained && reason
          ? t('scheduleDetail.openFailedRun', { when, reason })
          : t('scheduleDetail.openRun', { when })
      }
      meta={
        <>
          <span className="schedule-run-time">{formatRunDuration(run.durationMs)}</span>
          <Flags run={run} />
          <RunStatus run={run} reason={isExplained ? reason : undefined} />
        </>
      }
    />
  )
}

/** What was not as planned. */
function Flags({ run }: { readonly run: ScheduleRun }) {
  const t = useTexts('projects')
  // An unavailable model may be absent from the offered list; the flag then names it by its id.
  const nameOf = useModelName()
  const { unavailableModel } = run
  // The two flags are independent: a run can be late and also have used the default model. The
  // wrapper is rendered even when neither applies.
  return (
    <ItemActions className="schedule-flags">
      {isLateRun(run) && (
        <Flag why={lateRunText(formatMoment(run.slotAt))}>{t('scheduleDetail.ranLate')}</Flag>
      )}
      {unavailableModel && (
        <Flag why={t('scheduleDetail.modelUnavailable', { model: nameOf(unavailableModel) })}>
          {t('scheduleDetail.ranOnDefaultModel')}
        </Flag>
      )}
    </ItemActions>
  )
}

interface FlagProps {
  readonly why: string
  readonly children: string
}

const Flag = ({ why, children }: FlagProps) => (
  <Tooltip content={why}>
    {/* What it explains must also be there for the keyboard. */}
    {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex */}
    <span className="schedule-flag" tabIndex={0}>
      {children}
    </span>
  </Tooltip>
)

interface RunStatusProps {
  readonly run: ScheduleRun
  /** Why it failed. */
  readonly reason: string | undefined
}

/**
 * Expects a reason only for a failed run that has one; the caller filters out the rest.
 */
function RunStatus({ run, reason }: RunStatusProps) {
  const t = useTexts('projects')
  const { label, variant } = runBadge(run)
  const status = t(label)
  // With nothing to explain there is no tooltip, and so no extra tab stop in the row.
  if (!reason) return <StatusDot tone={variant}>{status}</StatusDot>
  return (
    <ItemActions>
      <Tooltip content={reason}>
        <StatusDot
          tone={variant}
          // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
          tabIndex={0}
          aria-label={t('scheduleDetail.statusWithReason', { status, reason })}
        >
          {status}
        </StatusDot>
      </Tooltip>
    </ItemActions>
  )
}
