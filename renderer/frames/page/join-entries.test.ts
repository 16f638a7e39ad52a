/*
 * Checks how two views' writes are joined against what was last read. Each row is sent through
 * `joinWritten` as JSON text, and the result is parsed again, so that values count and not their
 * spelling.
 */
import { expect, test } from 'vitest'
import { joinWritten } from './join-entries'

const milk = { id: 1, text: 'Milk' }
/**
 * It shares its id with `milk`, so the join sees one changed entry and not two.
 */
const done = { id: 1, text: 'Milk', done: true }
const [eggs, rye] = [
  { id: 2, text: 'Eggs' },
  { id: 3, text: 'Rye' },
]

test.each([
  ['both added', ['milk'], ['milk', 'eggs'], ['milk', 'rye'], ['milk', 'eggs', 'rye']],
  ['both began', null, ['eggs'], ['rye'], ['eggs', 'rye']],
  ['new ones at the top', ['milk'], ['eggs', 'milk'], ['rye', 'milk'], ['rye', 'eggs', 'milk']],
  ['one ticked, one added', [milk], [done], [milk, rye], [done, rye]],
  ['one took away, one added', [milk, eggs], [eggs], [milk, eggs, rye], [eggs, rye]],
  [
    'by day',
    { mon: [milk] },
    { mon: [milk, eggs] },
    { mon: [milk, rye] },
    { mon: [milk, eggs, rye] },
  ],
  [
    'at their places',
    ['', 'Soup', ''],
    ['Rice', 'Soup', ''],
    ['', 'Soup', 'Stew'],
    ['Rice', 'Soup', 'Stew'],
  ],
  ['saved as it was read', ['milk'], ['milk', 'eggs'], ['milk'], ['milk', 'eggs']],
  ['a number', 3, 4, 5, 5],
])('%s', (_, before, theirs, mine, joined) => {
  // A null stays null, as for a view that found nothing stored, and doesn't become the text
  // "null".
  const text = before === null ? null : JSON.stringify(before)
  expect(JSON.parse(joinWritten(text, JSON.stringify(theirs), JSON.stringify(mine)))).toEqual(
    joined,
  )
})

// None of these parse as JSON, so the last writer's text wins whole.
test('a text that is no list is written as it is', () => {
  expect(joinWritten('Rain', 'Rain and sun', 'Snow')).toBe('Snow')
})
