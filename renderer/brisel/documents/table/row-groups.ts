import type { DocRow } from '../../../../shared/documents/document'
import { regroup } from '../body/groups'

/** Rows that are drawn and laid to rest together. */
export interface RowGroup {
  readonly key: string
  /** The place of its first row in the table, from 0. */
  readonly start: number
  readonly rows: readonly DocRow[]
}

const SIZE = 25

export function countRows(groups: readonly RowGroup[]): number {
  const last = groups.at(-1)
  return last ? last.start + last.rows.length : 0
}

const rowInUse = (): string | undefined =>
  document.activeElement?.closest<HTMLElement>('[data-row]')?.dataset['row']

/** Groups the rows of a table, each time it changed. Where nothing happened, the groups stay the same objects. */
export function createRowGroups(): (rows: readonly DocRow[]) => readonly RowGroup[] {
  let groups: readonly RowGroup[] = []
  let of: readonly DocRow[] | null = null

  /** The rows of a group as they are now. Null where they are others, or stand elsewhere. */
  const taken = (group: RowGroup, rows: readonly DocRow[]): RowGroup | null => {
    const { start } = group
    if (group.rows.every((row, at) => row === rows[start + at])) return group
    const now = rows.slice(start, start + group.rows.length)
    const isSame = group.rows.every(({ id }, at) => id === now[at]?.id)
    return isSame ? { ...group, rows: now } : null
  }
  const regrouped = (rows: readonly DocRow[]): readonly RowGroup[] => {
    const former = groups.map((group) => ({ key: group.key, ids: group.rows.map(({ id }) => id) }))
    const ids = rows.map(({ id }) => id)
    let end = 0
    return regroup(former, ids, rowInUse(), SIZE).map((group) => {
      const start = end
      end += group.ids.length
      return { key: group.key, start, rows: rows.slice(start, end) }
    })
  }
  return (rows) => {
    if (rows === of) return groups
    of = rows
    const now = groups.map((group) => taken(group, rows))
    const isInOrder = now.every((group) => group !== null) && countRows(groups) === rows.length
    groups = isInOrder ? now : regrouped(rows)
    return groups
  }
}
