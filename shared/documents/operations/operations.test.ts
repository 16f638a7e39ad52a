/*
 * Runs batches against one shared document and checks what comes back: ids, fields, titles, or
 * null where a batch is refused. The fixture must stay unchanged, because the tests share it and
 * some compare its objects by identity. Besides applying, the tests ask whether a document shows a
 * batch already, and whether an undo would still spare what was written since. The last test
 * starts from readDocument, to bring in a column kind that is unknown here.
 */
import { describe, expect, test } from 'vitest'
import { blocksById, type DocRecord } from '../document'
import { createBlock } from '../new-block'
import { readDocument } from '../read-document'
import { opsAlreadyApplied } from './already-applied'
import { applyDocOps } from './applier'
import type { DocOp } from './operation'
import { undoEntryStillApplies } from './undo-guard'

const paragraph = (id: string, text = id) => createBlock('paragraph', { id, text })

/**
 * The date column holds 'soon' and the status column has no options, so the cell tests can show
 * that plain words stay and that a new option appears.
 */
const table = createBlock('table', {
  id: 't',
  columns: [
    { id: 'when', name: 'When', kind: 'date' },
    { id: 'state', name: 'State', kind: 'status', options: [] },
  ],
  rows: [
    { id: 'r1', cells: { when: '', state: '' } },
    { id: 'r2', cells: { when: 'soon', state: '' } },
  ],
})

/**
 * Tab 'one' comes first, so operations without a tab work on it. Block b has an indent and a done
 * mark for a change of type to take away.
 */
const document: DocRecord = {
  title: 'Plan',
  rev: 1,
  tabs: [
    {
      id: 'one',
      title: 'One',
      blocks: [
        paragraph('a'),
        createBlock('task', { id: 'b', text: 'b', indent: 3, done: true }),
        paragraph('c'),
        table,
      ],
    },
    { id: 'two', title: 'Two', blocks: [paragraph('z')] },
  ],
}
/**
 * The tab's title differs from 'Plan' by a space and its case, which still counts as the same name
 * when the document is renamed.
 */
const single: DocRecord = { ...document, tabs: [{ id: 'one', title: ' plan', blocks: [] }] }

const apply = (...ops: readonly DocOp[]) => applyDocOps(document, ops)
/**
 * Reads the first tab only, whichever tab the operation names; a refused batch gives undefined.
 */
const idsAfter = (...ops: readonly DocOp[]) =>
  apply(...ops)
    ?.tabs[0]?.blocks.map(({ id }) => id)
    .join(' ')
const blockAfter = (id: string, ...ops: readonly DocOp[]) => {
  const after = apply(...ops)
  return after && blocksById(after).get(id)
}

test('one operation that does not fit refuses the whole batch', () => {
  // The first operation fits, so a copy taken beforehand shows that its change did not leak into
  // the given document.
  const before = structuredClone(document)
  expect(
    apply({ op: 'update', id: 'a', set: { text: 'new' } }, { op: 'delete', target: ['gone'] }),
  ).toBeNull()
  expect(document).toEqual(before)
})

describe('update', () => {
  // Level 0 is falsy and becomes the usual 2, whereas 7 is clamped to 3 and indent 9 to 4. An id
  // in the set is overruled by the block's own.
  test.each([
    ['b', { type: 'heading' }, { level: 2 }],
    ['a', { type: 'heading', level: 7 }, { level: 3 }],
    ['a', { type: 'heading', level: 0 }, { level: 2 }],
    ['a', { type: 'callout' }, { tone: 'info' }],
    ['a', { type: 'bullet', indent: 9 }, { indent: 4 }],
    ['a', { id: 'other' }, { id: 'a' }],
  ])('%s with %o', (id, set, expected) => {
    expect(blockAfter(id, { op: 'update', id, set })).toMatchObject({ ...expected, by: 'user' })
  })

  // toMatchObject passes over extra fields, so leftovers need a check of their own.
  test('takes away the fields of the former type', () => {
    const heading = blockAfter('b', { op: 'update', id: 'b', set: { type: 'heading' } })
    expect(heading).not.toHaveProperty('indent')
    expect(heading).not.toHaveProperty('done')
  })

  test('leaves every other block the very same', () => {
    const after = apply({ op: 'update', id: 'a', set: { text: 'new' } })
    expect(after?.tabs[0]?.blocks[2]).toBe(document.tabs[0]?.blocks[2])
    expect(after?.tabs[1]).toBe(document.tabs[1])
  })
})

