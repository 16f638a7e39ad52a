type Rows = readonly (readonly string[])[]

/** Where each row stands after a change, by where it stood. Null for one that is gone. */
export type NewRows = readonly (number | null)[]

/** More would take longer than anybody waits: then what lies between the first and last change counts as new. */
const MOST_PAIRS = 250_000

const isSame = (a: readonly string[] = [], b: readonly string[] = []) =>
  a.length === b.length && a.every((cell, at) => cell === b[at])

/** How much two rows have in common. Without half of their cells, or the first, they are two. */
function likeness(a: readonly string[], b: readonly string[]): number {
  const filled = Math.max(1, a.filter(Boolean).length, b.filter(Boolean).length)
  const shared = a.filter((cell, at) => cell !== '' && cell === b[at]).length / filled
  const hasName = Boolean(a[0]) && a[0] === b[0]
  return shared >= 0.5 || hasName ? shared + (hasName ? 1 : 0) : 0
}

/** Finds each row again after others were added, changed or removed. */
export function matchRows(before: Rows, after: Rows): NewRows {
  const least = Math.min(before.length, after.length)
  let start = 0
  while (start < least && isSame(before[start], after[start])) start += 1
  let end = 0
  while (end < least - start && isSame(before.at(-1 - end), after.at(-1 - end))) end += 1
  const between = matchBetween(
    before.slice(start, before.length - end),
    after.slice(start, after.length - end),
  )
  return before.map((_, row) => {
    if (row < start) return row
    if (row >= before.length - end) return row + after.length - before.length
    const found = between[row - start] ?? null
    return found === null ? null : found + start
  })
}

/** The pairs that have most in common and follow each other on both sides. */
function matchBetween(before: Rows, after: Rows): NewRows {
  const width = after.length + 1
  if (before.length * width > MOST_PAIRS) return before.map(() => null)
  const best = new Float32Array((before.length + 1) * width)
  const alike = (row: number, other: number) => likeness(before[row] ?? [], after[other] ?? [])
  for (let row = before.length - 1; row >= 0; row -= 1) {
    for (let other = after.length - 1; other >= 0; other -= 1) {
      const at = row * width + other
      const like = alike(row, other)
      const paired = like > 0 ? like + (best[at + width + 1] ?? 0) : 0
      best[at] = Math.max(paired, best[at + width] ?? 0, best[at + 1] ?? 0)
    }
  }
  const found: (number | null)[] = before.map(() => null)
  let [row, other] = [0, 0]
  while (row < before.length && other < after.length) {
    const at = row * width + other
    if (best[at] === best[at + width]) row += 1
    else if (best[at] === best[at + 1]) other += 1
    else {
      found[row] = other
      row += 1
      other += 1
    }
  }
  return found
}
