/*
 * Words the times and summaries of versions for menu, bar and dialog. Most functions take "now"
 * from the caller, so that labels shown together agree. Day distances are counted between local
 * midnights and decide between today, yesterday, a weekday and a date; ages below six hours are
 * counted in seconds.
 */
import { currentUiLocale, sharedTranslator } from '../../../lib/i18n'
import { displayLocale, weekdayName } from '../../lib/dates/display-locale'
import type { DocVersion } from '../api/history-api'

const DAY_MS = 86_400_000
/**
 * Weekday names end here, because seven days ago has the same name as today.
 */
const WEEK = 7
const MINUTE = 60
const HOUR = 3600
/** From then on the time says more than how long ago it was. */
const LONG_AGO = 6 * HOUR

type Time = string | Date

const texts = sharedTranslator('docs')

/**
 * Local midnight in milliseconds. setHours changes the new Date, not the one passed in.
 */
const midnight = (time: Time): number => new Date(time).setHours(0, 0, 0, 0)

/** How many midnights lie between. Rounded, since a day can have 23 or 25 hours. */
export const dayDifference = (time: Time, now: Date): number =>
  Math.round((midnight(now) - midnight(time)) / DAY_MS)

/**
 * Expects at least two days, as both callers deal with today and yesterday first. The year is
 * added only when it differs from that of now.
 */
export function versionDateLabel(time: Time, now: Date, days: number): string {
  const date = new Date(time)
  if (days < WEEK) return weekdayName(date.getDay())
  const isThisYear = date.getFullYear() === now.getFullYear()
  return new Intl.DateTimeFormat(displayLocale(), {
    month: 'short',
    day: 'numeric',
    ...(!isThisYear && { year: 'numeric' }),
  }).format(date)
}

/**
 * Used as a heading, so the first letter is raised. Spreading the string splits it by code points,
 * which keeps a letter outside the basic range whole. A time after now counts as today.
 */
export function versionDayLabel(time: Time, now: Date): string {
  const days = dayDifference(time, now)
  if (days <= 0) return texts('versions.today')
  if (days === 1) return texts('versions.yesterday')
  const [first = '', ...rest] = versionDateLabel(time, now, days)
  return first.toLocaleUpperCase(currentUiLocale()) + rest.join('')
}

export const versionTimeLabel = (time: Time): string =>
  new Intl.DateTimeFormat(displayLocale(), { hour: 'numeric', minute: '2-digit' }).format(
    new Date(time),
  )

export const versionTitle = (time: Time, now: Date): string =>
  texts('versions.whenTitle', { day: versionDayLabel(time, now), time: versionTimeLabel(time) })

/**
 * For use within a sentence, so the weekday or date keeps its own case. The words for day are keys
 * that the translation chooses by, not text to show.
 */
export function versionWhenPhrase(when: Time, now: Date): string {
  const days = dayDifference(when, now)
  const time = versionTimeLabel(when)
  if (days <= 0) return texts('versions.whenPhrase', { day: 'today', date: '', time })
  if (days === 1) return texts('versions.whenPhrase', { day: 'yesterday', date: '', time })
  const date = versionDateLabel(when, now, days)
  return texts('versions.whenPhrase', { day: 'other', date, time })
}

export const versionShortWhen = (time: Time, now: Date): string =>
  dayDifference(time, now) <= 0 ? versionTimeLabel(time) : versionWhenPhrase(time, now)

/**
 * Rounds down: 5400 seconds are 1.5 hours and read as 1 hour. From 21600 seconds on the phrase
 * with the time takes over, so hours run from 1 to 5. A time slightly ahead of now gives a
 * negative number and reads as just now.
 */
export function versionAge(time: Time, now: Date): string {
  const seconds = (now.getTime() - new Date(time).getTime()) / 1000
  if (seconds < MINUTE) return texts('versions.justNow')
  if (seconds < HOUR) return texts('versions.minutesAgo', { count: Math.floor(seconds / MINUTE) })
  if (seconds < LONG_AGO) return texts('versions.hoursAgo', { count: Math.floor(seconds / HOUR) })
  return versionWhenPhrase(time, now)
}

/**
 * A version that came from a restore is described by the time it goes back to, even if it has a
 * summary.
 */
export function versionSummary({ restoredFrom, summary }: DocVersion, now: Date): string {
  if (!restoredFrom) return summary ?? texts('versions.earlier')
  return texts('versions.restoredFrom', { when: versionShortWhen(restoredFrom, now) })
}

interface VersionDay {
  readonly day: string
  readonly versions: readonly DocVersion[]
}

/**
 * Compares each version with the last group only, so the input must be in order of time. Labels
 * Today, Today, Yesterday give two groups; the same day met again later would start a third.
 */
export function groupVersionsByDay(
  versions: readonly DocVersion[],
  now: Date,
): readonly VersionDay[] {
  const days: { day: string; versions: DocVersion[] }[] = []
  for (const version of versions) {
    const day = versionDayLabel(version.at, now)
    const last = days.at(-1)
    if (last?.day === day) last.versions.push(version)
    else days.push({ day, versions: [version] })
  }
  return days
}
