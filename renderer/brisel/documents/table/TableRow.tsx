/*
 * Draws one row of a table and turns keys pressed in its text fields into steps between cells. A
 * column's kind decides whether a cell is a shared text field or a component of its own. For a
 * text field, a key is first read as a step, the step becomes a place, and the table's actions try
 * to focus that place. Where no cell is found, the caret leaves the table, a row is added, or the
 * browser handles Tab itself.
 */
import { memo, type ComponentType, type KeyboardEvent } from 'react'
import { cellText } from '../../../../shared/documents/cells'
import { columnKind, columnRules, type ColumnKind } from '../../../../shared/documents/column-kinds'
import type { DocColumn, DocRow } from '../../../../shared/documents/document'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, isComposing } from '../../../ui'
import { tabLeadsOut } from '../body/tab-key'
import { focusHandleAround } from '../floating/block-handle'
import { arrowWay } from '../text/caret'
import { DocEditable, type DocEditableHandle } from '../text/DocEditable'
import { placeBeside, type CellPlace, type CellStep } from './cell-focus'
import { DateCell } from './DateCell'
import { MenuButton } from './MenuButton'
import { StatusCell, type CellProps } from './StatusCell'
import './table.css'

/** What a row can ask of its table. It stays the same from drawing to drawing. */
export interface TableActions {
  readonly setCell: (row: string, col: string, value: string) => void
  /** At a place from 0, or at the end. */
  readonly addRow: (place?: number) => void
  readonly deleteRow: (row: string) => void
  /** Puts the focus into a cell. Answers whether there is one. */
  readonly goTo: (place: CellPlace) => boolean
  /** The caret goes on in the text above or below the table. */
  readonly leave: (way: 'up' | 'down') => void
}

interface TableRowProps {
  readonly row: DocRow
  /** Its place, from 0. */
  readonly index: number
  readonly columns: readonly DocColumn[]
  readonly editable: boolean
  readonly actions: TableActions
}

function RowMenu({ row, index, actions }: Pick<TableRowProps, 'row' | 'index' | 'actions'>) {
  const t = useTexts('docs')
  return (
    <MenuButton
      className="doc-row-menu"
      label={t('table.rowOptionsFor', { number: index + 1 })}
      menuLabel={t('table.rowOptions')}
      items={() => [
        {
          label: t('table.insertAbove'),
          icon: <Icon of="arrowUp" size={14} />,
          // The new row takes this row's place and pushes it down. For the row at place 4, above
          // means 4 and below means 5.
          onClick: () => actions.addRow(index),
        },
        {
          label: t('table.insertBelow'),
          icon: <Icon of="arrowDown" size={14} />,
          onClick: () => actions.addRow(index + 1),
        },
        { divider: true },
        {
          label: t('table.deleteRow'),
          icon: <Icon of="trash" size={14} />,
          danger: true,
          onClick: () => actions.deleteRow(row.id),
        },
      ]}
    >
      <Icon of="grip" size={12} />
    </MenuButton>
  )
}

/**
 * Enter with Shift gives no step, so this handler leaves that key to the field.
 */
function stepFor({ key, shiftKey }: KeyboardEvent): CellStep | null {
  if (key === 'Tab') return shiftKey ? 'previous' : 'next'
  return key === 'Enter' && !shiftKey ? 'below' : null
}

const ARROW_STEPS: Readonly<Record<string, CellStep>> = {
  ArrowUp: 'above',
  ArrowLeft: 'previous',
  ArrowDown: 'below',
  ArrowRight: 'next',
}

/**
 * Moves the focus for a key, given the cell's place from 0. The order matters: the step is worked
 * out, the field is flushed, the focus is tried, and only then is it settled whether the browser's
 * own action is stopped.
 */
function onCellKeyDown(
  event: KeyboardEvent<HTMLElement>,
  field: DocEditableHandle,
  place: CellPlace,
  { columns, actions }: TableRowProps,
): void {
  // While an input method composes text, Enter and the arrows belong to it and must not change the
  // cell.
  if (isComposing(event)) return
  const cell = event.currentTarget
  const way = arrowWay(event, cell)
  // An arrow counts only if arrowWay answers. Otherwise stepFor gives null for it, and the caret
  // moves inside the text as usual.
  const step = way ? ARROW_STEPS[event.key] : stepFor(event)
  if (event.key === 'Escape') {
    event.preventDefault()
    focusHandleAround(cell)
  }
  if (!step) return
  // Flushed before the focus moves or a row is added, while this field is still the one in use.
  field.flush()
  const isThere = actions.goTo(placeBeside(place, step, columns.length))
  // Tab is let through only where no cell was found, so inside the grid it goes from cell to cell.
  if (!isThere && tabLeadsOut(event)) return
  event.preventDefault()
  if (isThere) return
  // Beyond the last row, Enter or Tab adds a row, while an arrow goes on to the text outside.
  // Shift+Tab in the very first cell leads to row -1, which is never found, and adds nothing.
  if (way) actions.leave(way)
  else if (step !== 'previous') actions.addRow()
}

/** What takes the place of a text field. */
const CELLS: Readonly<Record<ColumnKind, ComponentType<CellProps> | null>> = {
  text: null,
  number: null,
  status: StatusCell,
  date: DateCell,
}

function Cell(props: TableRowProps & { readonly column: DocColumn; readonly at: number }) {
  const { row, index, editable, actions, column, at } = props
  const t = useTexts('docs')
  const value = cellText(row.cells, column.id)
  const common = {
    value,
    editable,
    onChange: (text: string) => actions.setCell(row.id, column.id, text),
  }
  // Null in CELLS means the text field below, which text and number columns share. Only that field
  // gets onCellKeyDown.
  const OwnCell = CELLS[columnKind(column.kind)]
  if (OwnCell) return <OwnCell {...common} column={column} />
  return (
    <DocEditable
      className="doc-cell"
      value={value}
      singleLine
      editable={editable}
      ariaLabel={t('table.cell', { column: column.name, number: index + 1 })}
      onCommit={common.onChange}
      onKeyDown={(event, field) => onCellKeyDown(event, field, { row: index, column: at }, props)}
    />
  )
}

const SHORTEST_LONG_TEXT = 40

/**
 * Counts characters of the text: 39 are not long, 40 are.
 */
export const isLongText = ({ length }: string): boolean => length >= SHORTEST_LONG_TEXT

/**
 * The memo holds as long as the row object, its index, the columns and the actions stay the same.
 * An inserted row shifts the index of those after it, so they are drawn again with their new
 * numbers. Pasting and focusing find cells by data-row and data-col, so these must keep carrying
 * the ids.
 */
export const TableRow = memo(function TableRow(props: TableRowProps) {
  const { columns, editable } = props
  return (
    <tr data-row={props.row.id}>
      {columns.map((column, at) => (
        <td
          key={column.id}
          data-col={column.id}
          className={cx(
            columnRules(column.kind).isNumeric && 'is-number',
            CELLS[columnKind(column.kind)] && 'is-fixed',
            isLongText(cellText(props.row.cells, column.id)) && 'is-long',
          )}
        >
          {at === 0 && editable && <RowMenu {...props} />}
          <Cell {...props} column={column} at={at} />
        </td>
      ))}
      {editable && <td className="doc-col-add" aria-hidden="true" />}
    </tr>
  )
})
