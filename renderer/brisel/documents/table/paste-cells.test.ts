/*
 * Checks how copied text and HTML become a grid of cells, and how that grid becomes operations on
 * a table of two columns and two rows.
 */
import { expect, test } from 'vitest'
import type { DocTable } from '../../../../shared/documents/document'
import { copiedCells, pasteCells } from './paste-cells'

const table = {
  id: 't',
  type: 'table',
  columns: ['a', 'b'].map((id) => ({ id, name: id, kind: 'text' })),
  rows: [
    { id: 'r1', cells: { a: 'Rye', b: '1' } },
    { id: 'r2', cells: { a: 'Spelt' } },
  ],
} as unknown as DocTable

test('cells of a spreadsheet go into cells, and texts stay one', () => {
  expect(copiedCells('one\ntwo', '<p>one</p><p>two</p>')).toBeNull()
  expect(copiedCells('one\ntwo', '<table><tr><td>one<tr><td>two')).toEqual([['one'], ['two']])
  // A merged cell keeps its text in its first place and leaves empty cells in the others it
  // covers.
  const merged = '<table><tr><td rowspan=2>Plan<td colspan=2>May<tr><td>1<td>2</table>'
  expect(copiedCells('\nPlan\tMay\n1\t2', merged)).toEqual([
    ['Plan', 'May', ''],
    ['', '1', '2'],
  ])
  // Pasting starts in the last column, so 20 and kg join the first value there, and the quoted
  // line break becomes a space.
  const cells = copiedCells('"6\n""whole"""\t20\tkg\n8\t\n9\t1', '') ?? []
  const [first, second, added] = pasteCells(table, { row: 'r1', col: 'b' }, cells)
  expect(first).toMatchObject({ op: 'update_cell', row: 'r1', col: 'b', value: '6 "whole" 20 kg' })
  expect(second).toMatchObject({ row: 'r2', col: 'b', value: '8' })
  // The third line finds no row below r2, so it becomes a new one, with an empty text in column a.
  expect(added).toMatchObject({ op: 'add_rows', rows: [{ cells: { a: '', b: '9 1' } }] })
})
