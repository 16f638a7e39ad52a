import { asLine } from '../../../lib/as-line'
import type { ClipboardEvent } from 'react'
import { parseCsv } from '../../../../shared/text/csv'
import type { DocTable } from '../../../../shared/documents/document'
import { newDocId } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { cellsOf } from '../paste/cells-of'
import { focusCell } from './cell-focus'

type Cells = readonly (readonly string[])[]

/** A table that was copied by itself. Browsers write its merged cells as a text that has lost its columns. */
function tableAlone(html: string): Cells | null {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const unseen of body.querySelectorAll('style, script, title')) unseen.remove()
  for (const line of body.querySelectorAll('br, p, div, li')) line.after(' ')
  const table = body.querySelector('table')
  if (!table || body.textContent.trim() !== table.textContent.trim()) return null
  return cellsOf(table, (cell) => cell.textContent.replaceAll(/\s+/g, ' ').trim())
}

/** Cells as spreadsheets and browsers copy them. Null for a text, which belongs into one cell. */
export function copiedCells(text: string, html: string): Cells | null {
  const isGrid = text.includes('\t') || (/<table\b/i.test(html) && /\n./.test(text.trim()))
  return isGrid ? (tableAlone(html) ?? parseCsv(text, Number.POSITIVE_INFINITY, '\t')) : null
}

/** Puts cells beside and below each other, from one of the table's on. Missing rows are added. */
export function pasteCells(
  { id: table, columns, rows }: DocTable,
  from: { readonly row: string; readonly col: string },
  cells: Cells,
): readonly DocOp[] {
  const top = rows.findIndex(({ id }) => id === from.row)
  const free = columns.slice(columns.findIndex(({ id }) => id === from.col))
  // What has no column of its own goes into the last one, where nothing is lost.
  const filled = cells.map((line) =>
    free.flatMap(({ id }, at) => {
      const isLast = at === free.length - 1
      const value = isLast ? line.slice(at).filter(Boolean).join(' ') : line[at]
      return value === undefined ? [] : [[id, asLine(value)] as const]
    }),
  )
  const known = rows.slice(top)
  const added = filled.slice(known.length).map((values) => ({
    id: newDocId('r_'),
    cells: {
      ...Object.fromEntries(columns.map(({ id }) => [id, ''])),
      ...Object.fromEntries(values),
    },
  }))
  return [
    ...known.flatMap((row, at) =>
      (filled[at] ?? [])
        .filter(([col, value]) => (row.cells[col] ?? '') !== value)
        .map(([col, value]): DocOp => ({ op: 'update_cell', table, row: row.id, col, value })),
    ),
    ...(added.length > 0 ? [{ op: 'add_rows', table, rows: added } as const] : []),
  ]
}

/** Takes over a paste of several cells. */
export function onTablePaste(
  event: ClipboardEvent<HTMLElement>,
  table: DocTable,
  post: (ops: readonly DocOp[]) => unknown,
): void {
  const { clipboardData, target } = event
  const place = target instanceof Element ? target.closest<HTMLElement>('td[data-col]') : null
  const row = place?.closest<HTMLElement>('tr')?.dataset['row']
  const col = place?.dataset['col']
  const cells = copiedCells(clipboardData.getData('text/plain'), clipboardData.getData('text/html'))
  if (!row || !col || !cells) return
  event.preventDefault()
  event.stopPropagation()
  const ops = pasteCells(table, { row, col }, cells)
  // The field would keep what stood in it, and write it again when it is left.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (ops.length > 0) post(ops)
  requestAnimationFrame(() => focusCell(place))
}
