import { expect, test } from 'vitest'
import { createRowGroups } from './row-groups'

const rows = Array.from({ length: 220 }, (_, at) => ({ id: `r${at}`, cells: {} }))

test('a change makes only its own group anew, and a new row leaves the others theirs', () => {
  const groupsOf = createRowGroups()
  const first = groupsOf(rows)
  expect(first.map(({ start }) => start)).toEqual([0, 50, 100, 150, 200])

  const changed = groupsOf(rows.with(120, { id: 'r120', cells: { a: 'x' } }))
  expect(changed.map((group) => first.includes(group))).toEqual([true, true, false, true, true])
  expect(changed[2]?.rows[20]?.cells).toEqual({ a: 'x' })

  const longer = groupsOf(rows.toSpliced(60, 0, { id: 'new', cells: {} }))
  expect(longer.map(({ key }) => key)).toEqual(first.map(({ key }) => key))
  expect(longer.map(({ start }) => start)).toEqual([0, 50, 101, 151, 201])

  const sorted = groupsOf(rows.toReversed())
  expect(sorted.flatMap((group) => group.rows)).toEqual(rows.toReversed())
  expect(groupsOf([])).toEqual([])
  expect(groupsOf(rows).flatMap((group) => group.rows)).toEqual(rows)
})
