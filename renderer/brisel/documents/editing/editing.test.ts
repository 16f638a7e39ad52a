/*
 * Checks the edits that keys, typed markers, menus and pasting ask for, without a page to make
 * them in. The functions take blocks, often with the text as it stands in the field at that
 * moment, and answer with operations, a place for the focus, or null where there is nothing to do.
 * Expectations with toMatchObject leave open what they do not name, such as the ids of new blocks,
 * while toEqual fixes the whole answer.
 */
import { describe, expect, test } from 'vitest'
import type { DocBlock } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import {
  indentBy,
  mergeBackward,
  mergeForward,
  pasteAsBlocks,
  splitBlockAtCaret,
} from './block-keys'
import { formatForKey, matchMarkdownShortcut } from './shortcuts'
import { insertObjectBlock, turnIntoSet } from './turn-into'

/**
 * The extra fields are spread last, so a type among them has to win over paragraph; the heading,
 * list and task cases rest on that.
 */
const text = (id: string, source: string, more: object = {}) =>
  createBlock('paragraph', { id, text: source, ...more })
const update = (id: string, set: object) => ({ op: 'update', id, set })

describe('Enter', () => {
  test('at the end makes an empty paragraph, in the middle takes the rest along', () => {
    // The two strings are the text before and behind the caret. Nothing is behind it here, so the
    // new block is a plain paragraph and not a second heading.
    const whole = splitBlockAtCaret(text('a', 'One', { type: 'heading' }), 'One', '')
    expect(whole.ops).toMatchObject([
      update('a', { text: 'One' }),
      { op: 'insert', position: { after: 'a' }, blocks: [{ type: 'paragraph', text: '' }] },
    ])
    const item = text('a', 'One two', { type: 'bullet', indent: 2 })
    const { ops, focus } = splitBlockAtCaret(item, 'One', 'two')
    expect(ops[1]).toMatchObject({ blocks: [{ type: 'bullet', indent: 2, text: 'two' }] })
    expect(focus?.where).toBe('start')
  })

  test('at the start puts an empty block above', () => {
    // The single operation is the whole list: block a keeps its id and text, and the caret stays
    // in it.
    const { ops, focus } = splitBlockAtCaret(text('a', 'One'), '', 'One')
    expect(ops).toMatchObject([{ position: { before: 'a' }, blocks: [{ text: '' }] }])
    expect(focus).toEqual({ id: 'a', where: 'start' })
  })

  test('in an empty item leads out of the list', () => {
    const item = text('a', '', { type: 'bullet', indent: 1 })
    // One Enter undoes one step: depth 1 goes to 0 and is still a bullet, and only from depth 0
    // does the item become a paragraph.
    expect(splitBlockAtCaret(item, '', '').ops).toEqual([update('a', { indent: 0, text: '' })])
    const last = splitBlockAtCaret({ ...item, indent: 0 }, '', '')
    expect(last.ops).toEqual([update('a', { type: 'paragraph', text: '' })])
  })
})

describe('joining', () => {
  const table = createBlock('table', { id: 't' })
  test.each<[string, readonly DocBlock[], string, readonly unknown[] | undefined, unknown]>([
    [
      'two paragraphs, whose bold text becomes one',
      [text('a', 'x **b**'), text('b', '')],
      '**c**',
      [update('a', { text: 'x **bc**' }), { op: 'delete', target: ['b'] }],
      { id: 'a', where: 3 },
    ],
    [
      'a heading, which becomes a paragraph first',
      [text('a', 'One'), text('b', '', { type: 'heading' })],
      'Two',
      [update('b', { type: 'paragraph', text: 'Two' })],
      { id: 'b', where: 'start' },
    ],
    [
      'a nested item, which moves out first',
      [text('a', ''), text('b', '', { type: 'bullet', indent: 3 })],
      'Two',
      [update('b', { indent: 2, text: 'Two' })],
      { id: 'b', where: 'start' },
    ],
    ['text below a table', [text('a', ''), table, text('b', '')], 'Two', undefined, undefined],
    [
      'an empty line below a table',
      [text('a', 'One'), table, text('b', '')],
      '',
      [{ op: 'delete', target: ['b'] }],
      { id: 'a', where: 'end' },
    ],
    ['the first paragraph', [text('b', '')], 'Two', undefined, undefined],
  ])('%s', (_name, blocks, current, ops, focus) => {
    // The caret's block is the last of each row. Its stored text is empty and the live text comes
    // in as current, so an answer built from the stored one would fail. In the first row the bold
    // marks fuse, and the caret lands at 3, counted in the visible “x b” and not in the source.
    const result = mergeBackward(blocks, blocks.length - 1, current)
    // An undefined in the table stands for no result at all, as for text right below a table.
    expect(result?.ops).toEqual(ops)
    expect(result?.focus).toEqual(focus)
  })

  test('Delete at the end takes the next text in, whatever kind it was', () => {
    const blocks = [text('a', '', { type: 'heading' }), text('b', 'two', { type: 'bullet' }), table]
    // Only the text of a is set, so it stays a heading, and the bullet of b is lost with its
    // block.
    expect(mergeForward(blocks, 0, 'One ')?.ops).toEqual([
      update('a', { text: 'One two' }),
      { op: 'delete', target: ['b'] },
    ])
    expect(mergeForward(blocks, 1, 'two')).toBeNull()
  })
})

