import { placeCaret } from '../text/caret'

/** Puts the focus into a cell: into its text, or on its button. */
export function focusCell(cell: Element | null | undefined): boolean {
  const target = cell?.querySelector<HTMLElement>('.doc-editable, .doc-cell-button')
  if (!target) return false
  if (target.matches('.doc-editable')) placeCaret(target, 'end')
  else target.focus()
  return true
}

export type CellStep = 'next' | 'previous' | 'above' | 'below'

/** A cell by its row and its column, both from 0. */
export interface CellPlace {
  readonly row: number
  readonly column: number
}

/** Where a key leads to from a cell. There may be none. */
export function placeBeside(
  { row, column }: CellPlace,
  step: CellStep,
  columnCount: number,
): CellPlace {
  switch (step) {
    case 'above':
      return { row: row - 1, column }
    case 'below':
      return { row: row + 1, column }
    case 'next':
      return column + 1 < columnCount ? { row, column: column + 1 } : { row: row + 1, column: 0 }
    case 'previous':
      return column > 0 ? { row, column: column - 1 } : { row: row - 1, column: columnCount - 1 }
  }
}
