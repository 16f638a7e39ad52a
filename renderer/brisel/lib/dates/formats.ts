/** Times as people write them, in the language of the page. */
import { parseTime } from '../turn/parse-time'
import type { TimeValue } from '../relative-time'
import { displayLocale } from './display-locale'

/** Of a time such as "09:05". Null where it says none. */
export function parseClock(text: string): { readonly h: number; readonly m: number } | null {
  const [h, m] = text.split(':').map((part) => (part === '' ? Number.NaN : Number(part)))
  return Number.isFinite(h) && Number.isFinite(m) ? { h: h ?? 0, m: m ?? 0 } : null
}

const CLOCK = { hour: 'numeric', minute: '2-digit' } as const
const DAY = { weekday: 'short', month: 'short', day: 'numeric' } as const

/** Of a time such as "09:05". Empty where it says none. */
export function formatClock(text: string): string {
  const clock = parseClock(text)
  if (!clock) return ''
  const moment = Date.UTC(2000, 0, 1, clock.h, clock.m)
  return new Intl.DateTimeFormat(displayLocale(), { ...CLOCK, timeZone: 'UTC' }).format(moment)
}

/** Of a day such as "2026-03-08", in whichever zone it is meant. */
export const formatCivilDay = (text: string): string =>
  new Intl.DateTimeFormat(displayLocale(), { ...DAY, timeZone: 'UTC' }).format(Date.parse(text))

/** Names that all apply: "Monday, Tuesday and Friday". */
export const formatNames = (names: readonly string[]): string =>
  new Intl.ListFormat(displayLocale() ?? 'en', { type: 'conjunction' }).format(names)

/** The day and the time, on this machine's clock. Empty where there is none. */
export function formatMoment(value: TimeValue): string {
  const time = parseTime(value)
  if (time === null) return ''
  return new Intl.DateTimeFormat(displayLocale(), { ...DAY, ...CLOCK }).format(time)
}

const WEEK_AHEAD_MS = 6 * 86_400_000

/** A time ahead, in a zone. The weekday alone tells the day while no other of its name lies between. */
export function formatRunTime(instant: number, now: number, timeZone: string): string {
  const day = instant - now > WEEK_AHEAD_MS ? DAY : ({ weekday: 'short' } as const)
  const written = (fields: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(displayLocale(), { ...fields, timeZone }).format(instant)
  return `${written(day)} ${written(CLOCK)}`
}
