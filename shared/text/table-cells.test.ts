import { expect, test } from 'vitest'
import { cellsInPlace, columnsSpanned, rowsSpanned } from './table-cells'

/** "Q1 2x1" takes two columns and a row. */
const cell = (written: string) => {
  const [content = '', columns, rows] = written.split(/ |x/)
  return { content, columns: columnsSpanned(columns), rows: rowsSpanned(rows) }
}

test.each([
  [
    'a heading over several columns, and one over two rows',
    ['Region 1x2,2025 2x1,2026 2x1', 'Q1,Q2,Q1,Q2', 'Nord,1,2,3,4'],
    ['Region,2025,,2026,', ',Q1,Q2,Q1,Q2', 'Nord,1,2,3,4'],
  ],
  ['a title wider than its table', ['Prices 99x1', 'Rye,3'], ['Prices,', 'Rye,3']],
  ['a cell down to the end', ['a 1x0,b', 'c', 'd'], ['a,b', ',c', ',d']],
])('%s leaves the others in their columns', (_, rows, placed) => {
  const cells = rows.map((row) => row.split(',').map(cell))
  expect(cellsInPlace(cells, '').map((row) => row.join(','))).toEqual(placed)
})
