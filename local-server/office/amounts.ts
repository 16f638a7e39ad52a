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
    row.map((written, column) => typed(written, columns[column]?.[at] ?? written)),
  )
}

function typed(written: string, plain: string): Typed {
  const [, sign = '', digits = '', percent = ''] = AMOUNT.exec(plain) ?? []
  const unit = CURRENCY.exec(written)?.[0] ?? percent
  // A plus alone begins a telephone number.
  if (digits === '' || (sign === '+' && unit === '')) return written
  const size = Number(digits.replaceAll(',', ''))
  const number = sign === '' || sign === '+' ? size : -size
  if (unit === '') return number
  return {
    // Written out, so that 7 % is 0.07 and not a hair beside it.
    amount: percent ? Number(`${number}e-2`) : number,
    format: formatOf(digits, unit),
  }
}

function formatOf(digits: string, unit: string): string {
  const decimals = digits.split('.')[1]?.length ?? 0
  const number = decimals === 0 ? '#,##0' : `#,##0.${'0'.repeat(decimals)}`
  if (unit === '%') return `${number.replace('#,##', '')}%`
  return unit === '$' || unit === '£' ? `"${unit}"${number}` : `${number} "${unit}"`
}
