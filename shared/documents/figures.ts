/**
 * Figures as people write them in a table. `parseCellNumber` knows one notation, with a point before the
 * decimals; here the others are put into that one. What a figure such as "1.200" means, the figures around
 * it say: the reader's language would not, since tables travel.
 */
import { parseCellNumber, withoutEmphasis } from './cells'

type DecimalMark = '.' | ','

/** Signs, codes, and what people write behind their prices. */
export const CURRENCY = String.raw`(?<![A-Z])[A-Z]{1,2}\$|[$€£¥￥₹₩₺₽₴₪₫円元원]|(?<!\p{L})(?:EUR|USD|GBP|CHF|CZK|PLN|HUF|RON|SEK|NOK|DKK|Kč|zł|kr\.?|Ft|lei)(?!\p{L})`
const FIGURE = new RegExp(
  String.raw`^([+\-−]?)\s?(${CURRENCY})?\s?([+\-−]?)(\d(?:[\d.,'’\s]*\d)?)\s?(${CURRENCY}|[%kKMB])?$`,
  'u',
)
/** Those that a number in a cell can carry. */
const SIGNS: Readonly<Record<string, string>> = {
  EUR: '€',
  USD: '$',
  GBP: '£',
  '€': '€',
  $: '$',
  '£': '£',
}

const WRITTEN: Readonly<Record<DecimalMark, RegExp>> = {
  '.': /^(?:\d+|[1-9]\d{0,2}(?:[,'’\s]\d{3})+)(?:\.\d+)?$/,
  ',': /^(?:\d+|[1-9]\d{0,2}(?:[.'’\s]\d{3})+)(?:,\d+)?$/,
}

const digitsOf = (text: string): string => FIGURE.exec(withoutEmphasis(text))?.[4] ?? ''

function shownMarks(values: readonly string[]): ReadonlySet<DecimalMark> {
  const marks = new Set<DecimalMark>()
  for (const digits of values.map(digitsOf)) {
    const [point, comma] = [WRITTEN['.'].test(digits), WRITTEN[','].test(digits)]
    if (point !== comma) marks.add(point ? '.' : ',')
  }
  return marks
}

/** Each column of a table asks about all of it. */
const known = new WeakMap<readonly string[], ReadonlySet<DecimalMark>>()

function marksAround(table: readonly string[]): ReadonlySet<DecimalMark> {
  const marks = known.get(table) ?? shownMarks(table)
  known.set(table, marks)
  return marks
}

/** It can be read either way. */
const AMBIGUOUS = /^[1-9]\d{0,2}[.,]\d{3}$/

/** Nobody writes 1.200 beside 950, or 21.000 beside 14200, and means a little more than one. */
function groupsByPoint(values: readonly string[]): boolean {
  const digits = values.map(digitsOf).filter(Boolean)
  const isWhole = (figure: string) => /^\d+$|^[1-9]\d{0,2}\.\d{3}$/.test(figure)
  return digits.every(isWhole) && digits.some((figure) => /^\d{3,}$/.test(figure))
}

function decimalMark(column: readonly string[], table: readonly string[]): DecimalMark {
  const own = shownMarks(column)
  if (own.size === 0 && !column.some((text) => AMBIGUOUS.test(digitsOf(text)))) return '.'
  const shown = own.size > 0 ? own : marksAround(table)
  if (shown.size > 0) return shown.has('.') ? '.' : ','
  return groupsByPoint(column) ? ',' : '.'
}

function inPlainNotation(text: string, mark: DecimalMark): string {
  const [, sign = '', before = '', inner = '', digits = '', after = ''] =
    FIGURE.exec(withoutEmphasis(text)) ?? []
  if (!WRITTEN[mark].test(digits)) return text
  const [whole = '', decimals] = digits.split(mark)
  const number = whole.replaceAll(/\D/g, '') + (decimals === undefined ? '' : `.${decimals}`)
  const isSuffix = /^[%kKMB]$/.test(after)
  const currency = before || (isSuffix ? '' : after)
  return `${sign || inner}${SIGNS[currency] ?? ''}${number}${isSuffix ? after : ''}`
}

/**
 * The texts of a column, its figures as `parseCellNumber` reads them.
 * @param table all texts around it, which tell where the column's own don't
 */
export function plainFigures(
  column: readonly string[],
  table: readonly string[] = column,
): readonly string[] {
  const mark = decimalMark(column, table)
  return column.map((text) => inPlainNotation(text, mark))
}

/** The numbers of a column, null where a cell holds none. */
export const columnNumbers = (
  column: readonly string[],
  table?: readonly string[],
): readonly (number | null)[] => plainFigures(column, table).map(parseCellNumber)
