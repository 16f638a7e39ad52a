/*
 * Checks that row groups keep their identity, keys and order while one function is called with one
 * changed list after another.
 */
import { expect, test } from 'vitest'
import { createRowGroups } from './row-groups'

/**
 * 110 rows make four groups of 25 and one of 10.
 */
const rows = Array.from({ length: 110 }, (_, at) => ({ id: `r${at}`, cells: {} }))

test('a change makes only its own group anew, and a new row leaves the others theirs', () => {
  const groupsOf = createRowGroups()
  const first = groupsOf(rows)
  expect(first.map(({ start }) => start)).toEqual([0, 25, 50, 75, 100])

  // Row 60 is the eleventh of the group that starts at 50, so only the third group is a new
  // object.
  const changed = groupsOf(rows.with(60, { id: 'r60', cells: { a: 'x' } }))
  expect(changed.map((group) => first.includes(group))).toEqual([true, true, false, true, true])
  expect(changed[2]?.rows[10]?.cells).toEqual({ a: 'x' })

  // The second group grows to 26 rows, which moves the later starts by one.
  const longer = groupsOf(rows.toSpliced(30, 0, { id: 'new', cells: {} }))
  expect(longer.map(({ key }) => key)).toEqual(first.map(({ key }) => key))
  expect(longer.map(({ start }) => start)).toEqual([0, 25, 51, 76, 101])

  const sorted = groupsOf(rows.toReversed())
  expect(sorted.flatMap((group) => group.rows)).toEqual(rows.toReversed())
  expect(groupsOf([])).toEqual([])
  expect(groupsOf(rows).flatMap((group) => group.rows)).toEqual(rows)
})
