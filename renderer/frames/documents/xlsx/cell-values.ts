import { formatColor, getFormatFromId } from 'numfmt'
import { shownNumber } from '../../../../shared/text/shown-number'
import { shownLanguage } from '../language'
import type { CellMarkup } from './cell-markup'
import type { CellStyle } from './cell-styles'
import type { Workbook } from './workbook'

export interface CellValue {
  readonly kind: 'text' | 'number' | 'logical' | 'formula'
  readonly text: string
  /** That its format gives it, as red for what is owed. */
  readonly colour?: string
  /** What a chart draws of it. */
  readonly value?: number
}

const DAY_MS = 86_400_000
const FIRST_DAY = Date.UTC(1899, 11, 30)
/** Days between the two dates that programs count from. */
const DAYS_TO_1904 = 1462

/** The system's own short dates differ from one machine to the next: this one nobody misreads. */
const OWN_DATES: Readonly<Record<number, string>> = { 14: 'yyyy-mm-dd', 22: 'yyyy-mm-dd hh:mm' }

/** On a dark surface pure colours are too dark to read. */
const COLOURS: Readonly<Record<string, string>> = {
  red: 'light-dark(#c00000, #ff8f85)',
  blue: 'light-dark(#0000c0, #9db4ff)',
  green: 'light-dark(#00702e, #7fd19a)',
}

const SHOWN = { throws: false, nbsp: false } as const

function showNumber(value: number, style: CellStyle | undefined): CellValue {
  const id = style?.formatId ?? 0
  const given = style?.format ?? OWN_DATES[id] ?? getFormatFromId(id) ?? 'General'
  // Programs write a long one as a power of ten where it has no room. Here columns are as wide as their figures.
  const pattern = given === 'General' && Number.isSafeInteger(value) ? '0' : given
  const colour = pattern.includes('[') ? formatColor(pattern, value, SHOWN) : null
  return {
    kind: 'number',
    text: shownNumber(pattern, value, { ...SHOWN, locale: shownLanguage() }),
    value,
    colour: typeof colour === 'string' ? (COLOURS[colour] ?? colour) : undefined,
  }
}

/** A time without a zone is what every reader sees, wherever they are. */
const daysOf = (written: string): number =>
  (Date.parse(/T[\d:.]+$/.test(written) ? `${written}Z` : written) - FIRST_DAY) / DAY_MS

/** What a cell shows: programs store the last result beside each formula. */
export function readValue(
  { type, value, formula, inline }: CellMarkup,
  style: CellStyle | undefined,
  { texts, isFrom1904 }: Pick<Workbook, 'texts' | 'isFrom1904'>,
): CellValue {
  if (type === 'inlineStr') return { kind: 'text', text: inline }
  if (type === 's') return { kind: 'text', text: value && (texts[Number(value)] ?? '') }
  if (type === 'b') return { kind: 'logical', text: value === '1' ? 'TRUE' : 'FALSE' }
  if (type === 'e') return { kind: 'logical', text: value }
  // Scripts write formulas without a result, which only a real sheet works out.
  if (value === '' && formula) return { kind: 'formula', text: `=${formula}` }
  if (type === 'str' || value === '') return { kind: 'text', text: value }
  const number = type === 'd' ? daysOf(value) : Number(value)
  if (Number.isNaN(number)) return { kind: 'text', text: value }
  const isDay = isFrom1904 && style?.isDate === true && type !== 'd'
  return showNumber(isDay ? number + DAYS_TO_1904 : number, style)
}
