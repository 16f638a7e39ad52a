/*
 * Checks which unfinished table heads are held back from a growing text, and which texts with bars
 * pass.
 */
import { expect, test } from 'vitest'
import { withoutOpeningTable } from './steady-text'

test.each([
  ['holds the head of a table back', 'One\n\n| a | b', 'One\n\n'],
  ['and the line under it', 'One\n\n| a | b |\n|---|-', 'One\n\n'],
  ['until that is whole', 'One\n\n| a | b |\n|---|---|\n', null],
  ['keeps its rows', '| a | b |\n|---|---|\n| 1', null],
  ['keeps a row that heads no table', '| a\n\nOne', null],
  ['keeps sentences', 'One | two', null],
])('%s', (_, text, shown) => {
  // Null in a row means that the text comes back unchanged.
  expect(withoutOpeningTable(text)).toBe(shown ?? text)
})
