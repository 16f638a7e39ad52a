/*
 * Runs `lineDiff` on small texts and on one past its cell limit, and checks the hunks and the
 * count.
 */
import { expect, test } from 'vitest'
import { lineDiff } from './line-diff'

const lines = (...all: readonly string[]) => all.join('\n')

test.each<[string, string, string, readonly (readonly number[])[], number]>([
  ['the same', lines('a', 'b'), lines('a', 'b'), [], 0],
  ['two more at the end', lines('a'), lines('a', 'b', 'c'), [[1, 0, 1, 2]], 2],
  ['one less in the middle', lines('a', 'b', 'c'), lines('a', 'c'), [[1, 1, 1, 0]], 1],
  [
    'two places',
    lines('a', 'b', 'c', 'd'),
    lines('A', 'b', 'c', 'D', 'e'),
    [
      [0, 0, 0, 0],
      [3, 3, 3, 4],
    ],
    3,
  ],
  [
    'a line that moved',
    lines('a', 'b'),
    lines('b', 'a'),
    [
      [0, 0, 0, -1],
      [2, 1, 1, 1],
    ],
    2,
  ],
  ['nothing before', '', lines('a', 'b'), [[0, 0, 0, 1]], 2],
])('%s', (_, before, after, hunks, count) => {
  const diff = lineDiff(before, after)
  // The numbers stand in the order the hunk is built: before start, before end, after start, after
  // end.
  expect(diff.hunks.map((hunk) => Object.values(hunk))).toEqual(hunks)
  // A hunk counts by its longer side: in "two places" one line for the first and two for the
  // second make 3.
  expect(diff.count).toBe(count)
})

test('too much between the first and the last change is one change', () => {
  // 3000 by 3000 lines are 9 million cells, more than the 4 million that are compared line by
  // line.
  const many = (mark: string) => Array.from({ length: 3000 }, (_, at) => `${mark}${at}`)
  const diff = lineDiff(lines('head', ...many('a')), lines('head', ...many('b')))
  expect(diff.hunks).toEqual([{ beforeStart: 1, beforeEnd: 3000, afterStart: 1, afterEnd: 3000 }])
})
