import { currentUiLocale } from '../../../lib/i18n'

/** For dates and times. English alone does not tell how its reader writes them: the system does. */
export function displayLocale(): string | undefined {
  const locale = currentUiLocale()
  return locale === 'en' || locale === 'en-XA' ? undefined : locale
}

const WEEKDAY_NAMES = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
] as const

/** The first days of 2000, which began on a Saturday. */
const dayOf = (weekday: number): Date => new Date(2000, 0, 2 + weekday)

/** @param weekday 0 is Sunday */
export function weekdayName(weekday: number): string {
  const locale = displayLocale()
  if (locale === undefined) return WEEKDAY_NAMES[weekday] ?? ''
  return new Intl.DateTimeFormat(locale, { weekday: 'long' }).format(dayOf(weekday))
}

/** One letter, where the language has such. */
export const weekdayInitial = (weekday: number): string =>
  new Intl.DateTimeFormat(displayLocale() ?? 'en-US', { weekday: 'narrow' }).format(dayOf(weekday))
