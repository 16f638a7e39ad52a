/** How a schedule stands: whether it goes on, and how its last run ended. */
import { formatTenths, sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { parseTime } from '../turn/parse-time'
import type { ScheduleRecord, ScheduleRun } from './schedule'

/** "active", "paused", "auto_paused", "missed", "done", or what the server says besides. */
export function scheduleState(schedule: ScheduleRecord): string {
  const { state, enabled, autoPausedAt, cadence } = schedule
  // The server's word goes before anything worked out from the flags. An empty state counts as
  // none.
  if (state) return state
  if (enabled) return 'active'
  if (autoPausedAt) return 'auto_paused'
  return cadence === 'once' ? 'done' : 'paused'
}

/**
 * Where there is a last run, it alone decides. A lastError left beside a successful run does not
 * count; it matters only when no run is known.
 */
export function lastRunFailed(schedule: ScheduleRecord): boolean {
  const { lastRun, lastError } = schedule
  return lastRun ? lastRun.status === 'failed' : Boolean(lastError)
}

const failedWith = (run: ScheduleRun | undefined, outcome: string): boolean =>
  run?.status === 'failed' && run.outcome === outcome

export const stoppedAtLimit = (schedule: ScheduleRecord): boolean =>
  failedWith(schedule.lastRun, 'stopped_at_limit')

/** What the last run wanted to change was not allowed. */
export const needsApproval = (schedule: ScheduleRecord): boolean =>
  failedWith(schedule.lastRun, 'writes_refused')

/**
 * A running schedule never asks for attention, as its result is still open. An active one does
 * after a failure, while one that is simply paused does not, unless its project is gone.
 */
export function needsAttention(schedule: ScheduleRecord): boolean {
  if (schedule.running) return false
  const state = scheduleState(schedule)
  if (state === 'active') return lastRunFailed(schedule)
  return state === 'auto_paused' || state === 'missed' || pausedWithProject(schedule)
}

/**
 * An automatic pause is a state of its own and does not count here, even if the project is gone.
 */
export const pausedWithProject = (schedule: ScheduleRecord): boolean =>
  schedule.isProjectGone === true && scheduleState(schedule) === 'paused'

/** A one-time schedule that has nothing ahead of it any more. */
export function onceFinished(schedule: ScheduleRecord, now = Date.now()): boolean {
  if (schedule.cadence !== 'once') return false
  const state = scheduleState(schedule)
  const next = parseTime(schedule.nextRunAt)
  // A paused schedule whose time is still ahead is not over, nor is one whose next run cannot be
  // read.
  return (
    state === 'done' || state === 'missed' || (state === 'paused' && next !== null && next <= now)
  )
}

type Tone = 'success' | 'warning' | 'danger' | 'accent' | 'muted'

/** A word with its tone. The key names a text of `projects`. */
interface StatusBadge {
  /**
   * Kept as a key, so whoever shows the badge has to translate it.
   */
  readonly label: PlainTextKey<'projects'>
  readonly variant: Tone
}

const badge = (label: StatusBadge['label'], variant: Tone): StatusBadge => ({ label, variant })

/** What matters most of how a schedule stands. */
export function scheduleStatusBadge(
  schedule: ScheduleRecord,
  failedLabel: StatusBadge['label'] = 'scheduleStatus.lastFailed',
): StatusBadge {
  // The order is the ranking: a run under way, then the paused and missed states, then how the
  // last run ended. The specific failures must come before the general one, which would match them
  // too.
  const state = scheduleState(schedule)
  if (schedule.running) {
    const isPaused = state === 'paused' || state === 'auto_paused'
    return badge(isPaused ? 'scheduleStatus.pausedFinishing' : 'scheduleStatus.running', 'accent')
  }
  if (state === 'auto_paused') return badge('scheduleStatus.autoPaused', 'danger')
  if (state === 'paused') return badge('scheduleStatus.paused', 'muted')
  if (state === 'missed') return badge('scheduleStatus.missed', 'warning')
  if (stoppedAtLimit(schedule)) return badge('scheduleStatus.stoppedAtLimit', 'warning')
  if (needsApproval(schedule)) return badge('scheduleStatus.writesRefused', 'warning')
  if (lastRunFailed(schedule)) return badge(failedLabel, 'danger')
  // Comes after the failures, so a one-time schedule that ended badly shows the failure and not
  // that it is done.
  if (state === 'done') return badge('scheduleStatus.done', 'muted')
  return badge('scheduleStatus.active', 'success')
}

/**
 * Outcomes that say more than a plain failure. Others, such as "interrupted", fall back to the
 * badge of the status.
 */
const RUN_OUTCOME_BADGES: Readonly<Record<string, StatusBadge>> = {
  stopped_at_limit: badge('scheduleDetail.runStatus.stoppedAtLimit', 'warning'),
  writes_refused: badge('scheduleDetail.runStatus.writesRefused', 'warning'),
}
/**
 * Stands in for every status without an entry below, a missing one included.
 */
const STOPPED = badge('scheduleDetail.runStatus.cancelled', 'muted')
const RUN_STATUS_BADGES: Readonly<Record<string, StatusBadge>> = {
  running: badge('scheduleDetail.runStatus.running', 'accent'),
  success: badge('scheduleDetail.runStatus.success', 'success'),
  failed: badge('scheduleDetail.runStatus.failed', 'danger'),
}

export function runBadge({ status = '', outcome = '' }: ScheduleRun): StatusBadge {
  // The status is checked first, so a successful run with the outcome "writes_refused" still reads
  // as a success.
  const failure = status === 'failed' ? RUN_OUTCOME_BADGES[outcome] : undefined
  return failure ?? RUN_STATUS_BADGES[status] ?? STOPPED
}

/**
 * Two minutes. A start at 09:02:00.000 for a run due at 09:00 is on time, one a millisecond later
 * is late.
 */
const LATE_RUN_SLACK_MS = 120_000

export function isLateRun({ slotAt, startedAt }: ScheduleRun): boolean {
  const due = parseTime(slotAt)
  const started = parseTime(startedAt)
  // With either time unknown, nothing is called late.
  return due !== null && started !== null && started - due > LATE_RUN_SLACK_MS
}

/** "640ms", "12.5s", "2m 5s". Empty where it is not known. */
export function formatRunDuration(ms: number | undefined): string {
  // Written as a negation so that NaN is caught along with zero and negative numbers.
  if (ms === undefined || !(ms > 0)) return ''
  const t = sharedTranslator('chat')
  if (ms < 1000) return t('duration.milliseconds', { ms: Math.round(ms) })
  // Rounded before it is split, so that no minute has sixty seconds.
  const tenths = Math.round(ms / 100)
  // 600 tenths are a full minute: 59,960 ms rounds up to that and goes on to the minutes below.
  if (tenths < 600) return t('duration.seconds', { seconds: formatTenths(tenths / 10) })
  // Rounded to whole seconds before the split as well: 119,600 ms becomes 120 seconds and reads
  // "2m 0s", not "1m 60s".
  const seconds = Math.round(ms / 1000)
  return t('duration.minutesSeconds', { minutes: Math.floor(seconds / 60), seconds: seconds % 60 })
}
