/** Keeps the list of schedules fresh, and the computer awake while a run is near. */
import { endAll } from '../../../lib/end-all'
import { host } from '../../../platform/host'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { scheduleState } from '../../lib/schedules/status'
import { parseTime } from '../../lib/turn/parse-time'
import { reloadTasks } from '../data/refresh'
import { reloadSchedules, schedules } from '../data/schedules'
import { settings } from '../data/settings'
import { pollInFlight } from '../settle/in-flight'
import { findTask, isDeleted } from '../store/tasks'
import { inFlightIds } from '../store/work'

const MINUTE_MS = 60_000
const SOONEST_MS = MINUTE_MS
const LATEST_MS = 10 * MINUTE_MS

/** A minute after the next run begins there is something to tell. */
export function nextSchedulePollDelay(all: readonly ScheduleRecord[], now = Date.now()): number {
  if (all.some(({ running }) => running)) return SOONEST_MS
  const next = all.flatMap((one) => (one.enabled && parseTime(one.nextRunAt)) || [])
  const wait = Math.min(...next) - now + MINUTE_MS
  return Math.min(Math.max(wait, SOONEST_MS), LATEST_MS)
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchSchedules(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const lookAgain = async () => {
    await reloadSchedules()
    await loadNewRuns()
    plan()
  }
  const plan = () => {
    clearTimeout(timer)
    timer = setTimeout(() => void lookAgain(), nextSchedulePollDelay(schedules.get()))
  }
  plan()
  return endAll([schedules.subscribe(plan), watchRunEnds(), () => clearTimeout(timer)])
}

/** A run that began by itself has a task that the list lacks, and works where nobody follows it yet. */
async function loadNewRuns(): Promise<void> {
  const all = schedules.get()
  const isUnknown = ({ lastResultConversationId: id }: ScheduleRecord) =>
    id && !findTask(id) && !isDeleted(id)
  if (all.some(isUnknown)) await reloadTasks()
  if (all.some(({ running }) => running)) await pollInFlight()
}

/** The server writes down what came of a run once its task has ended. */
const WRITTEN_WITHIN_MS = 1000

/** Whoever watches a run hears at once that it is over. */
function watchRunEnds(): () => void {
  let before = inFlightIds.get()
  return inFlightIds.subscribe(() => {
    const now = inFlightIds.get()
    const hasEnded = ({ running, lastResultConversationId: id }: ScheduleRecord) =>
      running && id && before.has(id) && !now.has(id)
    if (schedules.get().some(hasEnded)) setTimeout(() => void reloadSchedules(), WRITTEN_WITHIN_MS)
    before = now
  })
}

/** Longer than the list may be old. */
const WINDOW_MS = 11 * MINUTE_MS
/** Between two of these runs a computer would hardly have gone to sleep. */
const INTERVALS_MS: Readonly<Record<string, number>> = {
  every_15_minutes: 15 * MINUTE_MS,
  every_30_minutes: 30 * MINUTE_MS,
}

interface KeepAwakeOptions {
  readonly now: number
  readonly windowMs: number
  /** What the person wants. */
  readonly enabled: boolean
}

export function scheduleKeepAwakeNeeded(
  all: readonly ScheduleRecord[],
  { now, windowMs, enabled }: KeepAwakeOptions,
): boolean {
  const isNear = ({ nextRunAt, cadence = '' }: ScheduleRecord) => {
    const next = parseTime(nextRunAt)
    return next !== null && next - now <= Math.max(windowMs, INTERVALS_MS[cadence] ?? 0)
  }
  return (
    enabled && all.some((one) => one.running || (scheduleState(one) === 'active' && isNear(one)))
  )
}

/** The desktop lets go by itself when it hears nothing for longer than the list is ever old. */
export function watchKeepAwake(): () => void {
  const tell = () =>
    host.setScheduleKeepAwake(
      scheduleKeepAwakeNeeded(schedules.get(), {
        now: Date.now(),
        windowMs: WINDOW_MS,
        enabled: settings.get().scheduleKeepAwake !== false,
      }),
    )
  tell()
  return endAll([
    schedules.subscribe(tell),
    settings.subscribe(tell),
    () => host.setScheduleKeepAwake(false),
  ])
}
