/** What a cell holds or a formula comes to, and how the number is shown. */
export interface Result {
  readonly value: number | string | boolean | null
  readonly format?: string | undefined
}

/** Cells beside and below each other, row by row. */
export interface Area {
  readonly width: number
  readonly results: readonly Result[]
}

export type Value = Result | Area
export type Lazy = () => Value

/** What spreadsheet programs show as a fault, by its code. */
export class FormulaFault extends Error {}
/** Nothing here can tell what it comes to. */
export class NotKnown extends Error {}

export const areaOf = (value: Value): Area =>
  'results' in value ? value : { width: 1, results: [value] }

export const resultsOf = (value: Value): readonly Result[] => areaOf(value).results

/** An area of more than one cell is no single value. */
export function one(value: Value): Result {
  if (!('results' in value)) return value
  const [only, ...more] = value.results
  if (!only || more.length > 0) throw new NotKnown()
  return only
}

/** Programs count with "12:34" and "1,5" as well, each in its own language. */
const FIGURES = /^\d[\d\s.,:/-]*$/

export function numberOf({ value }: Result): number {
  const number = value === null ? 0 : value === '' ? Number.NaN : Number(value)
  if (!Number.isNaN(number)) return number
  throw FIGURES.test(String(value)) ? new NotKnown() : new FormulaFault('#VALUE!')
}

/** Programs count with 15 digits, and so do people: 0.1 + 0.2 is 0.3. */
export const inDigits = (value: number): number => Number(value.toPrecision(15))

/** Whole columns are looked through: only what is nearly alike is worth a second look. */
export const isAlike = (a: number, b: number): boolean =>
  a === b || (Math.abs(a - b) <= Math.abs(a) * 1e-14 && inDigits(a) === inDigits(b))

export const textOf = ({ value }: Result): string => {
  if (value === null) return ''
  if (typeof value === 'number') return String(inDigits(value))
  return typeof value === 'boolean' ? String(value).toUpperCase() : String(value)
}

export const isDateFormat = (format: string) => /y/.test(format)
/** Of amounts whose unit stands elsewhere, such as above them. */
export const CENTS = '0.00'
/** Hours that go on beyond a day. */
export const DURATION = '[h]:mm'
export const isClockFormat = (format: string) => /^\[?h/.test(format)
const isPercent = (format: string) => format.endsWith('%')
const unitOf = (format: string) =>
  isClockFormat(format) ? DURATION : format.replaceAll(/[#,0.]/g, '')

/** What figures of one unit have in common: the format that shows most of them. */
export function sharedFormat(results: readonly Result[]): string | undefined {
  const all = new Set<string>()
  for (const { format } of results) if (format !== undefined) all.add(format)
  const formats = [...all]
  const [longest = ''] = formats.toSorted((a, b) => b.length - a.length)
  const isOneUnit = formats.every((format) => unitOf(format) === unitOf(longest))
  if (!isOneUnit || longest === '') return undefined
  return isClockFormat(longest) ? DURATION : longest
}

/** Euros times pieces are euros, euros by euros are no longer any, and two days lie some days apart. */
export function combined(sign: string, a: Result, b: Result): string | undefined {
  const [left, right] = [a, b].map(({ format = '' }) => format)
  if (!left && !right) return undefined
  const isDay = [left, right].map((format) => isDateFormat(format ?? ''))
  if (sign === '+' || sign === '-') {
    if (isDay.includes(true)) return isDay[0] && isDay[1] ? undefined : left || right
    const isPart = isPercent(left ?? '') !== isPercent(right ?? '')
    return isPart && !(isUnit(left) || isUnit(right)) ? undefined : sharedFormat([a, b])
  }
  const units = [left, right].filter(isUnit)
  if (units.length === 0) return [left, right].includes(CENTS) ? CENTS : undefined
  return units.length === 1 && (sign === '*' || isUnit(left)) ? units[0] : undefined
}

const isUnit = (format = '') =>
  !['', CENTS].includes(format) &&
  !isPercent(format) &&
  !isDateFormat(format) &&
  !isClockFormat(format)
