import { collectStyles, LOOKS, SHEET } from './cell-styles'
import type { CellLook, RowLook } from './cell-styles'
import { columnName } from './columns'
import { contentTypes, escape, HEAD, LAID_OUT, OFFICE, relations } from './parts'
import { zip } from './zip'

/** A number with a currency or a percent sign, which its format shows. */
export interface Amount {
  readonly amount: number
  readonly format: string
}

/** A number with a formula shows the number until the program works the formula out again. */
export interface Formula {
  readonly formula: string
  readonly value: number | string | boolean | null
  /** In place of a value, as programs name it: #DIV/0! */
  readonly fault?: string
  readonly format?: string | undefined
}

export type Cell = string | number | Amount | Formula

export interface Row {
  readonly look: RowLook
  readonly cells: readonly Cell[]
}

export interface Sheet {
  readonly name: string
  readonly widths: readonly number[]
  readonly rows: readonly Row[]
  /** Nothing but the table's own lines. */
  readonly hasNoGrid?: boolean
}

/**
 * A workbook of tables whose headings stay in sight.
 * @param isLaidOut its words alone would not bring back its look
 */
export function spreadsheet(sheets: readonly Sheet[], isLaidOut = false) {
  const styles = collectStyles()
  const written = sheets.map((sheet) => sheetXml(sheet, styles.styleOf))
  return zip({
    '[Content_Types].xml': contentTypes({
      'xl/workbook.xml': 'spreadsheetml.sheet.main',
      'xl/styles.xml': 'spreadsheetml.styles',
      ...Object.fromEntries(
        sheets.map((_, index) => [sheetPath(index), 'spreadsheetml.worksheet']),
      ),
      ...(isLaidOut && LAID_OUT.type),
    }),
    '_rels/.rels': relations([
      ['officeDocument', 'xl/workbook.xml'],
      ...(isLaidOut ? [LAID_OUT.link] : []),
    ]),
    ...(isLaidOut && LAID_OUT.part),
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
    'xl/styles.xml': styles.xml(),
    ...Object.fromEntries(written.map((xml, index) => [sheetPath(index), xml])),
  })
}

const sheetPath = (index: number) => `xl/sheet${index + 1}.xml`

function sheetXml({ widths, rows, hasNoGrid = false }: Sheet, styleOf: StyleOf) {
  const columns = widths.map(
    (width, index) =>
      `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`,
  )
  const last = columnName(Math.max(0, widths.length - 1))
  const merged = rows.flatMap(({ look }, index) =>
    'isMerged' in LOOKS[look] ? [`<mergeCell ref="A${index + 1}:${last}${index + 1}"/>`] : [],
  )
  const merges =
    merged.length > 0 ? `<mergeCells count="${merged.length}">${merged.join('')}</mergeCells>` : ''
  const frozen = rows.findIndex(({ look }) => look === 'heading') + 1
  const pane =
    frozen > 0
      ? `<pane ySplit="${frozen}" topLeftCell="A${frozen + 1}" activePane="bottomLeft" state="frozen"/>`
      : ''
  const body = rows.map((row, index) => rowXml(row, index, rows[index + 1], styleOf))
  return `${HEAD}<worksheet ${SHEET}><sheetPr><pageSetUpPr fitToPage="1"/></sheetPr><sheetViews><sheetView${hasNoGrid ? ' showGridLines="0"' : ''} workbookViewId="0">${pane}</sheetView></sheetViews><sheetFormatPr defaultRowHeight="19" customHeight="1"/><cols>${columns.join('')}</cols><sheetData>${body.join('')}</sheetData>${merges}<pageSetup orientation="portrait" fitToWidth="1" fitToHeight="0"/></worksheet>`
}

type StyleOf = (look: CellLook) => number

const isFigure = (cell: Cell = '') =>
  typeof cell !== 'string' && !(typeof cell === 'object' && typeof cellValue(cell) === 'string')

const cellValue = (cell: Amount | Formula) => ('amount' in cell ? cell.amount : cell.value)

function rowXml({ look, cells }: Row, index: number, next: Row | undefined, styleOf: StyleOf) {
  const height = 'height' in LOOKS[look] ? ` ht="${LOOKS[look].height}" customHeight="1"` : ''
  const written = cells.map((cell, column) => {
    // A heading stands over its figures, at the right. A sentence is one with a figure in it, too.
    const isRight = look === 'heading' ? isFigure(next?.cells[column]) : isFigure(cell)
    const style = styleOf({
      row: look,
      align: isRight && look !== 'answer' ? 'right' : 'left',
      format: typeof cell === 'object' ? cell.format : undefined,
      isStrong: look === 'marked' && column === cells.length - 1,
    })
    return cellXml(`${columnName(column)}${index + 1}`, cell, style)
  })
  return `<row r="${index + 1}"${height}>${written.join('')}</row>`
}

export function cellXml(at: string, cell: Cell, style: number) {
  // An empty text would cut off the title beside it.
  if (cell === '') return `<c r="${at}" s="${style}"/>`
  if (typeof cell === 'string') {
    return `<c r="${at}" t="inlineStr" s="${style}"><is><t xml:space="preserve">${escape(cell)}</t></is></c>`
  }
  if (typeof cell === 'number') return `<c r="${at}" s="${style}"><v>${cell}</v></c>`
  if ('amount' in cell) return `<c r="${at}" s="${style}"><v>${cell.amount}</v></c>`
  const { formula, value, fault } = cell
  const [type, shown] = fault ? [' t="e"', fault] : resultXml(value)
  const result = shown === '' ? '' : `<v>${shown}</v>`
  return `<c r="${at}"${type} s="${style}"><f>${escape(formula)}</f>${result}</c>`
}

/** The type that a cell names, and what it holds. */
function resultXml(value: Formula['value']): readonly [type: string, value: string] {
  if (typeof value === 'string') return [' t="str"', escape(value)]
  if (typeof value === 'boolean') return [' t="b"', value ? '1' : '0']
  return ['', value === null ? '' : String(value)]
}
