/** Times as people say them. Nothing is said of a time that is missing or cannot be read. */
import { sharedTranslator } from '../../lib/i18n'
import { displayLocale } from './dates/display-locale'
import { parseTime } from './turn/parse-time'

/** Milliseconds since the epoch, or an ISO text. */
export type TimeValue = string | number | null | undefined

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** 0 where there is no time, so that such rows come last. */
export const timeOf = (value: TimeValue): number => parseTime(value) ?? 0

const shortDate = (time: number): string =>
  new Intl.DateTimeFormat(displayLocale(), { month: 'short', day: 'numeric' }).format(time)

export function relativeTimeAgo(value: TimeValue, now = Date.now()): string | null {
  const time = parseTime(value)
  if (time === null) return null
  const t = sharedTranslator('projects')
  const age = now - time
  if (age < MINUTE) return t('messages.time.justNow')
  if (age < HOUR) return t('messages.time.ago.m', { value: Math.floor(age / MINUTE) })
  if (age < DAY) return t('messages.time.ago.h', { value: Math.floor(age / HOUR) })
  if (age < 7 * DAY) return t('messages.time.ago.d', { value: Math.floor(age / DAY) })
  return shortDate(time)
}

/** For times that may lie ahead. */
export function relativeTimeSigned(value: TimeValue, now = Date.now()): string | null {
  const time = parseTime(value)
  if (time === null) return null
  const distance = time - now
  const size = Math.abs(distance)
  if (size >= 30 * DAY) return shortDate(time)
  const [unit, length] =
    size < MINUTE
      ? (['s', 1000] as const)
      : size < HOUR
        ? (['m', MINUTE] as const)
        : size < DAY
          ? (['h', HOUR] as const)
          : (['d', DAY] as const)
  const count = Math.round(size / length)
  const t = sharedTranslator('projects')
  return distance >= 0
    ? t(`messages.time.in.${unit}`, { value: count })
    : t(`messages.time.ago.${unit}`, { value: count })
}
