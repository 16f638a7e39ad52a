import { columnName } from './columns'
import { contentTypes, escape, HEAD, OFFICE, relations } from './parts'
import { zip } from './zip'

/** A number with a formula shows the number until the program works the formula out again. */
export type Cell = string | number | { readonly formula: string; readonly value: number | null }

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

/** A workbook of tables with a fixed heading and a row of totals. */
export const spreadsheet = (sheets: readonly Sheet[]) =>
  zip({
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
    'xl/styles.xml': styles,
    ...Object.fromEntries(sheets.map((sheet, index) => [sheetPath(index), sheetXml(sheet)])),
  })

const sheetPath = (index: number) => `xl/sheet${index + 1}.xml`

function sheetXml({ widths, rows, isPlain = false }: Sheet) {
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
        return cellXml(at, cell, index === 0 ? heading : PLAIN)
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

const styles = `${HEAD}<styleSheet ${SHEET}><fonts count="2">${font('')}${font('<b/>')}</fonts><fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>${fill('E8F1F2')}</fills><borders count="2"><border/><border><left/><right/><top style="thin"><color rgb="FF1F6F78"/></top><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="5">${format(0, 0, 0, 0)}${format(0, 1, 2, 0)}${format(3, 0, 0, 0)}${format(3, 1, 0, 1)}${format(0, 1, 2, 0, 'right')}</cellXfs></styleSheet>`
