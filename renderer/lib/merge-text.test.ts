/*
 * Checks how two edits of one text are joined, and where a selection lands after an edit. Tables
 * give exact results for small cases, while the loops build larger edits from seeded numbers, so a
 * failure returns with the same input. The loops take their expectations from the word lists, not
 * from the merge.
 */
import { expect, test } from 'vitest'
import { mergeText, movedSelection } from './merge-text'

// Columns are before, theirs, mine, merged. "quick" only grew at its end, so "ly" and "er" are
// both added there; "hot" was replaced twice, so a space parts "warm" and "cold".
test.each([
  ['The price rose.', 'The price fell.', 'The price rose in June.', 'The price fell in June.'],
  ['a b c', 'a c', 'a b c d', 'a c d'],
  ['', 'one', 'two', 'onetwo'],
  ['Seats cost more.', 'Seats cost more!', 'Seats cost more!', 'Seats cost more!'],
  ['one two', 'one TWO', 'one two three', 'one TWO three'],
  ['one two three', 'one two three', '', ''],
  ['one two', 'one new two', '', 'new '],
  ['hot tea', 'warm tea', 'cold tea', 'warm cold tea'],
  ['quick', 'quickly', 'quicker', 'quicklyer'],
  [
    'We write to them.',
    'We write to all 31 of them soon.',
    'We wrote to them.',
    'We wrote to all 31 of them soon.',
  ],
  ['In grams.', 'In grams.\nOn steel.', 'In grams. No cups.', 'In grams. No cups.\nOn steel.'],
  // Both took the same line away.
  ['Milk\nEggs\nRye', 'Milk\nRye', 'Tea\nMilk\nRye', 'Tea\nMilk\nRye'],
  ['Tea.\nMilk.\nEggs.', 'Tea.\nEggs.', 'Tea.\nEggs.\nRye.', 'Tea.\nEggs.\nRye.'],
  ['日本語', '日本語です', '私の日本語', '私の日本語です'],
])('%s | %s | %s', (before, theirs, mine, merged) => {
  expect(mergeText(before, theirs, mine)).toBe(merged)
})

/** The same row of numbers in every run. */
function dice(): (limit: number) => number {
  let seed = 3
  return (limit) => {
    seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648
    // The seed stays below 2147483648, so the result runs from 0 to limit - 1.
    return Math.floor((seed / 2_147_483_648) * limit)
  }
}

test('nothing that either wrote is lost, and neither brings back what the other deleted', () => {
  const below = dice()
  const ALPHABET = 'abcdefghijkl'
  // The prefixes w, t and m are not in the alphabet, so words that run together can't look like
  // another one in the substring check below.
  const words = (count: number, name: string) =>
    Array.from({ length: count }, (_, at) => `${name}${ALPHABET[at]}`)
  for (let round = 0; round < 500; round += 1) {
    const before = words(below(12), 'w')
    const changed = (name: string) => {
      const kept = before.filter(() => below(4) > 0)
      for (const word of words(below(3), name)) kept.splice(below(kept.length + 1), 0, word)
      return kept
    }
    const [theirs, mine] = [changed('t'), changed('m')]
    const merged = mergeText(before.join(' '), theirs.join(' '), mine.join(' '))
    // An old word survives only if both hands kept it; a new one must survive.
    const isKept = (word: string) =>
      before.includes(word) ? theirs.includes(word) && mine.includes(word) : true
    for (const word of new Set([...before, ...theirs, ...mine])) {
      expect(merged.includes(word), `${word} in ${merged}`).toBe(isKept(word))
    }
  }
})

test.each([
  ['sentences', '.'],
  ['one long line', ''],
])(
  'in a long text of %s, changes in different places all come out, and nothing twice',
  (_, end) => {
    const below = dice()
    for (let round = 0; round < 20; round += 1) {
      // At least 1100 words and the spaces between them make 2199 pieces, whose square passes the
      // 4,000,000 pairs compared directly, unless shared ends shorten the texts enough.
      const before = Array.from(
        { length: 1100 + below(2000) },
        () => `w${below(300)}${below(9) === 0 ? end : ''}`,
      )
      const [theirs, mine, both] = [[...before], [...before], [...before]]
      // Changes lie at least nine words apart, so the two hands never edit neighbouring words and
      // one exact result can be expected.
      for (let at = below(9); at < before.length; at += 9 + below(300)) {
        const hand = below(2) === 0 ? theirs : mine
        const now = ['', `new${at}`, `${before[at]} and${at} more`][below(3)] ?? ''
        hand[at] = now
        both[at] = now
      }
      // Dropping emptied words before joining leaves no double space where one was deleted.
      const [from, one, other, all] = [before, theirs, mine, both].map((words) =>
        words.filter((word) => word !== '').join(' '),
      )
      expect(mergeText(from ?? '', one ?? '', other ?? '')).toBe(all)
    }
  },
)

/** Both texts hold a sign at each end of what is selected, or one at the caret. */
test.each([
  ['The price| rose. It fell.', 'In June, the price| rose. It went up.'],
  ['The price|', 'The price| rose.'],
  ['The |price| rose.', 'The new |price| rose.'],
  ['Bread| and tea', 'Rolls| and tea'],
  ['One. Two|. Three.', 'One. |Three.'],
])('%s becomes %s', (from, to) => {
  const [before, after] = [from, to].map((text) => text.replaceAll('|', ''))
  const endsOf = (text: string) => [text.indexOf('|'), text.lastIndexOf('|')] as const
  const [start, end] = endsOf(from)
  // The first sign pushes the second one place on: signs at 4 and 10 mean a selection from 4 to 9.
  // A lone sign gives both ends the same place.
  const selected = [start, Math.max(start, end - 1)] as const
  const [newStart, newEnd] = endsOf(to)
  const wanted = [newStart, Math.max(newStart, newEnd - 1)]
  expect(movedSelection(before ?? '', after ?? '', selected)).toEqual(wanted)
})