test('items go no deeper than four levels', () => {
  const item = text('a', 'x', { type: 'task', indent: 4 })
  // Depth runs from 0 to 4, and a step past either end gives null. A step that is made also writes
  // the current text.
  expect(indentBy(item, 1, 'x')).toBeNull()
  expect(indentBy(item, -1, 'y')).toEqual([update('a', { indent: 3, text: 'y' })])
  expect(indentBy({ ...item, indent: 0 }, -1, 'x')).toBeNull()
})

// The columns are the text as read, its source, the kind, the marker's length in the read text,
// and the source left over. For “* x” the length is 2, although the escaped marker takes 3
// characters in the source.
test.each([
  ['# Title', '# Title', { type: 'heading', level: 1 }, 2, 'Title'],
  ['###\u00a0x', '### x', { type: 'heading', level: 3 }, 4, 'x'],
  ['* x', '\\* x', { type: 'bullet' }, 2, 'x'],
  ['1) x', '1) x', { type: 'numbered' }, 3, 'x'],
  ['[] **x**', '[] **x**', { type: 'task', done: false }, 3, '**x**'],
  ['[X] ', '[X] ', { type: 'task', done: true }, 4, ''],
])('typing “%s”', (plain, source, kind, length, rest) => {
  expect(matchMarkdownShortcut(plain, source)).toEqual({ kind, length, text: rest })
})

test('a marker within a line is text', () => {
  // In turn: not at the start, no space, a number other than 1, and four hashes where three are
  // the most.
  for (const plain of ['a # b', '#b', '2. x', '####  x']) {
    expect(matchMarkdownShortcut(plain, plain)).toBeNull()
  }
})

test('turning into another kind keeps the depth between lists alone', () => {
  const item = text('a', 'x', { type: 'numbered', indent: 2 })
  expect(turnIntoSet(item, { type: 'task' })).toEqual({ type: 'task', done: false, indent: 2 })
  expect(turnIntoSet(item, { type: 'paragraph' }, 'y')).toEqual({ type: 'paragraph', text: 'y' })
  expect(turnIntoSet(item, { type: 'callout' })).toEqual({ type: 'callout', tone: 'info' })
})

test('a rule stands above the line that it was typed in', () => {
  const { ops, write } = insertObjectBlock(text('a', '---'), 'divider')
  expect(ops).toMatchObject([
    { op: 'insert', position: { before: 'a' }, blocks: [{ type: 'divider' }] },
    update('a', { text: '' }),
  ])
  expect(write).toEqual({ id: 'a', text: '' })
})

test('only several lines are pasted as blocks', () => {
  const block = text('a', '')
  expect(pasteAsBlocks(block, 'one\n\n', true)).toBeNull()
  // The last argument decides between replacing block a and standing after it.
  expect(pasteAsBlocks(block, 'one\n\ntwo', true)).toMatchObject([{ op: 'replace', target: 'a' }])
  expect(pasteAsBlocks(block, 'one\ntwo', false)).toMatchObject([{ position: { after: 'a' } }])
})

test('keys of formats', () => {
  const press = (key: string, held: object) =>
    formatForKey({ key, ctrlKey: false, metaKey: false, shiftKey: false, altKey: false, ...held })
  expect(press('b', { ctrlKey: true })).toBe('bold')
  expect(press('k', { metaKey: true })).toBe('link')
  // With Shift held the key arrives as a capital, so the lookup must not depend on case.
  expect(press('X', { ctrlKey: true, shiftKey: true })).toBe('strike')
  expect(press('B', { ctrlKey: true, shiftKey: true })).toBeNull()
  // AltGr on Windows reports Ctrl and Alt together, so this press may be a typed character.
  expect(press('b', { ctrlKey: true, altKey: true })).toBeNull()
  expect(press('b', {})).toBeNull()
})
