/*
 * Draws a table block: its column headers, its rows, and the buttons that add a column or a row.
 * Edits leave through onOps as operations, and the table shows them once the block comes in
 * changed. The rows are split into groups before TableRows draws them, and the cells reach back
 * through one shared actions object. A paste is caught on its way down, before the field in the
 * cell gets it, and may turn into several operations.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import type { DocTable } from '../../../../shared/documents/document'
import { newDocId } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { saidOf } from '../../lib/records'
import { Icon, IconButton } from '../../../ui'
import { focusCell } from './cell-focus'
import { ColumnHeader } from './ColumnHeader'
import { onTablePaste } from './paste-cells'
import { countRows, createRowGroups } from './row-groups'
import { drawnRow } from './drawn-row'
import type { TableActions } from './TableRow'
import { TableRows } from './TableRows'
import './table.css'

interface TableBlockProps {
  readonly block: DocTable
  readonly editable: boolean
  readonly onOps: (ops: readonly DocOp[]) => unknown
  readonly onLeave: (id: string, way: 'up' | 'down') => void
}

/** A grid whose columns know what stands in them. */
export function TableBlock({ block, editable, onOps, onLeave }: TableBlockProps) {
  const t = useTexts('docs')
  const { id: table, columns, rows } = block
  const grid = useRef<HTMLTableElement>(null)
  // React calls createRowGroups once and keeps the function it returns, which remembers the groups
  // of its last call. A new one for each drawing would forget them and make all groups anew.
  const [groupsOf] = useState(createRowGroups)
  const groups = groupsOf(rows)
  const latest = useRef(groups)
  /** The place of a row that was asked for, until it is there. */
  const awaited = useRef<number | null>(null)

  // The groups are read through the ref and are no dependency. Otherwise each edit would make a
  // new actions object, and the memoized rows would all be drawn again.
  const actions = useMemo<TableActions>(
    () => ({
      setCell: (row, col, value) => void onOps([{ op: 'update_cell', table, row, col, value }]),
      deleteRow: (row) => void onOps([{ op: 'delete_rows', table, rows: [row] }]),
      addRow(place) {
        // Without a place the row comes last: in a table of 3 rows, place 3 is awaited.
        awaited.current = place ?? countRows(latest.current)
        const cells = Object.fromEntries(columns.map((column) => [column.id, '']))
        // The operation takes the place plus one, so a row put above the first has place 0 and
        // index 1.
        const index = place === undefined ? {} : { index: place + 1 }
        void onOps([{ op: 'add_rows', table, rows: [{ id: newDocId('r_'), cells }], ...index }])
      },
      goTo: ({ row, column }) =>
        focusCell(drawnRow(grid.current, latest.current, row)?.cells[column]),
      leave: (way) => onLeave(table, way),
    }),
    [onOps, onLeave, table, columns],
  )

  useEffect(() => {
    latest.current = groups
    const place = awaited.current
    // Place 3 is there only once 4 rows are. Until then the wish is kept for the next change, and
    // it is cleared before the jump so that later edits don't pull the focus back.
    if (place === null || countRows(groups) <= place) return
    awaited.current = null
    // Its part of the table may have to be drawn first, which cannot be done while React draws.
    queueMicrotask(() => actions.goTo({ row: place, column: 0 }))
  }, [groups, actions])

  return (
    <>
      <div className="doc-table-scroll">
        <table
          ref={grid}
          className="doc-table"
          onPasteCapture={editable ? (event) => onTablePaste(event, block, onOps) : undefined}
        >
          <thead>
            <tr>
              {columns.map((column, index) => (
                <ColumnHeader
                  key={column.id}
                  table={block}
                  column={column}
                  index={index}
                  editable={editable}
                  onOps={onOps}
                  onEnter={(place) => actions.goTo({ row: 0, column: place })}
                />
              ))}
              {editable && (
                <th className="doc-col-add">
                  <IconButton
                    of="plus"
                    size="xs"
                    label={t('table.addColumn')}
                    onClick={() =>
                      void onOps([{ op: 'add_column', table, name: saidOf('Column') }])
                    }
                  />
                </th>
              )}
            </tr>
          </thead>
          <TableRows groups={groups} columns={columns} editable={editable} actions={actions} />
        </table>
      </div>
      {editable && (
        <button type="button" className="doc-row-add" onClick={() => actions.addRow()}>
          <Icon of="plus" size={14} />
          {t('table.newRow')}
        </button>
      )}
    </>
  )
}
