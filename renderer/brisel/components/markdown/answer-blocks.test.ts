/*
 * Checks how the block reader cuts a text, what it takes out of code and tables, and that reading
 * a growing text gives the same blocks as reading it whole. `read` makes a new reader for each
 * call, so its result owes nothing to earlier texts; the tests of growth keep one reader and
 * compare it with that.
 */
import { describe, expect, test } from 'vitest'
import { createBlockReader } from './answer-blocks'

const read = (text: string) => createBlockReader()(text)
const kinds = (text: string): string =>
  read(text)
    .map(({ kind }) => kind)
    .join(' ')
const lines = (...all: readonly string[]): string => all.join('\n')

describe('a text is cut', () => {
  // In the rows for a formula, a comment and a note, the second `text` is the line `c` after them,
  // not a piece cut from within.
  test.each([
    ['at blank lines', 'one\n\ntwo', 'text text'],
    ['at a heading', 'one\n# two\nthree', 'text text text'],
    ['not at a line under a word that makes it a heading', 'one\n---\ntwo', 'text'],
    ['around code', lines('one', '```js', 'a', '', 'b', '```', 'two'), 'text code text'],
    ['not within code that is still open', lines('```js', 'a', '', '# b'), 'code'],
    ['around a list', 'one\n- a\n\n- b\n\n  c\n\ntwo', 'text list text'],
    ['between lists of two kinds', '- a\n- b\n1. c', 'list list'],
    ['not within code of a list', lines('- a', '  ```', '', '  b', '  ```', '- c'), 'list'],
    ['not where a sentence goes on with a year', 'in the year\n1999. It', 'text'],
    ['around a table', lines('one', '', '|a|b|', '|-|-|', '|1|2|', '', 'two'), 'text table text'],
    ['not within a formula', lines('$$', 'a', '', '= b', '$$', 'c'), 'text text'],
    ['not within a comment', lines('<!-- a', '', '# b -->', '', 'c'), 'text text'],
    ['not within a note', lines('[^1]: a', '', '    b', '', 'c'), 'text text'],
  ])('%s', (_, text, expected) => {
    expect(kinds(text)).toBe(expected)
  })
})

// One newline before the closing fence is dropped, so `x` and a blank line give `x\n`. Three marks
// do not close a fence of four, and a closing line that is only half there, as the two marks in
// the last case, is no code.
test('takes the code out of its fence', () => {
  const codeOf = (text: string) => read(text).find((block) => block.kind === 'code')
  expect(codeOf('```py title="a"\nx\n\n```')).toMatchObject({ language: 'py', code: 'x\n' })
  expect(codeOf('  ~~~\n  x\n    y\n  ~~~')).toMatchObject({ language: '', code: 'x\n  y' })
  expect(codeOf('````md\n```\nx\n```\n````')).toMatchObject({ code: '```\nx\n```' })
  expect(codeOf('```js\nx\n``')).toMatchObject({ code: 'x' })
})

test('sets columns of numbers to the right, unless the table says otherwise', () => {
  const [table] = read(
    lines('|a|b|c|d|', '|-|-|:-|-|', '|x|1,200 €|3|–|', '|y|**4 %**|5|2024-01-02|'),
  )
  // Only `b` changes: `1,200 €` and `**4 %**` count as numbers once blanks and emphasis are gone.
  // `c` has its own colon, and the date in `d` is no number.
  expect(table).toMatchObject({ head: '|a|b|c|d|\n|-| ---: |:-|-|' })
})

const EVERYTHING = lines(
  '# One',
  'two `three`',
  '1. a',
  '   - b',
  '',
  '2. c',
  '```sh',
  '# x',
  '',
  '```',
  '| a | b |',
  '|---|---|',
  ...Array.from({ length: 20 }, (_, row) => `| ${row} | x |`),
  '> q',
  '',
  '#tag and',
  '-not a list',
  '$$',
  'a',
  '',
  '$$',
  '<!-- c -->',
  '- d',
  '--e',
  '',
  'end',
)

// Fails when a block is settled too early, since a settled block is not read again when later
// letters would change it.
test('a text that grows letter by letter is cut as if it came at once', () => {
  const grow = createBlockReader()
  for (let length = 1; length <= EVERYTHING.length; length += 1) {
    const text = EVERYTHING.slice(0, length)
    expect(grow(text)).toEqual(read(text))
  }
})

test('a settled block stays the same object while the text grows', () => {
  const grow = createBlockReader()
  const [first] = grow('one\n\ntwo\n\nthr')
  // Of three blocks the last two are read again, so only the first must be the same object, hence
  // `toBe`.
  const [again] = grow('one\n\ntwo\n\nthree')
  expect(again).toBe(first)
})

// The new text does not begin with the old one, so no block may be kept.
test('a text that is replaced is read anew', () => {
  const reader = createBlockReader()
  reader('one\n\ntwo')
  expect(reader('three')).toEqual(read('three'))
})
