/** Which lines of two texts differ. */

/** Lines that differ, by their places. An end before its start means that there are none on that side. */
export interface DiffHunk {
  readonly beforeStart: number
  readonly beforeEnd: number
  readonly afterStart: number
  readonly afterEnd: number
}

export interface LineDiff {
  readonly before: readonly string[]
  readonly after: readonly string[]
  readonly hunks: readonly DiffHunk[]
  /** Of changed lines. */
  readonly count: number
}

/** Beyond this the page would stand still: what lies between the first and the last change is one. */
const MOST_CELLS = 4_000_000

export function lineDiff(beforeText: string, afterText: string): LineDiff {
  const before = beforeText.split('\n')
  const after = afterText.split('\n')
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  let [beforeEnd, afterEnd] = [before.length - 1, after.length - 1]
  while (beforeEnd >= start && afterEnd >= start && before[beforeEnd] === after[afterEnd]) {
    beforeEnd -= 1
    afterEnd -= 1
  }
  const whole = { beforeStart: start, beforeEnd, afterStart: start, afterEnd }
  const hunks = sizeOf(whole) === 0 ? [] : hunksWithin(before, after, whole)
  return { before, after, hunks, count: hunks.reduce((sum, hunk) => sum + sizeOf(hunk), 0) }
}

const sizeOf = ({ beforeStart, beforeEnd, afterStart, afterEnd }: DiffHunk): number =>
  Math.max(beforeEnd - beforeStart, afterEnd - afterStart) + 1

function hunksWithin(
  before: readonly string[],
  after: readonly string[],
  whole: DiffHunk,
): readonly DiffHunk[] {
  const { beforeStart: start, beforeEnd, afterEnd } = whole
  const [rows, columns] = [beforeEnd - start + 1, afterEnd - start + 1]
  if (rows <= 0 || columns <= 0 || rows * columns > MOST_CELLS) return [whole]
  const common = commonLengths(before, after, start, rows, columns)
  const width = columns + 1
  const hunks: DiffHunk[] = []
  let open: { readonly row: number; readonly column: number } | null = null
  let [row, column] = [0, 0]
  const close = () => {
    if (!open) return
    hunks.push({
      beforeStart: start + open.row,
      beforeEnd: start + row - 1,
      afterStart: start + open.column,
      afterEnd: start + column - 1,
    })
    open = null
  }
  while (row < rows || column < columns) {
    if (row < rows && column < columns && before[start + row] === after[start + column]) {
      close()
      row += 1
      column += 1
      continue
    }
    open ??= { row, column }
    const below = common[(row + 1) * width + column] ?? 0
    const beside = common[row * width + column + 1] ?? 0
    // What was taken out comes before what took its place.
    if (column >= columns || (row < rows && below >= beside)) row += 1
    else column += 1
  }
  close()
  return hunks
}

/** For each pair of places, how many lines the texts share from there on. */
function commonLengths(
  before: readonly string[],
  after: readonly string[],
  start: number,
  rows: number,
  columns: number,
): Uint32Array {
  // Numbers compare faster than lines.
  const ids = new Map<string, number>()
  const idOf = (line: string) => {
    const known = ids.get(line)
    if (known !== undefined) return known
    ids.set(line, ids.size)
    return ids.size - 1
  }
  const left = Uint32Array.from({ length: rows }, (_, at) => idOf(before[start + at] ?? ''))
  const right = Uint32Array.from({ length: columns }, (_, at) => idOf(after[start + at] ?? ''))
  const width = columns + 1
  const table = new Uint32Array((rows + 1) * width)
  for (let row = rows - 1; row >= 0; row -= 1) {
    const id = left[row]
    for (let column = columns - 1; column >= 0; column -= 1) {
      const at = row * width + column
      const below = table[at + width] ?? 0
      const beside = table[at + 1] ?? 0
      table[at] = id === right[column] ? (table[at + width + 1] ?? 0) + 1 : Math.max(below, beside)
    }
  }
  return table
}
