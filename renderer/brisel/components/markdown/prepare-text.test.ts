/*
 * Checks each mend of a text by its exact output, one group of cases for each function. Every
 * group also holds input that must come back unchanged, since a mend that reaches too far would
 * alter code or amounts of money. The functions take a string and return one, so the cases share
 * no state and their order does not matter.
 */
import { describe, expect, test } from 'vitest'
import {
  dedentUserText,
  fenceInlineCodeRuns,
  isolateFormFences,
  normalizeMathDelimiters,
} from './prepare-text'

const lines = (...all: readonly string[]): string => all.join('\n')

// The smallest indentation among lines with visible text counts: 4 and 6 blanks give 4, so the
// second line keeps 2.
test.each([
  ['an indented message', '    one\n\n      two', 'one\n\n  two'],
  ['a message with one line at the edge', 'one\n    two', 'one\n    two'],
  ['blank lines alone', '  \n ', '  \n '],
])('takes the common indentation off %s', (_, text, dedented) => {
  expect(dedentUserText(text)).toBe(dedented)
})

describe('lines of inline code', () => {
  // A null as the third value means that the text must come back as it went in.
  test.each([
    ['three become a block', '`a`\n`b` \n`c`\nend', '```\na\nb\nc\n```\nend'],
    ['two stay', '`a`\n`b`', '`a`\n`b`'],
    ['within a fence they stay', '```markdown\n`a`\n`b`\n`c`\n```', null],
    ['within a fence that is still open they stay', '~~~\n`a`\n`b`\n`c`', null],
    [
      'after a fence they become one',
      '```\nx\n```\n`a`\n`b`\n`c`',
      '```\nx\n```\n```\na\nb\nc\n```',
    ],
  ])('%s', (_, text, fenced) => {
    expect(fenceInlineCodeRuns(text)).toBe(fenced ?? text)
  })
})

// Blank lines are added only on a side where the form touches other text. A line's end that is
// already there is enough.
test('gives a form that is glued to its sentence a place of its own', () => {
  const form = '```data-vault-form\n{"a": 1}\n```'
  expect(isolateFormFences(`Fill this in:${form}Thanks`)).toBe(`Fill this in:\n\n${form}\n\nThanks`)
  expect(isolateFormFences(`Here:\n${form}\n`)).toBe(`Here:\n${form}\n`)
})

describe('math', () => {
  // The two line ends put around a block add to those of the text, hence three in a row. In a list
  // the blanks before the formula are repeated on each of its lines, which keeps it within the
  // item.
  test.each([
    ['a letter between dollars', 'so $x + y$ holds', 'so $$x + y$$ holds'],
    ['parentheses', 'so \\( a < b \\) holds', 'so $$a < b$$ holds'],
    ['brackets within a line', 'so \\[ a \\] holds', 'so $$a$$ holds'],
    ['brackets on lines of their own', 'so\n\\[\na\n\\]\nholds', 'so\n\n\n$$\na\n$$\n\n\nholds'],
    ['brackets in a list', '- so\n  \\[ a \\]', '- so\n  \n\n  $$\n  a\n  $$\n\n'],
    ['a formula alone on its line', '$$a = b$$', '\n\n$$\na = b\n$$\n\n'],
    ['a formula over lines', '$$a\n= b$$', '\n\n$$\na\n= b\n$$\n\n'],
  ])('is marked: %s', (_, text, marked) => {
    expect(normalizeMathDelimiters(text)).toBe(marked)
  })

  // Code that is still open counts as code up to the end of the text.
  test.each([
    ['amounts of money', 'from $5 to $10, or $5,000 and $6'],
    ['escaped dollars', 'from \\$a to \\$b'],
    ['a path in inline code', 'set `$HOME/bin:$PATH` first'],
    ['a path in double ticks', 'set `` a`$HOME/bin:$PATH `` first'],
    ['a path in a fence', lines('```sh', 'export PATH=$HOME/bin:$PATH', '```')],
    ['a path in a fence of a list', lines('- ```sh', '  PATH=$HOME/bin:$PATH', '  ```')],
    ['a path in a fence that is still open', lines('```sh', 'export PATH=$HOME/bin:$PATH', '')],
    ['a path in inline code that is still open', 'set `$HOME/bin:$PATH'],
    ['an array in tildes', lines('~~~sh', 'echo \\[ $a$b \\]', '~~~')],
    ['a mark that is still open', 'so \\( a + b'],
  ])('is not seen in %s', (_, text) => {
    expect(normalizeMathDelimiters(text)).toBe(text)
  })

  test('is still seen after code', () => {
    const code = lines('```sh', 'echo $a$b', '```')
    expect(normalizeMathDelimiters(`${code}\nso $x$`)).toBe(`${code}\nso $$x$$`)
  })
})
