import { plainFigures } from '../../shared/documents/figures'
import type { Amount } from './spreadsheet'

/** Anything else that has digits may be a name. */
const AMOUNT = /^([+\-−]?)[$€£]?((?:0|[1-9][\d,]*)(?:\.\d+)?)(%?)$/
const CURRENCY = /[$€£¥]|EUR|USD|GBP|CHF/

type Typed = string | number | Amount

/** What a person's spreadsheet program would make of the texts, had they typed them into it. */
export function typedCells(rows: readonly (readonly string[])[]): readonly (readonly Typed[])[] {
  const texts = rows.flat()
  const width = Math.max(0, ...rows.map((row) => row.length))
  const columns = Array.from({ length: width }, (_, at) =>
    plainFigures(
      rows.map((row) => row[at] ?? ''),
      texts,
    ),
  )
  return rows.map((row, at) =>
    row.map((written, column) =>
      typed(written, plainOf(written, columns[column]?.[at] ?? written)),
    ),
  )
}

/** "0,45 €" is a figure also in a column of "1.35 €", as it is read where another program wrote that. */
const plainOf = (written: string, inColumn: string) =>
  /^\D{0,4}\d[\d.]*,\d/.test(written) && !AMOUNT.test(inColumn)
    ? (plainFigures([written])[0] ?? written)
    : inColumn

/** Programs keep no more digits of a number. What is longer is the name of a parcel or an account. */
const MOST_DIGITS = 15

function typed(written: string, plain: string): Typed {
  const day = dayOf(written)
  if (day) return day
  const [, sign = '', digits = '', percent = ''] = AMOUNT.exec(plain) ?? []
  const unit = CURRENCY.exec(written)?.[0] ?? percent
  // A plus alone begins a telephone number.
  if (digits === '' || (sign === '+' && unit === '')) return written
  if (digits.replaceAll(/\D/g, '').length > MOST_DIGITS) return written
  const size = Number(digits.replaceAll(',', ''))
  const number = sign === '' || sign === '+' ? size : -size
  if (unit === '') return number
  return {
    // Written out, so that 7 % is 0.07 and not a hair beside it.
    amount: percent ? Number(`${number}e-2`) : number,
    format: formatOf(digits, unit),
  }
}

const DAY_MS = 86_400_000
const FIRST_DAY = Date.UTC(1899, 11, 30)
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

function formatOf(digits: string, unit: string): string {
  const decimals = digits.split('.')[1]?.length ?? 0
  const number = decimals === 0 ? '#,##0' : `#,##0.${'0'.repeat(decimals)}`
  if (unit === '%') return `${number.replace('#,##', '')}%`
  return unit === '$' || unit === '£' ? `"${unit}"${number}` : `${number} "${unit}"`
}
