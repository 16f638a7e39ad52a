import { DOCUMENT_PREVIEW_LIMITS } from '../../../../shared/document-preview'
import { columnName } from './addresses'
import type { CellLooks } from './cell-looks'
import {
  CELL_PADDING,
  columnWidths,
  USUAL_WIDTH,
  textMeasure,
  type MeasureText,
} from './column-widths'
import type { Drawing } from './drawings'
import type { Cell, Grid, Row, Span } from './grid'

/** A sheet goes on a little past its last cell, as people know it. */
const LEAST_ROWS = 40
const LEAST_COLUMNS = 8
const ROWS_A_BLOCK = 50
const ROW_HEIGHT = 27
const MOST_FROZEN_ROWS = 10
const NUMBERS_WIDTH = 48

interface Sheet {
  readonly grid: Grid
  readonly looks: CellLooks
  readonly widths: readonly number[]
  readonly measure: MeasureText
  /** Cells that a merged one covers, by row and column. */
  readonly covered: Set<string>
}

const element = <Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className = '',
  text = '',
): HTMLElementTagNameMap[Name] => {
  const made = document.createElement(name)
  if (className) made.className = className
  if (text) made.textContent = text
  return made
}

function lastCell(rows: readonly Row[]): { readonly row: number; readonly column: number } {
  let [row, column] = [0, -1]
  for (const { number, cells } of rows) {
    for (const cell of cells) {
      if (cell.text === '') continue
      row = number
      column = Math.max(column, cell.column)
    }
  }
  return { row, column }
}

/** Text runs on over empty neighbours, as in any sheet. */
function runsOver(cell: Cell, row: Row, { widths, measure, grid }: Sheet): number {
  const { column, kind, text, style } = cell
  if (kind !== 'text' || style?.wraps || !/^(?:general|left)?$/.test(style?.align ?? '')) return 1
  let width = widths[column] ?? 0
  const widest = (style?.size ?? 13) * 1.1
  if (text.length * widest + CELL_PADDING < width) return 1
  const wanted = measure(text, style) + CELL_PADDING
  // One that has a look alone is as empty as any.
  const next =
    row.cells.find((other) => other.column > column && other.text !== '')?.column ?? widths.length
  let last = column + 1
  while (width < wanted && last < next && !grid.columns[last]?.isHidden) {
    width += widths[last] ?? 0
    last += 1
  }
  return last - column
}

function cover(sheet: Sheet, row: number, column: number, { columns, rows }: Span): void {
  for (let down = 0; down < rows; down += 1) {
    for (let right = 0; right < columns; right += 1) {
      if (down + right > 0) sheet.covered.add(`${row + down}:${column + right}`)
    }
  }
}

function drawCell(cell: Cell | undefined, row: Row, column: number, sheet: Sheet): HTMLElement {
  const drawn = element('td', cell && sheet.looks.classOf(cell), cell?.text)
  const span = sheet.grid.spans.get(`${row.number}:${column}`)
  if (span) {
    cover(sheet, row.number, column, span)
    drawn.colSpan = span.columns
    drawn.rowSpan = span.rows
  } else if (cell?.text) {
    const columns = runsOver(cell, row, sheet)
    if (columns > 1) {
      cover(sheet, row.number, column, { columns, rows: 1 })
      drawn.colSpan = columns
    }
  }
  return drawn
}

function drawRow(row: Row, sheet: Sheet): HTMLElement {
  const drawn = element('tr')
  if (row.height) drawn.style.height = `${Math.round(row.height)}px`
  if (row.isHidden) drawn.hidden = true
  const number = element('th', '', String(row.number))
  number.scope = 'row'
  drawn.append(number)
  const cells = new Map(row.cells.map((cell) => [cell.column, cell]))
  for (let column = 0; column < sheet.widths.length; column += 1) {
    if (sheet.covered.delete(`${row.number}:${column}`)) continue
    drawn.append(drawCell(cells.get(column), row, column, sheet))
  }
  drawn.append(element('td', 'rest'))
  return drawn
}

/** Every block has the same columns, so that they stand like one table. */
function tableOf({ grid, widths }: Sheet, rows: readonly HTMLElement[]): HTMLTableElement {
  const columns = element('colgroup')
  columns.append(element('col', 'numbers'))
  for (const [index, width] of widths.entries()) {
    const column = element('col')
    column.style.width = `${grid.columns[index]?.isHidden ? 0 : width}px`
    columns.append(column)
  }
  columns.append(element('col'))
  const table = element('table', grid.hasLines ? 'lined' : '')
  table.append(columns, ...rows)
  return table
}

function drawNames({ widths, grid }: Sheet): HTMLElement {
  const names = element('tr')
  names.append(
    element('th'),
    ...widths.map((_, index) => {
      const name = element('th', '', grid.columns[index]?.isHidden ? '' : columnName(index))
      name.scope = 'col'
      return name
    }),
    element('th', 'rest'),
  )
  return names
}

function drawHead(sheet: Sheet): HTMLElement {
  const head = element('div', 'head')
  head.ariaHidden = 'true'
  head.append(tableOf(sheet, [drawNames(sheet)]))
  return head
}

