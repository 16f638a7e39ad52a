import type { NewPlaces } from './matched-rows'
import { isFormula } from './tokens'

type Rows = readonly (readonly string[])[]

const LOWEST_HEADING = 8
/** "2027", "Q1" and "Net (€)" can stand over a column, and "12 €" can't. */
const NAME = /^(?:\p{L}|\d+\.\s?\p{L}|(?:19|20)\d\d$|\D*$)/u

export function headingsOf(rows: Rows): readonly string[] {
  const isHeading = (row: readonly string[]) =>
    row.filter(Boolean).length > 1 && row.every((cell) => NAME.test(cell) && !isFormula(cell))
  return rows.slice(0, LOWEST_HEADING).find(isHeading) ?? []
}

export const widthOf = (rows: Rows): number =>
  rows.reduce((widest, row) => Math.max(widest, row.findLastIndex((cell) => cell !== '') + 1), 0)

/** How many of their values two columns share, of the most that either has. */
function likeness(a: readonly string[], b: readonly string[]): number {
  const left = new Map<string, number>()
  for (const value of a) left.set(value, (left.get(value) ?? 0) + 1)
  const shared = b.filter((value) => {
    const count = left.get(value) ?? 0
    left.set(value, count - 1)
    return count > 0
  })
  return shared.length / Math.max(1, a.length, b.length)
}

/** More would take longer than anybody waits. */
const MOST_COMPARED = 5_000_000

interface Pair {
  readonly old: number
  readonly now: number
}

/** Those that are the only ones of their heading, before and after. */
function sameHeadings(before: Rows, after: Rows): readonly Pair[] {
  const [names, newNames] = [headingsOf(before), headingsOf(after)]
  const isOnly = (all: readonly string[], name: string) =>
    all.includes(name) && all.indexOf(name) === all.lastIndexOf(name)
  return names.flatMap((name, old) =>
    name !== '' && isOnly(names, name) && isOnly(newNames, name)
      ? [{ old, now: newNames.indexOf(name) }]
      : [],
  )
}

/** Those of the pairs that have most of their values in common, the likeliest first. */
function sameValues(before: Rows, after: Rows, pairs: readonly Pair[]): readonly Pair[] {
  if (pairs.length * before.length > MOST_COMPARED) return []
  const hasStayed = widthOf(before) === widthOf(after)
  const valuesIn = (rows: Rows, column: number) => rows.flatMap((row) => row[column] || [])
  const inPlace = ({ old, now }: Pair) =>
    before.filter((row, at) => row[old] && row[old] === after[at]?.[now]).length / before.length
  return pairs
    .map((pair) => {
      const like = likeness(valuesIn(before, pair.old), valuesIn(after, pair.now))
      // Two columns of ticks hold the same, but not in the same rows. Without another one, all have stayed.
      const stays = hasStayed && pair.old === pair.now ? 2 : 0
      return { ...pair, like, rank: like + inPlace(pair) + stays }
    })
    .filter(({ like }) => like >= 0.5)
    .toSorted((a, b) => b.rank - a.rank)
}

/** Finds each column again after others were added, moved or removed. */
export function matchColumns(before: Rows, after: Rows): NewPlaces {
  const [width, newWidth] = [widthOf(before), widthOf(after)]
  const found = Array.from({ length: width }, (): number | null => null)
  const taken = new Set<number>()
  const match = ({ old, now }: Pair) => {
    if (found[old] !== null || taken.has(now)) return
    found[old] = now
    taken.add(now)
  }
  const missing = () => found.flatMap((now, old) => (now === null ? [old] : []))

  sameHeadings(before, after).forEach(match)
  const free = Array.from({ length: newWidth }, (_, at) => at).filter((at) => !taken.has(at))
  const pairs = missing().flatMap((old) => free.map((now) => ({ old, now })))
  sameValues(before, after, pairs).forEach(match)
  // What stands between the same neighbours has only got another name and other values.
  for (const old of missing()) {
    const now = old === 0 ? 0 : (found[old - 1] ?? Number.NaN) + 1
    const next = old === width - 1 ? newWidth : (found[old + 1] ?? null)
    const isBetween = next === null ? newWidth >= width : next > now
    if (now < newWidth && isBetween) match({ old, now })
  }
  if (width === newWidth) for (const old of missing()) match({ old, now: old })
  return found
}
