import { expect, test } from 'vitest'
import { differenceOf, withDifference } from './difference'

const row = (id: string, text: string) => ({ id, cells: { a: text } })
const doc = (...blocks: readonly object[]) => ({
  title: 'One',
  rev: 1,
  tabs: [{ id: 't', blocks }],
})
const text = { id: 'b1', type: 'paragraph', text: 'Hello' }
const table = { id: 'b2', type: 'table', rows: [row('r1', 'x'), row('r2', 'y'), row('r3', 'z')] }
const before = doc(text, table)

test.each([
  ['a word', doc({ ...text, text: 'Hello you' }, table)],
  ['a cell', doc(text, { ...table, rows: [row('r1', 'x'), row('r2', '!'), row('r3', 'z')] })],
  ['the order', doc(table, text)],
  [
    'a new row, and one that is gone',
    doc(text, { ...table, rows: [row('r4', ''), row('r2', 'y')] }),
  ],
  ['a block of another kind', doc({ id: 'b1', type: 'task', done: true }, table)],
  ['a field that is gone', { title: 'One', tabs: before.tabs }],
  ['nothing left', doc()],
  ['two of one id', doc(text, text)],
  ['no difference', structuredClone(before)],
])('what differs makes the next document of the former: %s', (_, next) => {
  const difference = structuredClone(differenceOf(before, next))
  expect(withDifference(before, difference)).toEqual(next)
})

test('what did not change stays the same object', () => {
  const next = doc({ ...text, text: 'New' }, structuredClone(table))
  const made = withDifference(before, differenceOf(before, next)) as typeof before
  expect(made.tabs[0]?.blocks[1]).toBe(table)
  expect(withDifference(before, differenceOf(before, structuredClone(before)))).toBe(before)
})
