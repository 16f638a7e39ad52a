/** "BC" → 54, counted from 0. */
export function columnIndex(letters: string): number {
  let index = 0
  for (let at = 0; at < letters.length; at += 1) {
    index = index * 26 + (letters.charCodeAt(at) & 31)
  }
  return index - 1
}

export function columnName(column: number): string {
  const letter = String.fromCharCode(65 + (column % 26))
  return column < 26 ? letter : columnName(Math.floor(column / 26) - 1) + letter
}

/** "BC12" → row 12, column 54. */
export function readAddress(address: string): { readonly row: number; readonly column: number } {
  const [, letters = '', digits = ''] = /^\$?([A-Z]+)\$?(\d+)$/i.exec(address) ?? []
  return { row: Number(digits), column: columnIndex(letters) }
}
