import { cellsInPlace, columnsSpanned, rowsSpanned } from '../../../../shared/text/table-cells'

/** The cells of a copied table, each in its column also where others are merged. */
export const cellsOf = (
  table: HTMLTableElement,
  read: (cell: HTMLTableCellElement) => string,
): readonly (readonly string[])[] =>
  cellsInPlace(
    Array.from(table.rows, (row) =>
      Array.from(row.cells, (cell) => ({
        content: read(cell),
        columns: columnsSpanned(cell.getAttribute('colspan')),
        rows: rowsSpanned(cell.getAttribute('rowspan')),
      })),
    ),
    '',
  )
