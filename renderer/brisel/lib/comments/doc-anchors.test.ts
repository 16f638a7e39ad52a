import { expect, test } from 'vitest'
import type { DocRecord } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import {
  commentedBlockIds,
  docAnchorMap,
  docAnchorStates,
  docBlockAnchor,
  resolveDocAnchor,
} from './doc-anchors'
import { readThread } from './thread'

const tab = (id: string, ...ids: readonly string[]) => ({
  id,
  title: id,
  blocks: ids.map((one) => createBlock('paragraph', { id: one, text: one })),
})
const doc: DocRecord = { title: 'Notes', rev: 1, tabs: [tab('t1', 'a', 'b'), tab('t2', 'c')] }

test('a place is found in its tab, in order, and wherever its blocks went', () => {
  const anchor = docBlockAnchor('t1', ['b', 'a'], 'two\n words')
  expect(anchor).toBe(
    '{"type":"doc-block","tab":"t1","blocks":["b","a"],"css":"#blk-b, #blk-a","quote":"two words"}',
  )
  expect(resolveDocAnchor(doc, anchor)).toEqual({
    tabId: 't1',
    blockIds: ['a', 'b'],
    quote: 'two words',
  })
  expect(resolveDocAnchor(doc, docBlockAnchor('t1', ['c']))?.tabId).toBe('t2')
  expect(resolveDocAnchor(doc, '#blk-b > p')?.blockIds).toEqual(['b'])
})

test.each([
  ['a long quote', ['a'], 'word '.repeat(900)],
  ['many blocks', Array.from({ length: 40 }, (_, at) => `block-${at}-${'x'.repeat(50)}`), 'words'],
  ['blocks without end', ['x'.repeat(1500), 'y'.repeat(1500)], 'words'],
])('no place is longer than the server takes: %s', (_, ids, quote) => {
  const anchor = docBlockAnchor('t1', ids, quote)
  expect(anchor.length).toBeLessThanOrEqual(2000)
  expect(JSON.parse(anchor).blocks[0]).toBe(ids[0])
})

test('comments tell what they are about, and what became of it', () => {
  const thread = (id: string, selector: string, status = 'open') =>
    readThread({ id, selector, status })
  const threads = [
    thread('1', docBlockAnchor('t1', ['a'])),
    thread('2', docBlockAnchor('t1', ['b']), 'resolved'),
    thread('3', docBlockAnchor('t1', ['gone'])),
    thread('4', 'p:nth-child(2)'),
    thread('5', ''),
  ]
  const anchors = docAnchorMap(doc, threads)
  expect([...anchors.keys()]).toEqual(['1', '2'])
  expect(docAnchorStates(threads, anchors)).toEqual({ 3: 'orphan', 4: 'hidden' })
  expect([...commentedBlockIds(threads, anchors)]).toEqual(['a'])
})
