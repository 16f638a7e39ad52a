/*
 * Checks three functions without rendering anything: the words after a deletion, the formats
 * offered for export, and the address of a picture in a draft. The deletion cases share one record
 * and compare whole English sentences.
 */
import { expect, test } from 'vitest'
import type { DocRecord } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { resolveDraftImage } from '../../components/artifact/draft-images'
import { deleteNoticeText } from './delete-notice'
import { docExportFormats } from './ExportMenu'
import '../../../lib/i18n/english'

/**
 * It has no rows, yet the case that deletes rows 1 and 2 expects a count of 2: the number comes
 * from the operation.
 */
const table = createBlock('table', {
  id: 'table',
  columns: [{ id: 'c', name: 'Reason', kind: 'text' }],
  rows: [],
})
/**
 * The divider lies in t2, while the deletion cases pass t1 as the current tab, so it is found only
 * through the tab of the operation.
 */
const doc: DocRecord = {
  title: 'Notes',
  rev: 1,
  tabs: [
    {
      id: 't1',
      title: 'Findings',
      blocks: [
        createBlock('paragraph', { id: 'empty', text: '' }),
        createBlock('paragraph', { id: 'text', text: 'Words' }),
        table,
      ],
    },
    { id: 't2', title: 'Raw', blocks: [createBlock('divider', { id: 'line' })] },
  ],
}

test.each<readonly [string, readonly DocOp[], string | null]>([
  ['nothing was lost', [{ op: 'delete', target: ['empty'] }], null],
  ['a text', [{ op: 'delete', target: ['text', 'empty'] }], 'Deleted 2 blocks'],
  ['in another tab', [{ op: 'delete', target: ['line'], tab: 't2' }], 'Deleted a block'],
  ['a tab', [{ op: 'delete_tab', tab: 't2' }], 'Deleted the tab “Raw”'],
  ['an unknown tab', [{ op: 'delete_tab', tab: 't9' }], null],
  ['a column', [{ op: 'delete_column', table: 'table', col: 'c' }], 'Deleted the column “Reason”'],
  ['rows', [{ op: 'delete_rows', table: 'table', rows: ['1', '2'] }], 'Deleted 2 rows'],
  [
    'a part of a larger change',
    [
      { op: 'delete', target: ['text'] },
      { op: 'update', id: 'empty', set: { text: 'Words' } },
    ],
    null,
  ],
])('what a notice says of deleting: %s', (_, ops, text) => {
  expect(deleteNoticeText(doc, ops, 't1')).toBe(text)
})

test('a document is saved in the forms that the server can write, in our order', () => {
  // A format that is not in our list, like odt, is dropped; undefined stands for a server that
  // does not say, and leaves all four.
  expect(docExportFormats(['md', 'pdf', 'odt'])).toEqual(['pdf', 'md'])
  expect(docExportFormats(undefined)).toEqual(['docx', 'pdf', 'md', 'html'])
})

const draft = '/api/v1/artifacts/drafts/p/0a/note.cdoc.json'
const origin = 'http://127.0.0.1:8484'
/**
 * The path of the draft without its file name, which relative pictures are resolved against.
 */
const folder = `${origin}/api/v1/artifacts/drafts/p/0a`

// The fragment goes and the space is encoded. The draft itself, a way out of its folder, plain or
// percent-encoded, another origin, a path from the root and a blank all give null.
test.each([
  ['image-1.png', `${folder}/image-1.png`],
  ['pictures/a b.png#top', `${folder}/pictures/a%20b.png`],
  ['note.cdoc.json', null],
  ['../0b/secret.png', null],
  ['..%2f0b%2fsecret.png', null],
  ['https://example.com/a.png', null],
  ['/api/v1/settings', null],
  [' ', null],
])('a picture %s of a document lies at %s', (src, address) => {
  expect(resolveDraftImage(src, draft, origin)).toBe(address)
})
