/*
 * Checks how `mergeSource` joins two edits of one text: changes that lie apart, changes of the
 * same place, a text too large to mix, and random edits of separate halves.
 */
import { expect, test } from 'vitest'
import { mergeSource } from './merge-source'

const LIST = '<ul><li>Rye</li><li>Wheat</li><li>Spelt</li></ul>'

// In the first case the opening tag and "Hi" are one piece that both changed, so their words are
// mixed. An emptied text is still one empty piece, hence the line break before "c". Where both
// replaced one word, both words stay, theirs first.
test.each([
  ['<p>Hi</p>', '<h2 class="a">Hi</h2>', '<p>Hi there</p>', '<h2 class="a">Hi there</h2>'],
  ['a\nb\nc', 'a\nc', 'a\nb\nc\nd', 'a\nc\nd'],
  ['a\nb', '', 'a\nb\nc', '\nc'],
  ['a\n\nb', 'a\nb', 'A\n\nb', 'A\nb'],
  ['hot tea', 'warm tea', 'cold tea', 'warm cold tea'],
  [
    LIST,
    LIST.replace('<li>Rye</li>', ''),
    LIST.replace('Spelt', 'Oat'),
    '<ul><li>Wheat</li><li>Oat</li></ul>',
  ],
])('%s | %s | %s', (from, theirs, mine, merged) => {
  expect(mergeSource(from, theirs, mine)).toBe(merged)
})

test.each([
  [
    'both add one at the same place',
    '- Milk\n- end',
    '- Milk\n- Tea\n- end',
    '- Milk\n- Rye\n- end',
  ],
  [
    'both take the same one away',
    '- Milk\n- Oats\n- Tea\n- end',
    '- Milk\n- Tea\n- end',
    '- Milk\n- Tea\n- Rye\n- end',
  ],
])('lines stay apart where %s', (_, from, theirs, mine) => {
  // Both additions meet in one group. Without a line end after each piece they would run together
  // as "- Tea- Rye".
  expect(mergeSource(from, theirs, mine)).toBe('- Milk\n- Tea\n- Rye\n- end')
})

test('in a long page both find their places', () => {
  const cells = Array.from({ length: 3000 }, (_, at) => `<td>Cell ${at} of the table</td>`)
  const page = (changes: Readonly<Record<number, string>>) =>
    cells.map((cell, at) => changes[at] ?? cell).join('')
  // The changed cells lie far apart, so each change is taken over whole and no words are mixed.
  const [theirs, mine] = [{ 3: '<td>x</td>', 1400: '' }, { 700: '<td>y</td>' }]
  const merged = mergeSource(page({}), page(theirs), page(mine))
  expect(merged === page({ ...theirs, ...mine })).toBe(true)
  // One piece of 18,000 characters on each side makes a product of about 324 million, past the 40
  // million that may be compared.
  expect(mergeSource('x '.repeat(9000), 'y '.repeat(9000), 'z '.repeat(9000))).toBeNull()
})

test('whatever each does in a half of its own is there afterwards', () => {
  // A fixed seed gives the same 300 rounds in each run, so a failure can be repeated.
  let seed = 7
  const below = (limit: number) => {
    seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648
    return Math.floor((seed / 2_147_483_648) * limit)
  }
  // With just four different texts, equal lines are frequent, which makes it harder to find what
  // belongs together.
  const lines = (count: number) => Array.from({ length: count }, () => `<p>${below(4)}</p>`)
  const rewritten = (half: readonly string[]) =>
    half.flatMap((line) => [[line], [line], [], [line, ...lines(1)], lines(1)][below(5)] ?? [])
  for (let round = 0; round < 300; round += 1) {
    const [top, bottom] = [lines(below(9)), lines(below(9))]
    const [theirs, mine] = [rewritten(top), rewritten(bottom)]
    // The two rules stay unchanged between the halves and keep an edit at the end of the top from
    // touching one at the start of the bottom.
    const join = (...halves: readonly (readonly string[])[]) =>
      [halves[0], ['<hr>', '<hr>'], halves[1]].flat().join('\n')
    const merged = mergeSource(join(top, bottom), join(theirs, bottom), join(top, mine))
    expect(merged).toBe(join(theirs, mine))
  }
})
