/*
 * Checks the insert menu, the slash state, the names and options of blocks and the placing of a
 * panel by calling plain functions, without drawing a page. The expected names are English, so
 * they change with the English texts.
 */
import { expect, test } from 'vitest'
import { createBlock } from '../../../../shared/documents/new-block'
import { placeFloating } from '../floating/place-floating'
import { blockLabel } from './block-label'
import { blockOptionsItems } from './block-options'
import { insertItemsFor } from './catalogue'
import { nextSlashState } from './slash'

const keysFor = (query: string, allowed = { canAsk: false }) =>
  insertItemsFor(query, allowed).map(({ key }) => key)

test('the insert menu finds by words, kinds and English names', () => {
  expect(keysFor('', { canAsk: true }).slice(-2)).toEqual(['divider', 'ask'])
  expect(keysFor('list')).toEqual(['bullet', 'numbered', 'task'])
  // The query is lowered first, and "ead" is found inside "heading", not only at the start of a
  // word.
  expect(keysFor('EAD')).toEqual(['heading1', 'heading2', 'heading3'])
  expect(keysFor('para')).toEqual(['paragraph'])
  expect(keysFor('xyz')).toEqual([])
})

test('a slash opens the menu, and a space closes it', () => {
  const open = nextSlashState(null, 'a', '/ta')
  expect(open).toMatchObject({ blockId: 'a', query: 'ta', index: 0 })
  // Text in block b leaves the menu under block a alone. `toBe` checks that the very same object
  // comes back, not an equal one.
  expect(nextSlashState(open, 'b', 'text')).toBe(open)
  expect(nextSlashState(open, 'a', '/ta b')).toBeNull()
  // The slash and 24 letters make 25 characters, one more than a query may have.
  expect(nextSlashState(null, 'a', `/${'x'.repeat(24)}`)).toBeNull()
  const button = { blockId: 'a', query: '', index: 0, fromButton: true }
  expect(nextSlashState(button, 'a', '')).toBe(button)
  // Opened by the button, the menu takes text without a slash as its query; a menu opened by
  // typing would close here.
  expect(nextSlashState(button, 'a', 'ch')).toMatchObject({ query: 'ch', fromButton: true })
  expect(nextSlashState(button, 'a', 'ch ')).toBeNull()
})

test('every block has a name', () => {
  const heading = createBlock('heading', { level: 3 })
  expect(blockLabel(heading)).toBe('Empty heading 3')
  // The marks for bold are gone, and the two spaces have become one.
  expect(blockLabel({ ...heading, text: '**Why**  now' })).toBe('Heading 3 “Why now”')
  expect(blockLabel(createBlock('chart'))).toBe('Chart “New chart”')
  const long = createBlock('paragraph', { text: 'x'.repeat(45) })
  // The cut leaves 40 characters in all: 39 letters and the ellipsis.
  expect(blockLabel(long)).toBe(`Paragraph “${'x'.repeat(39)}…”`)
  expect(blockLabel(createBlock('divider'))).toBe('Divider')
})

test('a block offers what can be done with it where it stands', () => {
  const blocks = [createBlock('callout'), createBlock('table'), createBlock('paragraph')]
  const keysAt = (index: number) =>
    blockOptionsItems(blocks, index, true).map((group) => group.map(({ key }) => key).join(' '))
  // The first block has nothing above it to move past, and the table below has no "turn", as it is
  // not a text block.
  expect(keysAt(0)).toEqual(['turn tone ask', 'dup down', 'del'])
  expect(keysAt(1)).toEqual(['ask', 'dup up down', 'del'])
  expect(keysAt(2)).toEqual(['turn ask', 'dup up', 'del'])
})

test('a panel stays in the window', () => {
  const window = { width: 1000, height: 600 }
  const anchor = { top: 100, bottom: 120, left: 900, width: 50 }
  const panel = { width: 300, height: 200 }
  // The top is 6 under the anchor's bottom, 120 + 6. At left 900 the panel would end at 1200, so
  // it is moved back to 1000 - 300 - 8 = 692.
  expect(placeFloating(anchor, panel, {}, window)).toEqual({ top: 126, left: 692 })
  // Above the anchor there is room for 100 and the panel needs 200, so the top is held at 8.
  expect(placeFloating(anchor, panel, { side: 'above' }, window).top).toBe(8)
  const centred = { ...anchor, left: 500 }
  // The anchor's middle is 500 + 25, and half the panel is 150, which gives 375.
  expect(placeFloating(centred, panel, { align: 'center' }, window).left).toBe(375)
})
