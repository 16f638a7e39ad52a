/*
 * Checks that regroup keeps the order of ids, gives no key twice and leaves blocks in their groups
 * unless they were moved. The tests share 100 ids, cut into six groups of 16 and one of 4.
 */
import { expect, test } from 'vitest'
import { regroup } from './groups'

const ids = Array.from({ length: 100 }, (_, at) => `b${at}`)
const groups = regroup([], ids)
const keyOf = (of: typeof groups, id: string) => of.find((group) => group.ids.includes(id))?.key
const flat = (of: typeof groups) => of.flatMap((group) => group.ids)

test.each([
  ['one added', [...ids.slice(0, 40), 'new', ...ids.slice(40)], []],
  ['one taken away', ids.toSpliced(50, 1), []],
  [
    'a stretch moved up',
    [...ids.slice(60, 70), ...ids.slice(0, 60), ...ids.slice(70)],
    ids.slice(60, 70),
  ],
  ['a stretch moved down', [...ids.slice(10), ...ids.slice(0, 10)], ids.slice(0, 10)],
  ['all gone', ['new'], []],
])('keeps blocks in their groups: %s', (_, next, moved) => {
  const after = regroup(groups, next)
  expect(flat(after)).toEqual(next)
  expect(new Set(after.map(({ key }) => key)).size).toBe(after.length)
  // Blocks that were there before and now have another key: only the moved ones may be among them.
  const left = next.filter((id) => ids.includes(id) && keyOf(after, id) !== keyOf(groups, id))
  expect(left.filter((id) => !moved.includes(id))).toEqual([])
})

test('leaves a group alone that nothing happened to', () => {
  const after = regroup(groups, ids.toSpliced(50, 1))
  // b50 is the third of the group b48 to b63. That group is made anew under its old key, the
  // others stay the same objects.
  expect(after.filter((group) => !groups.includes(group))).toEqual([
    { key: groups[3]?.key, ids: ids.slice(48, 64).toSpliced(2, 1) },
  ])
})

test('a paste of thousands makes groups of its own, and leaves the block with the caret in its place', () => {
  const pasted = Array.from({ length: 3000 }, (_, at) => `new${at}`)
  // The caret stands just before or just after the paste. The group b32 to b47 grows to 3016 ids
  // and is cut into 189 parts: b40 falls into the first, b41 into the last, and that part keeps
  // the old key.
  for (const at of [40, 41]) {
    const after = regroup(groups, ids.toSpliced(41, 0, ...pasted), ids[at])
    expect(flat(after)).toEqual(ids.toSpliced(41, 0, ...pasted))
    expect(keyOf(after, ids[at] ?? '')).toBe(keyOf(groups, ids[at] ?? ''))
    expect(Math.max(...after.map((group) => group.ids.length))).toBeLessThan(40)
    expect(new Set(after.map(({ key }) => key)).size).toBe(after.length)
  }
})
