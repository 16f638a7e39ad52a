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
  expect(copiedCells('one\ntwo', '<table><td>one')).toEqual([['one'], ['two']])
  const cells = copiedCells('"6\n""whole"""\t20\tkg\n8\t\n9\t1', '') ?? []
  const [first, second, added] = pasteCells(table, { row: 'r1', col: 'b' }, cells)
  expect(first).toMatchObject({ op: 'update_cell', row: 'r1', col: 'b', value: '6 "whole" 20 kg' })
  expect(second).toMatchObject({ row: 'r2', col: 'b', value: '8' })
  expect(added).toMatchObject({ op: 'add_rows', rows: [{ cells: { a: '', b: '9 1' } }] })
})
