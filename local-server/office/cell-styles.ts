import { escape, HEAD } from './parts'

export const SHEET = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"'

const FONTS = {
  usual: '<sz val="10"/><name val="Arial"/>',
  small: '<sz val="9"/><color rgb="FF6A5F5A"/><name val="Arial"/>',
  bold: '<b/><sz val="10"/><name val="Arial"/>',
  caption: '<b/><sz val="14"/><name val="Arial"/>',
  title: '<sz val="22"/><name val="Times New Roman"/>',
  answer: '<sz val="11"/><color rgb="FFB0471C"/><name val="Arial"/>',
} as const

/** The first two are what every workbook begins with. Lines and words have the colour of the program. */
const FILLS = {
  none: '<patternFill patternType="none"/>',
  gray: '<patternFill patternType="gray125"/>',
  marked: '<patternFill patternType="solid"><fgColor rgb="FFF7DFB2"/></patternFill>',
} as const

const BORDERS = {
  none: '',
  below: '<left/><right/><top/><bottom style="thin"/><diagonal/>',
  above: '<left/><right/><top style="medium"/><bottom/><diagonal/>',
} as const

/** How a row looks. Where nothing else is said, a row shows its numbers as they are. */
interface Look {
  /** In points. */
  readonly height?: number
  readonly font?: keyof typeof FONTS
  readonly fill?: keyof typeof FILLS
  readonly border?: keyof typeof BORDERS
  /** Thousands are set apart. */
  readonly hasLargeFigures?: boolean
  /** One cell as wide as the table. */
  readonly isMerged?: boolean
}

export const LOOKS = {
  plain: {},
  caption: { height: 30, font: 'caption' },
  sum: { height: 24, font: 'bold', border: 'above' },
  title: { height: 36, font: 'title', isMerged: true },
  answer: { height: 22, font: 'answer', isMerged: true },
  gap: { height: 14 },
  heading: { height: 24, font: 'small', border: 'below' },
  figures: { height: 23, hasLargeFigures: true },
  marked: { height: 23, fill: 'marked', hasLargeFigures: true },
  total: { height: 27, font: 'bold', border: 'above', hasLargeFigures: true },
} as const satisfies Readonly<Record<string, Look>>

export type RowLook = keyof typeof LOOKS

export interface CellLook {
  readonly row: RowLook
  readonly align: 'left' | 'right'
  /** A format of its own, as spreadsheet programs write it. */
  readonly format?: string | undefined
  readonly isStrong?: boolean
}

const LARGE_FIGURES = 3
/** Smaller numbers are formats that every program has. */
const FIRST_OWN_FORMAT = 164

const place = (all: object, name: string) => Object.keys(all).indexOf(name)
const list = (tag: string, items: readonly string[]) =>
  `<${tag} count="${items.length}">${items.join('')}</${tag}>`
const each = (tag: string, all: Readonly<Record<string, string>>) =>
  list(
    `${tag}s`,
    Object.values(all).map((inside) => `<${tag}>${inside}</${tag}>`),
  )

/** Gives each look of a cell its number, under which the workbook keeps it. */
export function collectStyles() {
  const formats: string[] = []
  const styles: string[] = []
  // A sheet can have millions of cells, and has few looks.
  const known = new Map<string, number>()
  const formatOf = (code: string) => {
    if (!formats.includes(code)) formats.push(code)
    return FIRST_OWN_FORMAT + formats.indexOf(code)
  }
  const styleOf = (cell: CellLook) => {
    const id = `${cell.row} ${cell.align} ${cell.isStrong === true} ${cell.format ?? ''}`
    const before = known.get(id)
    if (before !== undefined) return before
    const look: Look = LOOKS[cell.row]
    const usual = look.hasLargeFigures && cell.align === 'right' ? LARGE_FIGURES : 0
    styles.push(styleXml(look, cell, cell.format ? formatOf(cell.format) : usual))
    known.set(id, styles.length - 1)
    return styles.length - 1
  }
  // Cells that hold nothing have the first.
  styleOf({ row: 'plain', align: 'left' })
  return {
    styleOf,
    xml() {
      const own = formats.map(
        (code, at) => `<numFmt numFmtId="${FIRST_OWN_FORMAT + at}" formatCode="${escape(code)}"/>`,
      )
      const numbers = own.length > 0 ? list('numFmts', own) : ''
      return `${HEAD}<styleSheet ${SHEET}>${numbers}${each('font', FONTS)}${each('fill', FILLS)}${each('border', BORDERS)}<cellStyleXfs count="1"><xf/></cellStyleXfs>${list('cellXfs', styles)}</styleSheet>`
    },
  }
}

function styleXml(look: Look, { align, isStrong }: CellLook, format: number) {
  const font = place(FONTS, isStrong ? 'bold' : (look.font ?? 'usual'))
  const fill = place(FILLS, look.fill ?? 'none')
  const border = place(BORDERS, look.border ?? 'none')
  return `<xf numFmtId="${format}" fontId="${font}" fillId="${fill}" borderId="${border}" xfId="0" applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1"><alignment horizontal="${align}" vertical="center" indent="1"/></xf>`
}
