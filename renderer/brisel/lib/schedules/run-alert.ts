/** What went wrong with a schedule, and what the person can do about it. */
import { sharedTranslator } from '../../../lib/i18n'
import { missedOnceTitle } from './missed-runs'
import type { ScheduleRecord } from './schedule'
import {
  lastRunFailed,
  needsApproval,
  pausedWithProject,
  scheduleState,
  stoppedAtLimit,
} from './status'

/**
 * What is shown for one schedule. The reason is filled in only for an automatic pause and for
 * failed runs, and may be missing even there.
 */
export interface ScheduleRunAlert {
  readonly kind:
    | 'finishing'
    | 'missed'
    | 'auto_paused'
    | 'project_gone'
    | 'limit'
    | 'approval'
    | 'partial'
    | 'failed'
  readonly variant: 'info' | 'warning' | 'danger'
  readonly title: string
  /** In the words of the run that failed. */
  readonly reason?: string
  readonly note?: string
}

/** After these, some of what the run did may have happened. */
const PARTIAL_RUN_OUTCOMES: readonly unknown[] = [
  'failed_during_execution',
  'interrupted',
  'uncertain',
]

/**
 * The first match wins: how the schedule stands comes before how its last run ended. Null means
 * there is nothing to tell.
 */
export function scheduleRunAlertOf(schedule: ScheduleRecord): ScheduleRunAlert | null {
  const t = sharedTranslator('projects')
  const state = scheduleState(schedule)
  // Pausing does not end a run that is under way, so this comes before the alerts for the paused
  // states.
  if (schedule.running && (state === 'paused' || state === 'auto_paused')) {
    const title = t('scheduleRunAlert.finishingTitle')
    return { kind: 'finishing', variant: 'info', title, note: t('scheduleRunAlert.finishingNote') }
  }
  if (state === 'missed') {
    const note = t('scheduleRunAlert.missedNote')
    return { kind: 'missed', variant: 'warning', title: missedOnceTitle(), note }
  }
  if (pausedWithProject(schedule)) {
    const title = t('scheduleRunAlert.projectGoneTitle')
    const note = t('scheduleRunAlert.projectGoneNote')
    return { kind: 'project_gone', variant: 'warning', title, note }
  }
  // An empty error counts as none: the run's own text comes first, then the schedule's, then
  // undefined.
  const reason = schedule.lastRun?.error || schedule.lastError || undefined
  if (state === 'auto_paused') {
    // Zero or an unknown number of failures takes the title without a count.
    const count = schedule.consecutiveFailures
    const title = count
      ? t('scheduleRunAlert.autoPausedTitleCount', { count })
      : t('scheduleRunAlert.autoPausedTitle')
    const note = t('scheduleRunAlert.autoPausedNote')
    return { kind: 'auto_paused', variant: 'danger', title, reason, note }
  }
  // While a new run is going, the failure before it is not told.
  if (schedule.running || !lastRunFailed(schedule)) return null
  return { ...failureOf(schedule), reason }
}

/**
 * Expects a schedule whose last run failed. If only lastError says so, there is no run to look at,
 * and the plain failure at the end is what remains.
 */
function failureOf(schedule: ScheduleRecord): ScheduleRunAlert {
  const t = sharedTranslator('projects')
  if (stoppedAtLimit(schedule)) {
    const title = t('scheduleRunAlert.limitTitle')
    return { kind: 'limit', variant: 'warning', title, note: t('scheduleRunAlert.limitNote') }
  }
  if (needsApproval(schedule)) {
    return { kind: 'approval', variant: 'warning', title: t('scheduleRunAlert.approvalTitle') }
  }
  // The status is not looked at here, as the caller has already established the failure.
  if (PARTIAL_RUN_OUTCOMES.includes(schedule.lastRun?.outcome)) {
    const title = t('scheduleRunAlert.partialTitle')
    return { kind: 'partial', variant: 'warning', title, note: t('scheduleRunAlert.partialNote') }
  }
  return { kind: 'failed', variant: 'danger', title: t('scheduleRunAlert.failedTitle') }
}
