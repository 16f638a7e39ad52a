import { CURRENCY, plainFigures } from '../../shared/documents/figures'
import { DAY_MS, FIRST_DAY } from './formulas/days'
import { CENTS, DURATION } from './formulas/values'
import type { Amount } from './spreadsheet'

/** Anything else that has digits may be a name. */
const AMOUNT = /^([+\-−]?)[$€£]?((?:0|[1-9][\d,]*)(?:\.\d+)?)(%?)$/
/** Some people write "€1.35", and others "1.35 €". */
const UNIT_FIRST = /^[+\-−]?[A-Z]{0,2}\p{Sc}/u
const UNIT = new RegExp(CURRENCY, 'u')

type Typed = string | number | Amount

/** Accounts put into brackets what is taken off: "(1,200)". A "(2)" leads to a note. */
const IN_BRACKETS =
  /^\(((?:\p{Sc}\s?)?\d[\d.,]*[.,]\d\d+(?:\s?\p{Sc})?|\p{Sc}\s?\d+|\d+\s?\p{Sc})\)$/u

/** What a person's spreadsheet program would make of the texts, had they typed them into it. */
export function typedCells(given: readonly (readonly string[])[]): readonly (readonly Typed[])[] {
  const rows = given.map((row) => row.map((written) => written.replace(IN_BRACKETS, '-$1')))
  const texts = rows.flat()
  const width = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
  const columns = Array.from({ length: width }, (_, at) => {
    const column = rows.map((row) => row[at] ?? '')
    const isFine = column.some((written) => FINE.test(written))
    return plainFigures(column, texts).map((plain, row) =>
      plainOf(column[row] ?? '', plain, isFine),
    )
  })
  return rows.map((row, at) =>
    row.map((written, column) => {
      const value = typed(written, columns[column]?.[at] ?? written)
      return typeof value === 'string' ? (given[at]?.[column] ?? value) : value
    }),
  )
}

/** Fuel has prices such as "1.659 €". */
const FINE = /\.(?:\d\d[1-9]|\d{4})(?!\d)/
const THOUSANDS = /^(\D{0,4}[1-9]\d?\d?)\.(\d\d0(?:\s?(?:€|EUR|CHF))?)$/

/**
 * Sheets are read with a point before the decimals. People who write "0,45 €" and "1.200 €" go on doing so
 * below "1350.00 €".
 */
function plainOf(written: string, inColumn: string, isFine: boolean): string {
  const isOther = /^\D{0,4}\d[\d.]*,\d/.test(written) && !AMOUNT.test(inColumn)
  if (isOther) return plainFigures([written])[0] ?? written
  return !isFine && UNIT.test(written) && inColumn.includes('.') && THOUSANDS.test(written)
    ? inColumn.replace('.', '')
    : inColumn
}

/** Programs keep no more digits of a number. What is longer is the name of a parcel or an account. */
const MOST_DIGITS = 15

function typed(written: string, plain: string): Typed {
  const time = dayOf(written) ?? clockOf(written)
  if (time) return time
  const [, sign = '', digits = '', percent = ''] = AMOUNT.exec(plain) ?? []
  const unit = UNIT.exec(written)?.[0] ?? percent
  // A plus alone begins a telephone number.
  if (digits === '' || (sign === '+' && unit === '')) return written
  if (digits.replace(/\..*/, '').replaceAll(',', '').length > MOST_DIGITS) return written
  const size = Number(digits.replaceAll(',', ''))
  const number = sign === '' || sign === '+' ? size : -size
  // Who writes 3.50 means no 3.5.
  if (unit === '') return /\.\d\d$/.test(digits) ? { amount: number, format: CENTS } : number
  return {
    // Written out, so that 7 % is 0.07 and not a hair beside it.
    amount: percent ? Number(`${number}e-2`) : number,
    format: formatOf(digits, unit, UNIT_FIRST.test(written)),
  }
}

/** Programs count a day too many before. */
const FIRST_YEAR = 1901

/** Only days that cannot be mistaken: "3/4" and "1-2" may be a fraction or the number of a part. */
function dayOf(written: string): Amount | null {
  const iso = /^(\d{4})-(\d\d)-(\d\d)$/.exec(written)
  const [, first = '', month = '', last = ''] =
    iso ?? /^(\d\d?)\.(\d\d?)\.(\d{4})$/.exec(written) ?? []
  const [year, day] = iso ? [first, last] : [last, first]
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)))
  const isReal = date.getUTCMonth() === Number(month) - 1 && date.getUTCDate() === Number(day)
  if (first === '' || Number(year) < FIRST_YEAR || !isReal) return null
  const amount = (date.getTime() - FIRST_DAY) / DAY_MS
  if (iso) return { amount, format: 'yyyy-mm-dd' }
  return {
    amount,
    format: [day.replaceAll(/\d/g, 'd'), month.replaceAll(/\d/g, 'm'), 'yyyy'].join('.'),
  }
}

/** Hours that are worked, or a time of the day: both can be counted with. */
function clockOf(written: string): Amount | null {
  const [, hours = '', minutes = '', seconds = ''] =
    /^(\d{1,3}):([0-5]\d)(?::([0-5]\d))?$/.exec(written) ?? []
  if (hours === '') return null
  const amount = (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400
  const format = Number(hours) < 24 ? `${hours.replaceAll(/\d/g, 'h')}:mm` : DURATION
  return { amount, format: seconds === '' ? format : `${format}:ss` }
}

function formatOf(digits: string, unit: string, isUnitFirst: boolean): string {
  // Where a file is read, three decimals are followed by a nought.
  const decimals = digits.replace(/(\.\d{3})0$/, '$1').split('.')[1]?.length ?? 0
  const number = decimals === 0 ? '#,##0' : `#,##0.${'0'.repeat(decimals)}`
  if (unit === '%') return `${number.replace('#,##', '')}%`
  const isBefore = isUnitFirst || unit === '$' || unit === '£'
  if (isBefore) return `"${unit}"${number}`
  return /[円元원]/.test(unit) ? `${number}"${unit}"` : `${number} "${unit}"`
}
