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

/** Finds each column again after others were added, moved or removed. */
export function matchColumns(before: Rows, after: Rows): NewPlaces {
  const [width, newWidth] = [widthOf(before), widthOf(after)]
  const found = Array.from({ length: width }, (): number | null => null)
  const taken = new Set<number>()
  const match = (old: number, now: number) => {
    found[old] = now
    taken.add(now)
  }
  const missing = () => found.flatMap((now, old) => (now === null ? [old] : []))
  const free = () => Array.from({ length: newWidth }, (_, at) => at).filter((at) => !taken.has(at))

  const [names, newNames] = [headingsOf(before), headingsOf(after)]
  const isOnly = (all: readonly string[], name: string) =>
    all.indexOf(name) === all.lastIndexOf(name)
  names.forEach((name, old) => {
    if (name === '' || !isOnly(names, name) || !isOnly(newNames, name)) return
    const now = newNames.indexOf(name)
    if (now >= 0) match(old, now)
  })

  const valuesIn = (rows: Rows, column: number) => rows.flatMap((row) => row[column] || [])
  const inPlace = (old: number, now: number) =>
    before.filter((row, at) => row[old] && row[old] === after[at]?.[now]).length / before.length
  const pairs = missing().flatMap((old) => free().map((now) => ({ old, now })))
  const alike = pairs.length * before.length > MOST_COMPARED ? [] : pairs
  alike
    .map(({ old, now }) => {
      const like = likeness(valuesIn(before, old), valuesIn(after, now))
      // Two columns of ticks hold the same, but not in the same rows. Without another one, all have stayed.
      const stays = width === newWidth && old === now ? 2 : 0
      return { old, now, like, rank: like + inPlace(old, now) + stays }
    })
    .filter(({ like }) => like >= 0.5)
    .toSorted((a, b) => b.rank - a.rank)
    .forEach(({ old, now }) => {
      if (found[old] === null && !taken.has(now)) match(old, now)
    })

  // What stands between the same neighbours has only got another name and other values.
  for (const old of missing()) {
    const now = old === 0 ? 0 : (found[old - 1] ?? Number.NaN) + 1
    const next = old === width - 1 ? newWidth : (found[old + 1] ?? null)
    const isBetween = next === null ? newWidth >= width : next > now
    if (now < newWidth && !taken.has(now) && isBetween) match(old, now)
  }
  if (width === newWidth) {
    for (const old of missing()) if (!taken.has(old)) match(old, old)
  }
  return found
}