describe('blocks', () => {
  // Moving c and a to the end gives 'b t a c', because moved blocks keep the order of the tab.
  // Moving a after itself is refused, as a is out of the list when the anchor is sought. Deleting
  // z leaves these ids alone, for it lies in the other tab.
  test.each<[string, DocOp, string | undefined]>([
    ['at the start', { op: 'insert', position: 'start', blocks: [paragraph('x')] }, 'x a b c t'],
    [
      'after another',
      { op: 'insert', position: { after: 'b' }, blocks: [paragraph('x'), paragraph('y')] },
      'a b x y c t',
    ],
    ['known already', { op: 'insert', position: 'end', blocks: [paragraph('a')] }, 'a b c t'],
    [
      'after none',
      { op: 'insert', position: { after: 'gone' }, blocks: [paragraph('x')] },
      undefined,
    ],
    ['moved', { op: 'move', ids: ['c', 'a'], position: 'end' }, 'b t a c'],
    ['moved to itself', { op: 'move', ids: ['a', 'c'], position: { after: 'a' } }, undefined],
    ['deleted', { op: 'delete', target: ['b', 'a'] }, 'c t'],
    ['of another tab', { op: 'delete', target: ['z'], tab: 'two' }, 'a b c t'],
    ['of no tab', { op: 'delete', target: ['a'], tab: 'gone' }, undefined],
  ])('%s', (_name, op, ids) => expect(idsAfter(op)).toBe(ids))
})

describe('tables', () => {
  const cell = (row: string, col: string, value: string): DocOp => ({
    op: 'update_cell',
    table: 't',
    row,
    col,
    value,
  })
  const rowsAfter = (op: DocOp) => {
    const after = blockAfter('t', op)
    return after?.type === 'table' ? after.rows.map(({ id }) => id).join(' ') : null
  }

  test('a cell keeps a date as one, and offers a new status', () => {
    const after = blockAfter(
      't',
      cell('r1', 'when', '5 March 2025'),
      cell('r2', 'state', 'Blocked'),
    )
    expect(after).toMatchObject({
      columns: [{}, { options: [{ name: 'Blocked', tone: 'red' }] }],
      rows: [{ cells: { when: '2025-03-05' } }, { cells: { when: 'soon', state: 'Blocked' } }],
    })
    expect(apply(cell('r9', 'when', ''))).toBeNull()
  })

  test('rows count from 1', () => {
    // Index 1 turns into slot 0, and no index into slot 2, the length. An unknown r9 refuses the
    // whole deletion, so r1 stays as well.
    const rows = [{ id: 'r0', cells: {} }]
    expect(rowsAfter({ op: 'add_rows', table: 't', rows, index: 1 })).toBe('r0 r1 r2')
    expect(rowsAfter({ op: 'add_rows', table: 't', rows })).toBe('r1 r2 r0')
    expect(rowsAfter({ op: 'delete_rows', table: 't', rows: ['r1'] })).toBe('r2')
    expect(rowsAfter({ op: 'delete_rows', table: 't', rows: ['r1', 'r9'] })).toBeNull()
  })

  test('the last column stays', () => {
    // Removing 'state' alone leaves one column. In the full batch 'when' goes first, so 'state' is
    // then the last one and the batch is refused.
    const both: DocOp[] = ['when', 'state'].map((col) => ({ op: 'delete_column', table: 't', col }))
    expect(apply(...both.slice(1))).not.toBeNull()
    expect(apply(...both)).toBeNull()
  })
})

describe('tabs', () => {
  const titles = (given: DocRecord, op: DocOp) => {
    const after = applyDocOps(given, [op])
    return after && [after.title, ...after.tabs.map(({ title }) => title)].join()
  }
  // Moving 'one' to index 0 means the end, so it gives the same order as moving 'two' to index 1.
  test.each<[DocRecord, DocOp, string | null]>([
    [single, { op: 'rename_doc', title: 'New' }, 'New,New'],
    [document, { op: 'rename_doc', title: 'New' }, 'New,One,Two'],
    [document, { op: 'rename_tab', tab: 'two', title: 'New' }, 'Plan,One,New'],
    [document, { op: 'rename_tab', tab: 'gone', title: 'New' }, null],
    [document, { op: 'move_tab', tab: 'two', index: 1 }, 'Plan,Two,One'],
    [document, { op: 'move_tab', tab: 'one', index: 0 }, 'Plan,Two,One'],
    [document, { op: 'delete_tab', tab: 'one' }, 'Plan,Two'],
    [single, { op: 'delete_tab', tab: 'one' }, null],
  ])('%#', (given, op, expected) => expect(titles(given, op)).toBe(expected))
})

