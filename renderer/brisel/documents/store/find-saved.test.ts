/*
 * Checks how `findSaved` tells whether a batch with a lost answer is already in the server's
 * document. Each case gives one operation, the document as it is now, and the expected answer; the
 * batch was sent onto revision 1 each time.
 */
import { expect, test } from 'vitest'
import type { DocRecord } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import type { Batch } from './batch'
import { findSaved } from './find-saved'

const table = createBlock<'table'>('table', { id: 'b_table' })
const blocks = [createBlock('paragraph', { id: 'b_1', text: 'Bread and salt' }), table]
const onto: DocRecord = { title: 'Notes', rev: 1, tabs: [{ id: 't', title: 'Notes', blocks }] }

const withBlocks = (...now: DocRecord['tabs'][number]['blocks']): DocRecord => ({
  ...onto,
  rev: 3,
  tabs: [{ id: 't', title: 'Notes', blocks: now }],
})

const column = { id: 'c_new', name: 'Price', kind: 'text' } as const
/**
 * The operation carries only markdown, with no ids to look for, so these blocks have to be known
 * by their content.
 */
const pasted = ['Bread', 'Salt **2 g**'].map((text) => createBlock('bullet', { text }))
const paste = { op: 'insert', position: 'end', markdown: '- Bread\n- Salt **2 g**' } as const

// Half a paste does not count: with only the second bullet there, the answer is false. Nor does a
// tab titled Notes that stood there before the batch was sent.
test.each<[string, DocOp, DocRecord, boolean]>([
  ['a paste', paste, withBlocks(...blocks, ...pasted), true],
  ['a paste that never arrived', paste, withBlocks(...blocks, ...pasted.slice(1)), false],
  [
    'a new column',
    { op: 'add_column', table: table.id, name: 'Price' },
    withBlocks({ ...table, columns: [...table.columns, column] }),
    true,
  ],
  [
    'a new tab',
    { op: 'add_tab', title: 'Prices' },
    { ...onto, rev: 2, tabs: [...onto.tabs, { id: 't_2', title: 'Prices', blocks: [] }] },
    true,
  ],
  ['a new tab that never arrived', { op: 'add_tab', title: 'Notes' }, onto, false],
])('%s whose answer was lost is not done twice', async (_name, op, base, isSaved) => {
  const steps = [{ op }]
  const batch: Batch = {
    steps,
    fitted: steps,
    madeIn: onto,
    tab: null,
    kind: 'edit',
    settle: () => undefined,
    isUnsure: true,
    sent: { steps, onto },
    failures: 0,
  }
  // Loading an older version fails here, so the answer has to come from the batch and the present
  // document alone.
  const found = await findSaved(batch, base, () => Promise.reject(new Error('No such version')))
  expect(found.isSaved).toBe(isSaved)
})
