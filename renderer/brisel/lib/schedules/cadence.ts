/** How often a schedule runs, and when that is. */
import { asList, type JsonRecord } from '../../../../shared/json'
import {
  civilDay,
  daysInMonth,
  nthWeekdayOfMonth,
  weekOfMonth,
  type CivilDay,
} from '../dates/calendar'
import { parseClock } from '../dates/formats'
import { resolveTimeZone, wallClockInZone, zonedToUtc, type WallClock } from '../dates/zones'

/** Those that run again and again through the day. */
const CADENCE_MINUTES: Readonly<Record<string, number>> = {
  every_15_minutes: 15,
  every_30_minutes: 30,
  hourly: 60,
}
export const isInterval = (cadence: string): boolean => cadence in CADENCE_MINUTES

/**
 * When something runs. All fields are always there, so that another cadence goes on from the same day
 * and time.
 */
export interface ScheduleCadence {
  readonly cadence: string
  /** "09:05". Only the minute counts for what runs through the day. */
  readonly time: string
  /** "2026-03-08", for what runs once. */
  readonly date: string
  /** 0 is Sunday. */
  readonly weekday: number
  /** The weekdays of what runs weekly. */
  readonly days: readonly number[]
  readonly monthBy: 'day' | 'weekday'
  readonly monthDay: number
  /** Of the month, 1 to 4 or the last. */
  readonly week: number
}

/** Weeks are shown from Monday. */
export const WEEKDAY_ORDER = [1, 2, 3, 4, 5, 6, 0] as const
const WEEKDAY_KEYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'] as const
const weekdayOf = (key: unknown): number => WEEKDAY_KEYS.findIndex((one) => one === key)

const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** What a schedule says of its times, besides that of its next run. */
export interface Timing {
  readonly cadence?: string
  readonly timezone?: string
  readonly recurrence?: JsonRecord
}

/** The time of day, and the day where one counts, are those of a run. */
export function cadenceFromRunTime(instant: number, timing: Timing = {}): ScheduleCadence {
  const { cadence = 'daily', recurrence = {} } = timing
  const { y, mo, d, h, mi, wd } = wallClockInZone(instant, resolveTimeZone(timing.timezone))
  const ofRun: ScheduleCadence = {
    cadence,
    time: `${twoDigits(h)}:${twoDigits(mi)}`,
    date: `${y}-${twoDigits(mo)}-${twoDigits(d)}`,
    weekday: wd,
    days: [wd],
    monthBy: 'day',
    monthDay: d,
    week: weekOfMonth({ y, mo, d }),
  }
  if (cadence === 'weekly') {
    const given = asList(recurrence['days'])
    const days = given.map(weekdayOf).filter((day) => day >= 0)
    return days.length > 0 ? { ...ofRun, days } : ofRun
  }
  if (cadence !== 'monthly') return ofRun
  const weekday = weekdayOf(recurrence['weekday'])
  if ((recurrence['week'] ?? null) !== null && weekday >= 0) {
    return { ...ofRun, monthBy: 'weekday', week: Number(recurrence['week']), weekday }
  }
  return { ...ofRun, monthDay: Number(recurrence['monthDay']) || d }
}

/** What a new schedule begins with: daily from the next full hour on. */
export function nextTopOfHour(now: number, timezone?: string): ScheduleCadence {
  const zone = resolveTimeZone(timezone)
  const clock = wallClockInZone(now, zone)
  return cadenceFromRunTime(zonedToUtc({ ...clock, h: clock.h + 1, mi: 0 }, zone), { timezone })
}

/** What the server keeps besides the cadence. */
export function cadenceRecurrence(form: ScheduleCadence): JsonRecord | null {
  const { cadence, days, monthBy, monthDay, week, weekday } = form
  if (cadence === 'weekly') {
    const keys = WEEKDAY_ORDER.filter((day) => days.includes(day)).map((day) => WEEKDAY_KEYS[day])
    return keys.length > 0 ? { days: keys } : null
  }
  if (cadence !== 'monthly') return null
  return monthBy === 'weekday' ? { week, weekday: WEEKDAY_KEYS[weekday] } : { monthDay }
}

export function runsOnDay(form: ScheduleCadence, { y, mo, d, wd }: CivilDay): boolean {
  switch (form.cadence) {
    case 'daily':
      return true
    case 'weekdays':
      return wd >= 1 && wd <= 5
    case 'weekly':
      return form.days.includes(wd)
    case 'monthly':
      return form.monthBy === 'weekday'
        ? d === nthWeekdayOfMonth(y, mo, form.week, form.weekday)
        : d === Math.min(form.monthDay, daysInMonth(y, mo))
    default:
      return false
  }
}

const MINUTE_MS = 60_000
/** No two runs of a schedule lie further apart. */
const SCHEDULE_HORIZON_DAYS = 62

interface RunsAsked {
  readonly from: number
  readonly count?: number
  readonly timezone?: string
}

/** When it runs next, at most as often as asked for. Nothing where it never does. */
export function nextRunTimes(
  form: ScheduleCadence,
  { from, count = 3, timezone }: RunsAsked,
): readonly number[] {
  const clock = parseClock(form.time)
  if (!clock) return []
  const zone = resolveTimeZone(timezone)
  if (form.cadence === 'once') return onceAt(form.date, clock, zone).filter((run) => run > from)
  const minutes = CADENCE_MINUTES[form.cadence]
  if (minutes !== undefined) {
    const shown = { ...wallClockInZone(from, zone), mi: clock.m % minutes }
    const slot = zonedToUtc(shown, zone)
    const passed = Math.max(0, Math.floor((from - slot) / (minutes * MINUTE_MS)) + 1)
    const first = slot + passed * minutes * MINUTE_MS
    return Array.from({ length: count }, (_, at) => first + at * minutes * MINUTE_MS)
  }
  const time = { h: clock.h, mi: clock.m }
  const runs: number[] = []
  let run = nextDayRun(form, from, time, zone)
  while (run !== null && runs.length < count) {
    runs.push(run)
    run = nextDayRun(form, run, time, zone)
  }
  return runs
}

function onceAt(date: string, { h, m }: { h: number; m: number }, zone: string): readonly number[] {
  const [y, mo, d] = date.split('-').map(Number)
  return y && mo && d ? [zonedToUtc({ y, mo, d, h, mi: m }, zone)] : []
}

function nextDayRun(
  form: ScheduleCadence,
  after: number,
  { h, mi }: Pick<WallClock, 'h' | 'mi'>,
  zone: string,
): number | null {
  const { y, mo, d } = wallClockInZone(after, zone)
  for (let ahead = 0; ahead <= SCHEDULE_HORIZON_DAYS; ahead += 1) {
    const day = civilDay(y, mo, d + ahead)
    if (!runsOnDay(form, day)) continue
    const run = zonedToUtc({ ...day, h, mi }, zone)
    if (run > after) return run
  }
  return null
}