// The first update would leave the same words but mark the user as author, so the documents
// differ. Block z counts as inserted although it lies in the second tab, not in the one the insert
// is meant for.
test.each<[string, readonly DocOp[], boolean]>([
  ['words that another wrote', [{ op: 'update', id: 'a', set: { text: 'a' } }], false],
  ['a block that is there', [{ op: 'insert', position: 'end', blocks: [paragraph('z')] }], true],
  [
    'a row that is missing',
    [{ op: 'add_rows', table: 't', rows: [{ id: 'r9', cells: {} }] }],
    false,
  ],
  ['what only the server does', [{ op: 'sort_rows', table: 't', col: 'when' }], false],
  ['a block that is gone', [{ op: 'delete', target: ['gone'] }], true],
  ['a block that is not gone', [{ op: 'delete', target: ['a'] }], false],
  ['rows of a table that is gone', [{ op: 'delete_rows', table: 'gone', rows: ['r'] }], true],
])('whether a batch was applied: %s', (_name, ops, applied) => {
  expect(opsAlreadyApplied(document, ops)).toBe(applied)
})

test('an update was applied when it would change nothing', () => {
  const update: DocOp = { op: 'update', id: 'a', set: { text: 'new' } }
  // The first run sets the text and marks the block as the user's, so a second run finds both in
  // place.
  const after = applyDocOps(document, [update])
  expect(after && opsAlreadyApplied(after, [update])).toBe(true)
})

describe('taking back', () => {
  // Three edits made since: each stands in the way of an undo that would write over it, but not of
  // one beside it.
  const changed = applyDocOps(document, [
    { op: 'update', id: 'a', set: { text: 'by another' } },
    { op: 'update_cell', table: 't', row: 'r1', col: 'state', value: 'Done' },
    { op: 'rename_tab', tab: 'two', title: 'Other' },
  ]) as DocRecord

  // The first boolean is for the untouched document, the second for the changed one. Only what an
  // operation writes over is compared: setting the type of a still fits although its text changed,
  // and row r2 may go although r1 was edited. Inserting a is refused in both, since its id is
  // there.
  test.each<[DocOp, boolean, boolean]>([
    [{ op: 'delete', target: ['a'] }, true, false],
    [{ op: 'delete', target: ['c'] }, true, true],
    [{ op: 'update', id: 'a', set: { text: 'old' } }, true, false],
    [{ op: 'update', id: 'a', set: { type: 'quote' } }, true, true],
    [{ op: 'update_cell', table: 't', row: 'r1', col: 'state', value: '' }, true, false],
    [{ op: 'update_cell', table: 't', row: 'r1', col: 'when', value: '' }, true, true],
    [{ op: 'delete_rows', table: 't', rows: ['r1'] }, true, false],
    [{ op: 'delete_rows', table: 't', rows: ['r2'] }, true, true],
    [{ op: 'insert', position: 'end', blocks: [paragraph('a')] }, false, false],
    [{ op: 'insert', position: 'end', blocks: [paragraph('new')] }, true, true],
    [{ op: 'rename_tab', tab: 'two', title: 'x' }, true, false],
    [{ op: 'delete_tab', tab: 'two' }, true, true],
  ])('%o', (op, before, after) => {
    const entry = { ops: [op], after: document }
    expect(undoEntryStillApplies(document, entry)).toBe(before)
    expect(undoEntryStillApplies(changed, entry)).toBe(after)
  })
})

test('a column of a kind that only a newer version knows keeps it, and holds text', () => {
  // Plain objects inherit a property called 'constructor', so a bare lookup by kind would find a
  // function rather than nothing. The value has to stay as typed, down to its last space, although
  // it reads like a date.
  const columns = [{ id: 'c', name: 'Where', kind: 'constructor' }]
  const rows = [{ id: 'r', cells: {} }]
  const read = readDocument({
    tabs: [{ id: 'one', blocks: [{ id: 't', type: 'table', columns, rows }] }],
  })
  const typed = { op: 'update_cell', table: 't', row: 'r', col: 'c', value: '5 May 2025 ' } as const
  const after = read && applyDocOps(read, [typed])
  expect(after?.tabs[0]?.blocks[0]).toMatchObject({
    columns,
    rows: [{ id: 'r', cells: { c: '5 May 2025 ' } }],
  })
})
