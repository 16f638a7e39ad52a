/** A schedule's times in words. */
import { sharedTranslator } from '../../../lib/i18n'
import { weekdayName } from '../dates/display-locale'
import { formatCivilDay, formatClock, formatNames } from '../dates/formats'
import { timeZoneLabel } from '../dates/zones'
import { parseTime } from '../turn/parse-time'
import { cadenceFromRunTime, WEEKDAY_ORDER, type ScheduleCadence } from './cadence'
import type { ScheduleRecord } from './schedule'

/** In the order in which they are offered, with how the texts call them. */
export const SCHEDULE_CADENCE_OPTIONS = {
  once: 'once',
  every_15_minutes: 'every15',
  every_30_minutes: 'every30',
  hourly: 'hourly',
  daily: 'daily',
  weekdays: 'weekdays',
  weekly: 'weekly',
  monthly: 'monthly',
} as const

const isKnown = (cadence: string): cadence is keyof typeof SCHEDULE_CADENCE_OPTIONS =>
  cadence in SCHEDULE_CADENCE_OPTIONS

/** In a word, for schedules that don't tell when they run next. */
export function cadenceLabel(cadence: string): string {
  if (!isKnown(cadence)) return cadence
  return sharedTranslator('projects')(`scheduleRow.cadence.${SCHEDULE_CADENCE_OPTIONS[cadence]}`)
}

const MONTH_WEEKS: Readonly<Record<number, 'First' | 'Second' | 'Third' | 'Fourth' | 'Last'>> = {
  1: 'First',
  2: 'Second',
  3: 'Third',
  4: 'Fourth',
  [-1]: 'Last',
}

/** Every month has the days up to this one. */
const SHORTEST_MONTH = 28

/** As a sentence: "Every Monday at 9:00 AM". Empty for cadences that nobody here knows. */
export function describeCadence(form: ScheduleCadence): string {
  const t = sharedTranslator('projects')
  const time = formatClock(form.time)
  switch (form.cadence) {
    case 'once':
      return Number.parseInt(form.date, 10)
        ? t('messages.scheduleWhen.once', { day: formatCivilDay(form.date), time })
        : t('messages.scheduleWhen.onceNoDate', { time })
    case 'every_15_minutes':
      return t('messages.scheduleWhen.every15')
    case 'every_30_minutes':
      return t('messages.scheduleWhen.every30')
    case 'hourly':
      return t('messages.scheduleWhen.hourly', { minute: form.time.split(':')[1] ?? '00' })
    case 'daily':
      return t('messages.scheduleWhen.daily', { time })
    case 'weekdays':
      return t('messages.scheduleWhen.weekdays', { time })
    case 'weekly': {
      const days = WEEKDAY_ORDER.filter((day) => form.days.includes(day)).map(weekdayName)
      return days.length > 0
        ? t('messages.scheduleWhen.weekly', { weekday: formatNames(days), time })
        : t('messages.scheduleWhen.weeklyNoDay', { time })
    }
    case 'monthly':
      return describeMonthly(form, time)
    default:
      return ''
  }
}

function describeMonthly(form: ScheduleCadence, time: string): string {
  const t = sharedTranslator('projects')
  if (form.monthBy === 'weekday') {
    const week = MONTH_WEEKS[form.week]
    const weekday = weekdayName(form.weekday)
    return week ? t(`messages.scheduleWhen.monthly${week}`, { weekday, time }) : ''
  }
  const day = form.monthDay
  return day > SHORTEST_MONTH
    ? t('messages.scheduleWhen.monthlyDayOrLast', { day, time })
    : t('messages.scheduleWhen.monthlyDay', { day, time })
}

/** Null for a schedule that does not tell when it runs next: its times of day are not known then. */
export function describeSchedule(schedule: ScheduleRecord): string | null {
  const next = parseTime(schedule.nextRunAt)
  return next === null ? null : describeCadence(cadenceFromRunTime(next, schedule))
}

/** With the zone that its times are meant in. */
export function scheduleSentence(schedule: ScheduleRecord): string | null {
  const when = describeSchedule(schedule)
  const zone = timeZoneLabel(schedule.timezone)
  return when === null
    ? null
    : sharedTranslator('projects')('scheduleDetail.sentence', { when, zone })
}
