import type { DocRow } from '../../../../shared/documents/document'
import { regroup, type Group } from '../body/groups'

/** Rows that are drawn and laid to rest together. */
export interface RowGroup {
  readonly key: string
  /** The place of its first row in the table, from 0. */
  readonly start: number
  readonly rows: readonly DocRow[]
}

const SIZE = 50

export function countRows(groups: readonly RowGroup[]): number {
  const last = groups.at(-1)
  return last ? last.start + last.rows.length : 0
}

const rowInUse = (): string | undefined =>
  document.activeElement?.closest<HTMLElement>('[data-row]')?.dataset['row']

const isGroupOf = ({ ids }: Group, rows: readonly DocRow[], start: number): boolean =>
  ids.every((id, at) => id === rows[start + at]?.id)

/** Groups the rows of a table, each time it changed. Where nothing happened, the groups stay the same objects. */
export function createRowGroups(): (rows: readonly DocRow[]) => readonly RowGroup[] {
  let groups: readonly Group[] = []
  let former = new Map<string, RowGroup>()
  let of: readonly DocRow[] | null = null
  const isInOrder = (rows: readonly DocRow[]): boolean => {
    let start = 0
    for (const group of groups) {
      if (!isGroupOf(group, rows, start)) return false
      start += group.ids.length
    }
    return start === rows.length
  }
  return (rows) => {
    if (rows === of) return [...former.values()]
    of = rows
    if (!isInOrder(rows)) {
      const ids = rows.map(({ id }) => id)
      groups = regroup(groups, ids, rowInUse(), SIZE)
    }
    let start = 0
    const now = groups.map(({ key, ids }): RowGroup => {
      const group = { key, start, rows: rows.slice(start, start + ids.length) }
      start += ids.length
      const before = former.get(key)
      const isSame =
        before?.start === group.start &&
        before.rows.length === group.rows.length &&
        group.rows.every((row, at) => row === before.rows[at])
      return isSame ? before : group
    })
    former = new Map(now.map((group) => [group.key, group]))
    return now
  }
}
