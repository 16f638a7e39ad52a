/** What stands in a table's cells is text. Here it is read as a date, a number or a name. */

/** A column's id comes from outside: "constructor" names something in every object. */
export const cellText = (cells: Readonly<Record<string, string>>, column: string): string =>
  (Object.hasOwn(cells, column) && cells[column]) || ''

/** People put a dash where there is nothing to say. */
export const isEmptyCell = (text: string): boolean => /^[\s–—-]*$/.test(text)

const EMPHASIS = /^(\*\*|__|\*|_)(.*)\1$/s

export function withoutEmphasis(text: string): string {
  const trimmed = text.trim()
  return (EMPHASIS.exec(trimmed)?.[2] ?? trimmed).trim()
}

const MONTHS = [
  'january|jan',
  'february|feb',
  'march|mar',
  'april|apr',
  'may',
  'june|jun',
  'july|jul',
  'august|aug',
  'september|sept|sep',
  'october|oct',
  'november|nov',
  'december|dec',
]
const MONTH = `(${MONTHS.join('|')})`
const WEEKDAY = '(?:[a-z]+,?\\s+)?'
const DAY = '(\\d{1,2})(?:st|nd|rd|th)?'
const ISO = /^(\d{4})-(\d{2})-(\d{2})$/
const MONTH_FIRST = new RegExp(`^${WEEKDAY}${MONTH}\\.?\\s+${DAY},?\\s+(\\d{4})$`)
const DAY_FIRST = new RegExp(`^${WEEKDAY}${DAY}\\s+${MONTH}\\.?,?\\s+(\\d{4})$`)

const monthOf = (name: string): number =>
  MONTHS.findIndex((names) => names.split('|').includes(name)) + 1

/** The parts of a day that stands in the calendar. */
function calendarDay(year: number, month: number, day: number): string | null {
  const date = new Date(Date.UTC(year, month - 1, day))
  const isReal =
    date.getUTCFullYear() === year && date.getUTCMonth() === month - 1 && date.getUTCDate() === day
  if (!isReal) return null
  const padded = (part: number, length: number) => String(part).padStart(length, '0')
  return `${padded(year, 4)}-${padded(month, 2)}-${padded(day, 2)}`
}

/** A date that a person wrote out, as `YYYY-MM-DD`. Null where the text is none. */
export function normalizeDocDate(text: string): string | null {
  const value = withoutEmphasis(text).toLowerCase()
  const iso = ISO.exec(value)
  if (iso) return calendarDay(Number(iso[1]), Number(iso[2]), Number(iso[3]))
  const [, month, day, year] = MONTH_FIRST.exec(value) ?? []
  if (month) return calendarDay(Number(year), monthOf(month), Number(day))
  const [, firstDay, itsMonth, itsYear] = DAY_FIRST.exec(value) ?? []
  return itsMonth ? calendarDay(Number(itsYear), monthOf(itsMonth), Number(firstDay)) : null
}

const NUMBER = /^([+\-−]?)[$€£]?(\d{1,3}(?:,\d{3})+|\d+)((?:\.\d+)?)([%kKMB]?)$/
const POWERS: Readonly<Record<string, number>> = { k: 3, K: 3, M: 6, B: 9 }

/** A number as people write it in a table, with its currency, its groups and its "k". */
export function parseCellNumber(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (typeof value !== 'string') return null
  const [whole, sign, digits = '', fraction, suffix = ''] =
    NUMBER.exec(withoutEmphasis(value)) ?? []
  if (whole === undefined) return null
  // Written out, so that 1.1k is 1100 and not a hair beside it.
  const size = Number(`${digits.replaceAll(',', '')}${fraction}e${POWERS[suffix] ?? 0}`)
  if (!Number.isFinite(size)) return null
  return sign === '-' || sign === '−' ? -size : size
}

/** A column's name has no marks. Docs of earlier versions may hold the stars that a model put around it. */
export const withoutStars = (name: string): string => name.replace(/^\s*\*\*([^*]+)\*\*\s*$/, '$1')

/** The form in which charts and tables agree on a column's name. */
export const normalizeColumnName = (name: string): string =>
  withoutStars(name).trim().replaceAll(/\s+/g, ' ').toLowerCase()
