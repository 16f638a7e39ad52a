import { columnName } from './columns'
import { contentTypes, escape, HEAD, OFFICE, relations } from './parts'
import { zip } from './zip'

/** A number with a currency or a percent sign, which its format shows. */
export interface Amount {
  readonly amount: number
  readonly format: string
}

/** A number with a formula shows the number until the program works the formula out again. */
export type Cell =
  | string
  | number
  | Amount
  | { readonly formula: string; readonly value: number | null }

export interface Sheet {
  readonly name: string
  readonly widths: readonly number[]
  /** The first row is the heading, the last the totals. */
  readonly rows: readonly (readonly Cell[])[]
  /** Numbers are shown as they are, and the last row is one like the others. */
  readonly isPlain?: boolean
}

const SHEET = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"'
const STYLE = { text: 0, heading: 1, number: 2, total: 3, numberHeading: 4 } as const
const PLAIN = STYLE.text
const FIRST_OWN_STYLE = Object.keys(STYLE).length
/** Smaller numbers are formats that every program has. */
const FIRST_OWN_FORMAT = 164

/** A workbook of tables with a fixed heading and a row of totals. */
export function spreadsheet(sheets: readonly Sheet[]) {
  const formats = formatsIn(sheets)
  return zip({
    '[Content_Types].xml': contentTypes({
      'xl/workbook.xml': 'spreadsheetml.sheet.main',
      'xl/styles.xml': 'spreadsheetml.styles',
      ...Object.fromEntries(
        sheets.map((_, index) => [sheetPath(index), 'spreadsheetml.worksheet']),
      ),
    }),
    '_rels/.rels': relations([['officeDocument', 'xl/workbook.xml']]),
    'xl/_rels/workbook.xml.rels': relations([
      ...sheets.map((_, index) => ['worksheet', `sheet${index + 1}.xml`] as const),
      ['styles', 'styles.xml'],
    ]),
    'xl/workbook.xml': `${HEAD}<workbook ${SHEET} xmlns:r="${OFFICE}/relationships"><sheets>${sheets
      .map(
        ({ name }, index) =>
          `<sheet name="${escape(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
      )
      .join('')}</sheets><calcPr fullCalcOnLoad="1"/></workbook>`,
    'xl/styles.xml': stylesWith(formats),
    ...Object.fromEntries(
      sheets.map((sheet, index) => [sheetPath(index), sheetXml(sheet, formats)]),
    ),
  })
}

const isAmount = (cell: Cell): cell is Amount => typeof cell === 'object' && 'amount' in cell

const formatsIn = (sheets: readonly Sheet[]): readonly string[] => [
  ...new Set(
    sheets.flatMap(({ rows }) =>
      rows.flatMap((row) => row.filter(isAmount).map(({ format: shown }) => shown)),
    ),
  ),
]

const sheetPath = (index: number) => `xl/sheet${index + 1}.xml`

function sheetXml({ widths, rows, isPlain = false }: Sheet, formats: readonly string[]) {
  const columns = widths.map(
    (width, index) =>
      `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`,
  )
  const body = rows.map((row, index) => {
    const cells = row.map((cell, column) => {
      const at = `${columnName(column)}${index + 1}`
      if (isPlain) {
        const isNumber = typeof (rows[1]?.[column] ?? '') !== 'string'
        const heading = isNumber ? STYLE.numberHeading : STYLE.heading
        const own = isAmount(cell) ? FIRST_OWN_STYLE + formats.indexOf(cell.format) : PLAIN
        return cellXml(at, cell, index === 0 ? heading : own)
      }
      const isTotal = index === rows.length - 1
      const inside = typeof cell === 'string' ? STYLE.text : STYLE.number
      return cellXml(at, cell, headingOf(index, column) ?? (isTotal ? STYLE.total : inside))
    })
    return `<row r="${index + 1}">${cells.join('')}</row>`
  })
  return `${HEAD}<worksheet ${SHEET}><sheetPr><pageSetUpPr fitToPage="1"/></sheetPr><sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><sheetFormatPr defaultRowHeight="19" customHeight="1"/><cols>${columns.join('')}</cols><sheetData>${body.join('')}</sheetData><pageSetup orientation="portrait" fitToWidth="1" fitToHeight="0"/></worksheet>`
}

/** Headings stand over their numbers, at the right; the first column holds names. */
const headingOf = (row: number, column: number) =>
  row > 0 ? null : column > 0 ? STYLE.numberHeading : STYLE.heading

function cellXml(at: string, cell: Cell, style: number) {
  if (typeof cell === 'string') {
    return `<c r="${at}" t="inlineStr" s="${style}"><is><t xml:space="preserve">${escape(cell)}</t></is></c>`
  }
  if (typeof cell === 'number') return `<c r="${at}" s="${style}"><v>${cell}</v></c>`
  if (isAmount(cell)) return `<c r="${at}" s="${style}"><v>${cell.amount}</v></c>`
  const value = cell.value === null ? '' : `<v>${cell.value}</v>`
  return `<c r="${at}" s="${style}"><f>${escape(cell.formula)}</f>${value}</c>`
}

const font = (extra: string) => `<font>${extra}<sz val="11"/><name val="Calibri"/></font>`
const fill = (colour: string) =>
  `<fill><patternFill patternType="solid"><fgColor rgb="FF${colour}"/></patternFill></fill>`
const format = (
  number: number,
  fontId: number,
  fillId: number,
  borderId: number,
  align = 'general',
) =>
  `<xf numFmtId="${number}" fontId="${fontId}" fillId="${fillId}" borderId="${borderId}" xfId="0" applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1"><alignment horizontal="${align}" vertical="center"/></xf>`

function stylesWith(formats: readonly string[]) {
  const own = formats.map(
    (code, at) => `<numFmt numFmtId="${FIRST_OWN_FORMAT + at}" formatCode="${escape(code)}"/>`,
  )
  const cells = [
    format(0, 0, 0, 0),
    format(0, 1, 2, 0),
    format(3, 0, 0, 0),
    format(3, 1, 0, 1),
    format(0, 1, 2, 0, 'right'),
    ...formats.map((_, at) => format(FIRST_OWN_FORMAT + at, 0, 0, 0)),
  ]
  const numFmts = own.length > 0 ? `<numFmts count="${own.length}">${own.join('')}</numFmts>` : ''
  return `${HEAD}<styleSheet ${SHEET}>${numFmts}<fonts count="2">${font('')}${font('<b/>')}</fonts><fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>${fill('E8F1F2')}</fills><borders count="2"><border/><border><left/><right/><top style="thin"><color rgb="FF1F6F78"/></top><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="${cells.length}">${cells.join('')}</cellXfs></styleSheet>`
}