/** Each block is a table for itself. Who hears it learns the columns from a row that nobody sees. */
function drawHeard(sheet: Sheet): HTMLElement {
  const heard = element('thead')
  heard.append(drawNames(sheet))
  return heard
}

/**
 * The browser lays out what comes into view, but a frame late for those who scroll fast: these blocks
 * are drawn long before.
 */
const NEAR = '3000px 0px'

function drawAhead(holder: HTMLElement): IntersectionObserver {
  const near = (entries: readonly IntersectionObserverEntry[]) => {
    for (const { target, isIntersecting } of entries) {
      target.toggleAttribute('data-near', isIntersecting)
    }
  }
  return new IntersectionObserver(near, { root: holder, rootMargin: NEAR })
}

/** Where a block can end: no merged cell reaches over its edge. */
function blockEnd(from: number, last: number, { spans }: Grid): number {
  let end = Math.min(last, from + ROWS_A_BLOCK - 1)
  for (const [address, span] of spans) {
    const row = Number.parseInt(address, 10)
    if (row >= from && row <= end) end = Math.max(end, Math.min(last, row + span.rows - 1))
  }
  return end
}

const PADDING = 2

/** Pictures and charts lie on the cells, and reach over as many as in the file. */
function drawOver(
  block: HTMLElement,
  from: number,
  drawings: readonly Drawing[],
  widths: readonly number[],
) {
  const rows = block.querySelectorAll<HTMLElement>('table > tr')
  const leftOf = (column: number) =>
    widths.slice(0, column).reduce((sum, width) => sum + width, NUMBERS_WIDTH)
  for (const { row, column, end, draw, ...size } of drawings) {
    const left = leftOf(column)
    const width = end ? leftOf(end.column) - left : size.width
    const height = end ? (end.row - row) * ROW_HEIGHT : size.height
    const content = draw(Math.max(width, size.width, 20), Math.max(height, size.height, 20))
    if (!content) continue
    const drawn = element('div', content instanceof SVGElement ? 'drawing chart' : 'drawing')
    drawn.style.left = `${left + PADDING}px`
    drawn.style.top = `${(rows[row - from]?.offsetTop ?? 0) + PADDING}px`
    drawn.append(content)
    block.append(drawn)
  }
}

/** The sheet goes on below what lies on it. What is said to reach to the end of all rows would take minutes to draw. */
function lastOf(grid: Grid, drawings: readonly Drawing[]) {
  const cell = lastCell(grid.rows)
  const reach = drawings.map(({ row, column, end, width, height }) => ({
    row: end?.row ?? row + Math.ceil(height / ROW_HEIGHT),
    column: end?.column ?? column + Math.ceil(width / USUAL_WIDTH),
  }))
  const { maxSheetRows, maxSheetColumns } = DOCUMENT_PREVIEW_LIMITS
  const row = Math.max(0, ...reach.map((end) => end.row))
  const column = Math.max(0, ...reach.map((end) => end.column))
  return {
    row: Math.max(LEAST_ROWS, cell.row, Math.min(row, maxSheetRows)),
    column: Math.max(LEAST_COLUMNS - 1, cell.column, Math.min(column, maxSheetColumns - 1)),
  }
}

/**
 * Draws a sheet in blocks of rows, one a step: the browser lays out those near the window alone.
 */
export function* drawTable(
  grid: Grid,
  drawings: readonly Drawing[],
  looks: CellLooks,
  holder: HTMLElement,
): Generator<void> {
  const last = lastOf(grid, drawings)
  const measure = textMeasure()
  const widths = columnWidths(grid, last.column + 1, measure)
  const sheet: Sheet = { grid, looks, widths, measure, covered: new Set() }
  const all = element('div', 'sheet')
  all.style.minWidth = `${widths.reduce((sum, width) => sum + width, NUMBERS_WIDTH)}px`
  if (grid.isRightToLeft) all.dir = 'rtl'
  all.append(drawHead(sheet))
  holder.replaceChildren(all)

  const ahead = drawAhead(holder)
  const rows = new Map(grid.rows.map((row) => [row.number, row]))
  const frozen = grid.frozenRows <= MOST_FROZEN_ROWS ? grid.frozenRows : 0
  for (let from = 1, end = 0; from <= last.row; from = end + 1) {
    end = from <= frozen ? frozen : blockEnd(from, last.row, grid)
    const drawn: HTMLElement[] = []
    let height = 0
    for (let number = from; number <= end; number += 1) {
      const row = rows.get(number) ?? { number, height: undefined, isHidden: false, cells: [] }
      if (!row.isHidden) height += row.height ?? ROW_HEIGHT
      drawn.push(drawRow(row, sheet))
    }
    const block = element('div', from <= frozen ? 'frozen' : 'block')
    block.style.containIntrinsicHeight = `auto ${Math.round(height)}px`
    block.append(tableOf(sheet, [drawHeard(sheet), ...drawn]))
    all.append(block)
    ahead.observe(block)
    const here = drawings.filter(({ row }) => row >= from && row <= end)
    if (here.length > 0) drawOver(block, from, here, widths)
    if (end > frozen) yield
  }
}
