/** How spreadsheets name their columns: A to Z, then AA, AB and on. Counted from 0 here. */
export const columnName = (column: number): string =>
  (column < 26 ? '' : columnName(Math.floor(column / 26) - 1)) +
  String.fromCharCode(65 + (column % 26))

/** -1 for no letters. */
export const columnOf = (name: string): number =>
  name.split('').reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
