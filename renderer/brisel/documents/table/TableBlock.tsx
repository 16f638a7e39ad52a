import { useEffect, useMemo, useRef } from 'react'
import type { DocTable } from '../../../../shared/documents/document'
import { newDocId } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { Icon, IconButton } from '../../../ui'
import { focusCell } from './cell-focus'
import { ColumnHeader } from './ColumnHeader'
import { TableRow, type TableActions } from './TableRow'
import './table.css'

interface TableBlockProps {
  readonly block: DocTable
  readonly editable: boolean
  readonly onOps: (ops: readonly DocOp[]) => unknown
  readonly onLeave: (id: string, way: 'up' | 'down') => void
}

/** A small grid whose columns know what stands in them. */
export function TableBlock({ block, editable, onOps, onLeave }: TableBlockProps) {
  const t = useTexts('docs')
  const { id: table, columns, rows } = block
  const body = useRef<HTMLTableSectionElement>(null)
  /** The place of a row that was asked for, until it is there. */
  const awaited = useRef<number | null>(null)
  const rowCount = useRef(rows.length)

  useEffect(() => {
    rowCount.current = rows.length
    const place = awaited.current
    if (place === null || rows.length <= place) return
    awaited.current = null
    focusCell(body.current?.rows[place]?.querySelector('td'))
  }, [rows.length])

  const actions = useMemo<TableActions>(
    () => ({
      setCell: (row, col, value) => void onOps([{ op: 'update_cell', table, row, col, value }]),
      deleteRow: (row) => void onOps([{ op: 'delete_rows', table, rows: [row] }]),
      addRow(place) {
        awaited.current = place ?? rowCount.current
        const cells = Object.fromEntries(columns.map((column) => [column.id, '']))
        const index = place === undefined ? {} : { index: place + 1 }
        void onOps([{ op: 'add_rows', table, rows: [{ id: newDocId('r_'), cells }], ...index }])
      },
      leave: (way) => onLeave(table, way),
    }),
    [onOps, onLeave, table, columns],
  )
  return (
    <>
      <div className="doc-table-scroll">
        <table className="doc-table">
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
                />
              ))}
              {editable && (
                <th className="doc-col-add">
                  <IconButton
                    of="plus"
                    size="xs"
                    label={t('table.addColumn')}
                    onClick={() => void onOps([{ op: 'add_column', table, name: 'Column' }])}
                  />
                </th>
              )}
            </tr>
          </thead>
          <tbody ref={body}>
            {rows.map((row, index) => (
              <TableRow
                key={row.id}
                row={row}
                index={index}
                columns={columns}
                editable={editable}
                actions={actions}
              />
            ))}
          </tbody>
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
