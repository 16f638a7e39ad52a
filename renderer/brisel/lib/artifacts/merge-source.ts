import { mergeText } from '../../../lib/merge-text'
import { shortestChanges, type Change } from '../../../lib/shortest-changes'

/** Many pages are written in one line: each tag begins a piece of its own. */
const CUT = '\n\u0001'
const piecesOf = (text: string): readonly string[] => text.replaceAll('<', `${CUT}<`).split('\n')

/** Words that both changed are compared one by one. Beyond this nobody could tell what belongs together. */
const MOST_COMPARED = 40_000_000

/** The pieces from one place to another, with these changes in them. */
function changed(
  pieces: readonly string[],
  [start, end]: readonly [number, number],
  changes: readonly Change[],
): readonly string[] {
  const parts: string[] = []
  let at = start
  for (const change of changes) {
    parts.push(...pieces.slice(at, change.start), ...change.added)
    at = change.end
  }
  return [...parts, ...pieces.slice(at, end)]
}

/**
 * Joins what two hands made of one file. Only where both changed the same place are their words mixed. Null
 * where too much of it is another to tell.
 */
export function mergeSource(from: string, theirs: string, mine: string): string | null {
  if (from === theirs || theirs === mine) return mine
  if (from === mine) return theirs
  const old = piecesOf(from)
  const [first, second] = [theirs, mine].map((text) => shortestChanges(old, piecesOf(text)))
  if (!first || !second) return null
  const merged: string[] = []
  let at = 0
  for (const { span, changes } of groupsOf(first, second)) {
    merged.push(...old.slice(at, span[0]))
    at = span[1]
    const [their, own] = changes
    if (own.length === 0) merged.push(...changed(old, span, their))
    else if (their.length === 0) merged.push(...changed(old, span, own))
    else {
      // With an end to each line, what both added is two lines, and none another thing than an empty one.
      const versions = [[], their, own].map((each) =>
        changed(old, span, each)
          .map((piece) => `${piece}\n`)
          .join(''),
      )
      const [before = '', one = '', other = ''] = versions
      if (before.length * Math.max(one.length, other.length) > MOST_COMPARED) return null
      const both = mergeText(before, one, other)
      if (both !== '') merged.push(both.replace(/\n$/, ''))
    }
  }
  return [...merged, ...old.slice(at)].join('\n').replaceAll(CUT, '')
}

interface Group {
  readonly span: readonly [start: number, end: number]
  readonly changes: readonly [readonly Change[], readonly Change[]]
}

/** Puts together what touches. */
function groupsOf(first: readonly Change[], second: readonly Change[]): readonly Group[] {
  const groups: Group[] = []
  const all = [
    ...first.map((change) => ({ change, isFirst: true })),
    ...second.map((change) => ({ change, isFirst: false })),
  ].toSorted((a, b) => a.change.start - b.change.start || a.change.end - b.change.end)
  for (const { change, isFirst } of all) {
    const last = groups.at(-1)
    const isNear = last !== undefined && change.start <= last.span[1]
    const [one, other] = isNear ? last.changes : [[], []]
    const end = isNear ? Math.max(last.span[1], change.end) : change.end
    if (isNear) groups.pop()
    groups.push({
      span: [isNear ? last.span[0] : change.start, end],
      changes: isFirst ? [[...one, change], other] : [one, [...other, change]],
    })
  }
  return groups
}
