/*
 * Builds the grid of one sheet within the preview's limits. Rows are matched one at a time in the
 * markup text and pass through readRow, which joins each cell with its style and shown value.
 * Columns, merges and view settings come from the parsed root instead. Both the row loop and
 * readRow can report that content was left out, and isCut gathers the two.
 */
import type { PreviewLimits } from '../../../../shared/document-preview'
import { attribute, childOf, childrenOf, numberOf } from '../xml'
import { columnIndex, readAddress } from './addresses'
import { attributeOf, readRows, type RowMarkup } from './cell-markup'
import type { CellStyle } from './cell-styles'
import { readValue, type CellValue } from './cell-values'
import type { SheetMarkup, Workbook } from './workbook'

export interface Cell extends CellValue {
  readonly column: number
  readonly style: CellStyle | undefined
}

export interface Row {
  readonly number: number
  /** In pixels. Nothing where the sheet leaves it to the text. */
  readonly height: number | undefined
  readonly isHidden: boolean
  /**
   * Gaps are left out, so a cell is found by its column and not by its place in the list.
   */
  readonly cells: readonly Cell[]
}

export interface Column {
  /** In characters, as sheets measure. */
  readonly width: number | undefined
  readonly isHidden: boolean
}

/** What one cell takes up that covers its neighbours. */
export interface Span {
  readonly columns: number
  readonly rows: number
}

export interface Grid {
  readonly rows: readonly Row[]
  readonly columns: readonly Column[]
  /** By the cell's address, such as "3:0" for the row 3 and the first column. */
  readonly spans: ReadonlyMap<string, Span>
  readonly hasLines: boolean
  readonly frozenRows: number
  readonly isRightToLeft: boolean
  /** Whether the sheet has more. */
  readonly isCut: boolean
}

const isTrue = (element: Element | undefined, name: string): boolean =>
  /^(?:1|true)$/.test(attribute(element, name))

function readRow(
  { number, attributes, cells }: RowMarkup,
  workbook: Workbook,
  limits: PreviewLimits,
): { readonly row: Row; readonly isCut: boolean } {
  const read: Cell[] = []
  let column = -1
  for (const cell of cells) {
    // A cell without letters follows the one before. Starting from -1 puts a first such cell in
    // column 0.
    column = cell.letters ? columnIndex(cell.letters) : column + 1
    if (column >= limits.maxSheetColumns) {
      // Past the last column a cell without a value is passed over, and the first that has one
      // ends the row and marks it as cut.
      if (cell.value === '' && !cell.inline) continue
      return { row: { ...readSize(attributes), number, cells: read }, isCut: true }
    }
    const style = workbook.styles[cell.style]
    const { kind, text, colour, value } = readValue(cell, style, workbook)
    // An empty cell is kept only if its style has declarations, such as a fill or a border.
    if (text === '' && !style?.css) continue
    const longest = limits.maxSheetCellCharacters
    const shown = text.length > longest ? `${text.slice(0, longest)}…` : text
    read.push({ column, kind, text: shown, colour, value, style })
  }
  return { row: { ...readSize(attributes), number, cells: read }, isCut: false }
}

function readSize(attributes: string): Pick<Row, 'height' | 'isHidden'> {
  // Points become pixels at four to three, so 15 points give 20 pixels. A missing height reads as
  // 0 and leaves the row to its text.
  const points = Number(attributeOf(attributes, 'ht'))
  return {
    height: points > 0 ? Math.min(600, (points * 4) / 3) : undefined,
    isHidden: /^(?:1|true)$/.test(attributeOf(attributes, 'hidden')),
  }
}

function readColumns(root: Element, most: number): readonly Column[] {
  const columns: Column[] = []
  for (const entry of childrenOf(childOf(root, 'cols'))) {
    const last = Math.min(most, numberOf(entry, 'max'))
    // Entries count from 1 and include their last column: min 2 and max 4 fill the indexes 1 to 3.
    // Columns that no entry names stay holes in the array.
    for (let index = numberOf(entry, 'min') - 1; index < last; index += 1) {
      columns[index] = {
        width: numberOf(entry, 'width') || undefined,
        isHidden: isTrue(entry, 'hidden'),
      }
    }
  }
  return columns
}

/** People merge whole columns, which go on for a million rows below what is shown. */
function readSpans(root: Element, limits: PreviewLimits): ReadonlyMap<string, Span> {
  return new Map(
    childrenOf(childOf(root, 'mergeCells')).map((entry) => {
      const [from = '', to = from] = attribute(entry, 'ref').split(':')
      const [first, last] = [readAddress(from), readAddress(to)]
      // Columns count from 0 and rows from 1, so only the column limit is lowered by one.
      const column = Math.min(last.column, limits.maxSheetColumns - 1)
      const row = Math.min(last.row, limits.maxSheetRows)
      const span = { columns: column - first.column + 1, rows: row - first.row + 1 }
      return [`${first.row}:${first.column}`, span]
    }),
  )
}

/** Rows and cells past the limits that only carry a look say nothing. */
const saysSomething = ({ cells }: RowMarkup): boolean =>
  cells.some(({ value, inline }) => value !== '' || inline !== '')

export function readGrid(
  { rows: markup, root }: SheetMarkup,
  workbook: Workbook,
  limits: PreviewLimits,
): Grid {
  const rows: Row[] = []
  let isCut = false
  for (const row of readRows(markup)) {
    if (row.number > limits.maxSheetRows) {
      // Rows that carry only a look do not make the sheet cut, so the search goes on until one has
      // content. Breaking off there ends the lazy reading too.
      if (!saysSomething(row)) continue
      isCut = true
      break
    }
    const read = readRow(row, workbook, limits)
    isCut ||= read.isCut
    rows.push(read.row)
  }
  const view = childOf(root, 'sheetViews', 'sheetView')
  // Its ySplit is a number of rows only in a frozen pane; in one that is merely split it is a
  // distance.
  const pane = childOf(view, 'pane')
  return {
    rows,
    columns: readColumns(root, limits.maxSheetColumns),
    spans: readSpans(root, limits),
    hasLines: !/^(?:0|false)$/.test(attribute(view, 'showGridLines')),
    frozenRows: attribute(pane, 'state').startsWith('frozen') ? numberOf(pane, 'ySplit') || 0 : 0,
    isRightToLeft: isTrue(view, 'rightToLeft'),
    isCut,
  }
}
