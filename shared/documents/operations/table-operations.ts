/*
 * Carries out operations on one table of a tab. Each goes through inTable, which finds the table
 * and puts a changed one back as the user's. A row or column that is needed but missing gives
 * null, and so refuses the batch. checkColumn hands back the table itself, which leaves the tab as
 * it is.
 */
import { columnRules } from '../column-kinds'
import type { DocTab, DocTable } from '../document'
import { syncStatusOptions } from '../status'
import { inTable } from './block-operations'
import type { DocOpOf } from './operation'
import { insertedAt, oneBasedIndex } from './positions'

const columnOf = (table: DocTable, id: string) => table.columns.find((column) => column.id === id)

export const updateCell = (tab: DocTab, op: DocOpOf<'update_cell'>): DocTab | null =>
  inTable(tab, op.table, (table) => {
    const column = columnOf(table, op.col)
    const at = table.rows.findIndex(({ id }) => id === op.row)
    const row = table.rows[at]
    if (!column || !row) return null
    const cells = { ...row.cells, [op.col]: columnRules(column.kind).typed(op.value ?? '') }
    // A typed status can be one the column does not offer yet, so the options are brought in line
    // after the cell is written.
    return syncStatusOptions({ ...table, rows: table.rows.with(at, { ...row, cells }) })
  })

export const addRows = (tab: DocTab, op: DocOpOf<'add_rows'>): DocTab | null =>
  inTable(tab, op.table, (table) => {
    const known = new Set(table.rows.map(({ id }) => id))
    // Rows that are there already are skipped, so the same batch applied twice adds them once.
    const added = op.rows
      .filter(({ id }) => !known.has(id))
      .map(({ id, cells }) => ({ id, cells: { ...cells } }))
    const at = oneBasedIndex(op.index, table.rows.length)
    return { ...table, rows: insertedAt(table.rows, at, added) }
  })

export const deleteRows = (tab: DocTab, op: DocOpOf<'delete_rows'>): DocTab | null =>
  inTable(tab, op.table, (table) => {
    const gone = new Set(op.rows)
    const rows = table.rows.filter(({ id }) => !gone.has(id))
    // An unknown id breaks the count: of two rows, removing r1 and r9 leaves 1 where 2 - 2 = 0 is
    // expected.
    return rows.length === table.rows.length - gone.size ? { ...table, rows } : null
  })

/** The cells stay, so that the column can come back with them. */
export const deleteColumn = (tab: DocTab, op: DocOpOf<'delete_column'>): DocTab | null =>
  inTable(tab, op.table, (table) => {
    if (!columnOf(table, op.col) || table.columns.length === 1) return null
    return { ...table, columns: table.columns.filter(({ id }) => id !== op.col) }
  })

/** Whether a column is there, for what only the server can do with it. */
export const checkColumn = (
  tab: DocTab,
  op: DocOpOf<'update_column' | 'sort_rows'>,
): DocTab | null => inTable(tab, op.table, (table) => (columnOf(table, op.col) ? table : null))
