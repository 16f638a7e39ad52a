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

/** The values of a column, each with how often it comes. */
interface Column {
  readonly size: number
  readonly counts: ReadonlyMap<string, number>
}

function columnAt(rows: Rows, at: number): Column {
  const values = rows.flatMap((row) => row[at] || [])
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return { size: values.length, counts }
}

/** How many of their values two columns share, of the most that either has. */
function likeness(a: Column, b: Column): number {
  let shared = 0
  for (const [value, count] of a.counts) shared += Math.min(count, b.counts.get(value) ?? 0)
  return shared / Math.max(1, a.size, b.size)
}

/** More would take longer than anybody waits. Each pair of columns costs as much as some rows. */
const MOST_COMPARED = 5_000_000
const ROWS_FOR_PAIR = 20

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

/** From here on, two columns are taken for the same. */
const LIKE_ENOUGH = 0.5

/** Those that have stayed where they were, where there are neither more nor fewer. */
const sameValuesInPlace = (before: Rows, after: Rows, missing: readonly number[]) =>
  missing
    .filter((at) => likeness(columnAt(before, at), columnAt(after, at)) >= LIKE_ENOUGH)
    .map((at) => ({ old: at, now: at }))

/** Pairs that have most of their values in common, the likeliest first. */
function sameValues(
  before: Rows,
  after: Rows,
  missing: readonly number[],
  free: readonly number[],
): readonly Pair[] {
  if (missing.length * free.length * (before.length + ROWS_FOR_PAIR) > MOST_COMPARED) return []
  const news = free.map((now) => ({ now, column: columnAt(after, now) }))
  // Two columns of ticks hold the same, but not in the same rows.
  const inPlace = (old: number, now: number) =>
    before.filter((row, at) => row[old] && row[old] === after[at]?.[now]).length / before.length
  return missing
    .flatMap((old) => {
      const own = columnAt(before, old)
      return news
        .map(({ now, column }) => ({ old, now, like: likeness(own, column) }))
        .filter(({ like }) => like >= LIKE_ENOUGH)
        .map((pair) => ({ ...pair, rank: pair.like + inPlace(old, pair.now) }))
    })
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
  if (width === newWidth) sameValuesInPlace(before, after, missing()).forEach(match)
  const free = Array.from({ length: newWidth }, (_, at) => at).filter((at) => !taken.has(at))
  sameValues(before, after, missing(), free).forEach(match)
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
