/** A cell of a page's table, with how many columns and rows it takes. */
export interface PageCell<T> {
  readonly content: T
  readonly columns: number
  readonly rows: number
}

/** Browsers heed no more, either. */
const MOST_COLUMNS = 1000

/** A span as a page has it: at least one, and 0 for all rows that follow. */
export const rowsSpanned = (written: string | null | undefined): number =>
  written?.trim() === '0' ? Number.POSITIVE_INFINITY : columnsSpanned(written)
export const columnsSpanned = (written: string | null | undefined): number =>
  Math.max(1, Number.parseInt(written ?? '', 10) || 1)

/**
 * The cells of a table, each in the column in which it stands on the page, for what knows no merged cells.
 * Those have their content in the first place that they take, and `empty` in the others.
 */
export function cellsInPlace<T>(
  rows: readonly (readonly PageCell<T>[])[],
  empty: T,
): readonly (readonly T[])[] {
  /** The first row in which each column is free again. */
  const freeFrom: number[] = []
  let width = 0
  const placed = rows.map((cells, at) => {
    const row = new Map<number, T>()
    let column = 0
    for (const cell of cells) {
      while ((freeFrom[column] ?? 0) > at) column += 1
      row.set(column, cell.content)
      width = Math.max(width, column + 1)
      const end = column + cell.columns > MOST_COLUMNS ? column + 1 : column + cell.columns
      for (; column < end; column += 1) freeFrom[column] = at + cell.rows
    }
    return row
  })
  return placed.map((row) => Array.from({ length: width }, (_, column) => row.get(column) ?? empty))
}
