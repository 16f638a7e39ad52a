/** Days of the calendar, wherever one is. */

/** A day without a zone. */
export interface CivilDay {
  readonly y: number
  /** 1 to 12. */
  readonly mo: number
  readonly d: number
  /** 0 is Sunday. */
  readonly wd: number
}

/** A month or day past the end of its year or month counts on: 32 January is 1 February. */
export function civilDay(year: number, month: number, day: number): CivilDay {
  const date = new Date(Date.UTC(year, month - 1, day))
  return {
    y: date.getUTCFullYear(),
    mo: date.getUTCMonth() + 1,
    d: date.getUTCDate(),
    wd: date.getUTCDay(),
  }
}

export const daysInMonth = (year: number, month: number): number => civilDay(year, month + 1, 0).d

/** The last week of a month, whichever it is. */
export const LAST_WEEK = -1

/**
 * The day of the month. Past its end where the month has no such day.
 * @param week 1 to 4, or `LAST_WEEK`
 */
export function nthWeekdayOfMonth(
  year: number,
  month: number,
  week: number,
  weekday: number,
): number {
  const first = 1 + ((weekday - civilDay(year, month, 1).wd + 7) % 7)
  if (week !== LAST_WEEK) return first + 7 * (week - 1)
  return first + 7 * Math.floor((daysInMonth(year, month) - first) / 7)
}

/** Which of its weekdays a day is in its month: 1 to 4, or `LAST_WEEK` where no other follows. */
export const weekOfMonth = ({ y, mo, d }: Omit<CivilDay, 'wd'>): number =>
  d + 7 > daysInMonth(y, mo) ? LAST_WEEK : Math.ceil(d / 7)
