type Rows = readonly (readonly string[])[]

/** Where each row or column stands after a change, by where it stood. Null for one that is gone. */
export type NewPlaces = readonly (number | null)[]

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
export function matchRows(before: Rows, after: Rows): NewPlaces {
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
function matchBetween(before: Rows, after: Rows): NewPlaces {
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

/** Some that follow each other before and after, told from the last one. */
interface Chain {
  readonly last: number
  readonly length: number
  readonly before: Chain | null
}

const longest = (chains: readonly Chain[]): Chain | null =>
  chains.reduce<Chain | null>((most, one) => (one.length > (most?.length ?? 0) ? one : most), null)

/** As few of them as possible, without which the others have kept their order. */
export function outOfOrder(places: NewPlaces): ReadonlySet<number> {
  const known = places.flatMap((now, old) => (now === null ? [] : [{ now, old }]))
  if (known.every(({ now }, at) => now > (known[at - 1]?.now ?? -1))) return new Set()
  const chains: Chain[] = []
  for (const { now, old } of known) {
    const before = longest(chains.filter(({ last }) => (places[last] ?? Infinity) < now))
    chains.push({ last: old, length: (before?.length ?? 0) + 1, before })
  }
  const steady = new Set<number>()
  for (let chain = longest(chains); chain; chain = chain.before) steady.add(chain.last)
  return new Set(known.flatMap(({ old }) => (steady.has(old) ? [] : [old])))
}

/** A row is the same elsewhere as long as its values are. Formulas are often written anew there. */
const valuesIn = (row: readonly string[]): string =>
  JSON.stringify(row.map((cell) => (cell.startsWith('=') ? '' : cell)))

/** Finds the rows again that were put among others, where there is but one that it can be. */
export function withJumped(before: Rows, after: Rows, places: NewPlaces): NewPlaces {
  if (!places.includes(null)) return places
  const known = new Set(places)
  const free = new Map<string, number | null>()
  after.forEach((row, now) => {
    const values = valuesIn(row)
    if (!known.has(now)) free.set(values, free.has(values) ? null : now)
  })
  const gone = new Map<string, number>()
  before.forEach((row, old) => {
    const values = valuesIn(row)
    if (places[old] === null) gone.set(values, (gone.get(values) ?? 0) + 1)
  })
  return places.map((now, old) => {
    const row = before[old] ?? []
    const values = now === null && row.some(Boolean) ? valuesIn(row) : ''
    return now ?? (gone.get(values) === 1 ? (free.get(values) ?? null) : null)
  })
}

/** A row that was written anew where it stood is the same: what is between its neighbours is as long as before. */
export function withRewritten(places: NewPlaces, count: number): NewPlaces {
  const found = [...places]
  const taken = new Set(places)
  for (let start = 0; start < found.length; start += 1) {
    if (found[start] !== null) continue
    let end = start
    while (end < found.length && found[end] === null) end += 1
    const first = (found[start - 1] ?? -1) + 1
    const isAsLong = (end < found.length ? (found[end] ?? 0) : count) - first === end - start
    const now = Array.from({ length: end - start }, (_, at) => first + at)
    if (isAsLong && !now.some((row) => taken.has(row))) found.splice(start, now.length, ...now)
    start = end
  }
  return found
}
