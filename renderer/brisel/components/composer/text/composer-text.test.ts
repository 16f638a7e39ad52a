/*
 * Checks how a message's text is cut into marked segments, what a key does at a caret, and when a
 * slash opens the menu. The cases are tables of plain strings: kinds of segments are written in
 * brackets, and the caret as a bar. Two small helpers translate between that notation and the
 * functions' real input and results. No page is needed, because the functions under test take only
 * text, offsets and plain objects.
 */
import { describe, expect, test } from 'vitest'
import { actionOfKey } from './composer-keys'
import { segmentLines, splitComposerSegments } from './composer-text'
import { slashQueryAt } from './slash-menu'

const skills = new Set(['report', 'weekly-mail'])
/**
 * Plain text stays bare and other segments become `[kind:text]`, so a wrong cut shows in the
 * compared string.
 */
const marked = (text: string): string =>
  splitComposerSegments(text, skills)
    .map((segment) =>
      segment.kind === 'plain' ? segment.text : `[${segment.kind}:${segment.text}]`,
    )
    .join('')

test.each([
  ['nothing', '', ''],
  ['plain words', 'just words', 'just words'],
  ['code in a line', 'run `ls -a` now', 'run [inline-code:`ls -a`] now'],
  [
    'a block',
    'a\n```js\nb\n```\nc',
    'a\n[fence-marker:```js][fence-body:\nb\n][fence-marker:```]\nc',
  ],
  ['an open block', '```js\n`b`', '[fence-marker:```js]\n[inline-code:`b`]'],
  [
    'a short fence inside',
    '````\n```\n````',
    '[fence-marker:````][fence-body:\n```\n][fence-marker:````]',
  ],
  ['an indented fence', ' ```\nb', ' ```\nb'],
  ['a skill', 'use /report and /other', 'use [slash-mention:/report] and /other'],
  ['a skill inside a word', 'a/report', 'a/report'],
  ['a longer name', '/weekly-mail.', '[slash-mention:/weekly-mail].'],
])('marks %s', (_, text, expected) => {
  expect(marked(text)).toBe(expected)
  // Joining the parts of each line, and the lines with breaks, must give the text back: no
  // character may be lost, doubled or moved to another line.
  const lines = segmentLines(splitComposerSegments(text, skills))
  expect(lines.map((line) => line.map((part) => part.text).join('')).join('\n')).toBe(text)
})

/** The text with its caret as a bar, before and after a key. Null: the message is sent. */
function after(key: string, before: string): string | null {
  // The bar's index is the caret once the bar is taken out. Each case needs one, and only the
  // first is removed.
  const caret = before.indexOf('|')
  const text = before.replace('|', '')
  const action = actionOfKey({ key }, text, caret)
  const show = (value: string, at: number) => `${value.slice(0, at)}|${value.slice(at)}`
  switch (action.kind) {
    case 'send':
      return null
    case 'usual':
      return 'as usual'
    case 'move':
      return show(text, action.caret)
    case 'insert':
      // The text goes in before the caret is shown, because the action's caret counts in the
      // lengthened text.
      return show(text.slice(0, action.at) + action.text + text.slice(action.at), action.caret)
  }
}

describe('the keys know blocks of code', () => {
  // Null stands for a message that is sent, and "as usual" for a key left to the field. The cases
  // with a bar in the result compare text and caret at once.
  test.each([
    ['Enter', 'a message|', null],
    ['Enter', '```python|', '```python\n|\n```'],
    ['Enter', '````|', '````\n|\n````'],
    ['Enter', '``` python|', null],
    ['Enter', '```js\na|\n```', 'as usual'],
    ['Enter', '```js\na\n```|', '```js\na\n|\n```'],
    // A second end would leave the rest of the block outside.
    ['Enter', '```js|\na\n```', '```js\n|\na\n```'],
    ['Enter', '```js\na\n```\nb|', null],
    ['Escape', '```\na|\n```', '```\na\n```\n|'],
    ['Escape', '```\na|\n```\nb', '```\na\n```\n|b'],
    ['Escape', 'a|', 'as usual'],
    ['ArrowDown', '```\na|\n```\nb', '```\na\n```\n|b'],
    ['ArrowDown', '```\na|\nb\n```', 'as usual'],
    ['ArrowUp', '```\nab\n```\n|c', '```\nab|\n```\nc'],
    ['ArrowUp', 'a\n|b', 'as usual'],
  ])('%s in %j', (key, before, expected) => expect(after(key, before)).toBe(expected))

  test('with a modifier, Enter sends or breaks the line everywhere', () => {
    // In the second text, offset 4 lies inside the block, where Enter alone would break the line.
    // In "a" it lies past the end, which does no harm: with these modifiers the answer comes
    // before the text is read.
    for (const text of ['a', '```\na\n```']) {
      expect(actionOfKey({ key: 'Enter', ctrlKey: true }, text, 4)).toEqual({ kind: 'send' })
      expect(actionOfKey({ key: 'Enter', metaKey: true }, text, 4)).toEqual({ kind: 'send' })
      expect(actionOfKey({ key: 'Enter', shiftKey: true }, text, 4)).toEqual({ kind: 'usual' })
    }
  })
})

// The caret stands at the end of each text. The query comes back in lower case and takes letters
// of any script; a slash behind a letter, or a space after the name, gives null.
test.each([
  ['/', { at: 0, query: '' }],
  ['say /Re', { at: 4, query: 're' }],
  ['/Über', { at: 0, query: 'über' }],
  ['/週次レポート', { at: 0, query: '週次レポート' }],
  ['and/or', null],
  ['/report ', null],
])('the menu opens for %j: %j', (text, expected) => {
  expect(slashQueryAt(text, text.length)).toEqual(expected)
})
