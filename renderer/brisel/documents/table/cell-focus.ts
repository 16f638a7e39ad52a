import { placeCaret } from '../text/caret'

const CELL = 'td[data-col]'

/** Puts the focus into a cell: into its text, or on its button. */
export function focusCell(cell: Element | null | undefined): boolean {
  const target = cell?.querySelector<HTMLElement>('.doc-editable, .doc-cell-button')
  if (!target) return false
  if (target.matches('.doc-editable')) placeCaret(target, 'end')
  else target.focus()
  return true
}

export type CellStep = 'next' | 'previous' | 'above' | 'below'

/** The cell that a key leads to from another one. */
export function cellBeside(from: Element, step: CellStep): Element | null {
  const cell = from.closest(CELL)
  const row = cell?.closest('tr')
  if (!cell || !row) return null
  if (step === 'above' || step === 'below') {
    const place = [...row.querySelectorAll(CELL)].indexOf(cell)
    const other = step === 'above' ? row.previousElementSibling : row.nextElementSibling
    return other?.querySelectorAll(CELL)[place] ?? null
  }
  const cells = [...(cell.closest('tbody')?.querySelectorAll(CELL) ?? [])]
  return cells[cells.indexOf(cell) + (step === 'next' ? 1 : -1)] ?? null
}
