import { asList, asText } from '../../shared/json'
import type { Schedule } from '../store/schedules'

/** How often a schedule runs. Where nothing else is known, its time of day is that of its next run. */
type Timing = Pick<Schedule, 'cadence' | 'recurrence' | 'timezone' | 'timeOfDay'>

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
const INTERVAL_MINUTES: Readonly<Record<string, number>> = {
  every_15_minutes: 15,
  every_30_minutes: 30,
  hourly: 60,
}
const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat']
/** No two runs of a monthly schedule lie further apart. */
const LONGEST_GAP_DAYS = 62

/** The run that follows one, or null when it was the last. */
export function runAfter(timing: Timing, slot: number): number | null {
  const minutes = INTERVAL_MINUTES[timing.cadence]
  if (minutes !== undefined) return slot + minutes * MINUTE_MS
  const clock = clockAt(slot, timing.timezone)
  const time = timing.timeOfDay ?? clock % DAY_MS
  for (let ahead = 1; ahead <= LONGEST_GAP_DAYS; ahead += 1) {
    const wanted = clock - (clock % DAY_MS) + ahead * DAY_MS + time
    if (runsOn(timing, new Date(wanted))) return instantOf(wanted, timing.timezone)
  }
  return null
}

/** Of the runs that are due by now: the latest, how many came before it, and which one follows. */
export function latestRun(planned: Timing, due: number, now: number) {
  const timeOfDay = planned.timeOfDay ?? clockAt(due, planned.timezone) % DAY_MS
  const timing = { ...planned, timeOfDay }
  let slot = due
  let earlier = 0
  let next = runAfter(timing, due)
  while (next !== null && next <= now) {
    slot = next
    earlier += 1
    next = runAfter(timing, next)
  }
  return { slot, earlier, next, timeOfDay }
}

/**
 * The run that is due next, where the one that is planned lies more than one run beyond it. Null where
 * that is as it should be: a clock that is set back by a second must not repeat a run.
 */
export function earlierRun(timing: Timing, planned: number, now: number): number | null {
  const minutes = INTERVAL_MINUTES[timing.cadence]
  const step = minutes === undefined ? DAY_MS : minutes * MINUTE_MS
  if (planned - now <= 2 * step) return null
  const clock = clockAt(planned, timing.timezone)
  const days = Math.ceil((clock - clockAt(now, timing.timezone)) / DAY_MS)
  const before =
    minutes === undefined
      ? instantOf(clock - days * DAY_MS, timing.timezone)
      : planned - Math.ceil((planned - now) / step) * step
  const next = runAfter(timing, before)
  const following = next === null ? null : runAfter(timing, next)
  return following !== null && following < planned ? next : null
}

/** @param day its UTC fields are the calendar's */
function runsOn({ cadence, recurrence }: Timing, day: Date): boolean {
  const weekday = WEEKDAYS[day.getUTCDay()]
  switch (cadence) {
    case 'daily':
      return true
    case 'weekdays':
      return weekday !== 'sat' && weekday !== 'sun'
    case 'weekly':
      return asList(recurrence?.days).includes(weekday)
    case 'monthly':
      return recurrence?.week
        ? asText(recurrence.weekday) === weekday && isInWeek(day, Number(recurrence.week))
        : day.getUTCDate() === Math.min(Number(recurrence?.monthDay) || 1, lastDayOfMonth(day))
    default:
      return false
  }
}

const lastDayOfMonth = (day: Date) =>
  new Date(Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + 1, 0)).getUTCDate()

/** The first to fourth of its weekday in the month, or with −1 the last. */
const isInWeek = (day: Date, week: number) =>
  week === -1
    ? day.getUTCDate() + 7 > lastDayOfMonth(day)
    : Math.ceil(day.getUTCDate() / 7) === week

/** What a zone's clock shows at an instant, as if it were UTC. */
function clockAt(instant: number, timeZone: string): number {
  const parts = formatterOf(timeZone).formatToParts(instant)
  const field = (type: string) => Number(parts.find((part) => part.type === type)?.value)
  const [year, month, day] = [field('year'), field('month'), field('day')]
  return Date.UTC(year, month - 1, day, field('hour'), field('minute'))
}

function formatterOf(timezone: string) {
  const fields = { year: 'numeric', month: 'numeric', day: 'numeric' } as const
  const options = { ...fields, hour: 'numeric', minute: 'numeric', hourCycle: 'h23' } as const
  return new Intl.DateTimeFormat('en-US', { ...options, timeZone: zoneOf(timezone) })
}

/** The zone where this machine knows it, else none: its own counts then. */
export function zoneOf(timezone: string): string | undefined {
  try {
    return new Intl.DateTimeFormat('en-US', { timeZone: timezone }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

/** When a zone's clock shows a time: the first time where it does so twice, later where never. */
function instantOf(clock: number, timeZone: string): number {
  const offsetAt = (instant: number) => clockAt(instant, timeZone) - instant
  const candidates = [clock - DAY_MS, clock + DAY_MS].map((near) => clock - offsetAt(near))
  const shown = candidates.filter((instant) => clockAt(instant, timeZone) === clock)
  return shown.length > 0 ? Math.min(...shown) : Math.max(...candidates)
}
