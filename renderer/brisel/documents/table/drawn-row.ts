import { drawnElement } from '../near/near-parts'
import type { RowGroup } from './row-groups'

/** The element of a row by its place from 0, drawn, wherever the window is. */
export function drawnRow(
  table: HTMLTableElement | null,
  groups: readonly RowGroup[],
  place: number,
): HTMLTableRowElement | null {
  const group = groups.findLast(({ start }) => start <= place)
  const row = group?.rows[place - group.start]
  if (!table || !group || !row) return null
  const find = () =>
    table.querySelector<HTMLElement>(`[data-row="${CSS.escape(row.id)}"]`) ??
    table.querySelector<HTMLElement>(`[data-groups~="${group.key}"]`)
  const found = drawnElement(find)
  return found instanceof HTMLTableRowElement ? found : null
}
