import { cellText } from '../../shared/documents/cells'
import { columnRules } from '../../shared/documents/column-kinds'
import type { DocColumn, DocRow, DocTable } from '../../shared/documents/document'
import { columnNumbers } from '../../shared/documents/figures'
import { newDocId } from '../../shared/documents/new-block'
import type { DocOpOf } from '../../shared/documents/operations/operation'
import { insertedAt, oneBasedIndex } from '../../shared/documents/operations/positions'

/** What becomes of a table by the operations that only a server carries out. */
type TableFields = Partial<Pick<DocTable, 'columns' | 'rows'>>

export function addColumn(table: DocTable, { name, index }: DocOpOf<'add_column'>): TableFields {
  const column: DocColumn = { id: newDocId('c_'), name: name || 'Column', kind: 'text' }
  const at = oneBasedIndex(index, table.columns.length)
  return { columns: insertedAt(table.columns, at, [column]) }
}

export function updateColumn(
  { columns, rows }: DocTable,
  { col, name, kind }: DocOpOf<'update_column'>,
): TableFields {
  const changed = columns.map((column) =>
    column.id === col ? { ...column, ...(name && { name }), ...(kind && { kind }) } : column,
  )
  if (!kind) return { columns: changed }
  const { converted } = columnRules(kind)
  return {
    columns: changed,
    rows: rows.map((row) => ({
      ...row,
      cells: { ...row.cells, [col]: converted(cellText(row.cells, col)) },
    })),
  }
}

/** Numbers by their size, then words by their alphabet. Empty cells stand last either way. */
export function sortRows({ rows }: DocTable, op: DocOpOf<'sort_rows'>): TableFields {
  const valueOf = ({ cells }: DocRow) => cellText(cells, op.col)
  const texts = rows.map(valueOf)
  const all = rows.flatMap(({ cells }) => Object.values(cells))
  const numbers = new Map(columnNumbers(texts, all).map((number, at) => [texts[at], number]))
  const compare = (a: string, b: string) => {
    const [x = null, y = null] = [numbers.get(a), numbers.get(b)]
    if (x !== null && y !== null) return x - y
    if (x !== null || y !== null) return x === null ? 1 : -1
    return a.localeCompare(b, undefined, { numeric: true, sensitivity: 'base' })
  }
  const isFilled = (row: DocRow) => valueOf(row).trim() !== ''
  const filled = rows.filter(isFilled)
  const empty = rows.filter((row) => !isFilled(row))
  const sorted = filled.toSorted((a, b) => compare(valueOf(a), valueOf(b)))
  return { rows: [...(op.descending ? sorted.toReversed() : sorted), ...empty] }
}
