/** Times as people write them, in the language of the page. */
import type { TimeValue } from '../relative-time'
import { parseTime } from '../turn/parse-time'
import { displayLocale } from './display-locale'

const CLOCK = { hour: 'numeric', minute: '2-digit' } as const
const WEEKDAY = { weekday: 'short' } as const
const DAY = { ...WEEKDAY, month: 'short', day: 'numeric' } as const

/** Making one costs more than all that a list asks of it. */
const formatters = new Map<string, Intl.DateTimeFormat>()

/** Without a zone it is this machine's, which may travel. */
function write(moment: number, options: Intl.DateTimeFormatOptions): string {
  const place = options.timeZone ?? new Date(moment).getTimezoneOffset()
  const key = [displayLocale(), place, ...Object.keys(options)].join()
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(displayLocale(), options)
  formatters.set(key, formatter)
  return formatter.format(moment)
}

/** Of a time such as "09:05". Null where it says none. */
export function parseClock(text: string): { readonly h: number; readonly m: number } | null {
  const [h, m] = text.split(':').map((part) => (part === '' ? Number.NaN : Number(part)))
  return Number.isFinite(h) && Number.isFinite(m) ? { h: h ?? 0, m: m ?? 0 } : null
}

/** Of a time such as "09:05". Empty where it says none. */
export function formatClock(text: string): string {
  const clock = parseClock(text)
  return clock ? write(Date.UTC(2000, 0, 1, clock.h, clock.m), { ...CLOCK, timeZone: 'UTC' }) : ''
}

/** Of a day such as "2026-03-08", in whichever zone it is meant. */
export const formatCivilDay = (text: string): string =>
  write(Date.parse(text), { ...DAY, timeZone: 'UTC' })

/** Names that all apply: "Monday, Tuesday and Friday". */
export const formatNames = (names: readonly string[]): string =>
  new Intl.ListFormat(displayLocale() ?? 'en', { type: 'conjunction' }).format(names)

/** The day and the time, on this machine's clock. Empty where there is none. */
export function formatMoment(value: TimeValue): string {
  const time = parseTime(value)
  return time === null ? '' : write(time, { ...DAY, ...CLOCK })
}

const WEEK_AHEAD_MS = 6 * 86_400_000

/** A time ahead, in a zone. The weekday alone tells the day while no other of its name lies between. */
export function formatRunTime(instant: number, now: number, timeZone: string): string {
  const day = instant - now > WEEK_AHEAD_MS ? DAY : WEEKDAY
  return `${write(instant, { ...day, timeZone })} ${write(instant, { ...CLOCK, timeZone })}`
}
