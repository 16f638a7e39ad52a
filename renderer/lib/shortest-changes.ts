/** Pieces of a text that gave way to others, by their places. */
export interface Change {
  readonly start: number
  readonly end: number
  readonly added: readonly string[]
}

/** Beyond this, hardly anything is left of the one text in the other. */
const MOST_STEPS = 3000

/**
 * The fewest changes that lead from one text to another, or null where there are too many. It costs as much as
 * there is changed, however long the texts are (Myers, "An O(ND) difference algorithm").
 */
export function shortestChanges(
  from: readonly string[],
  to: readonly string[],
): readonly Change[] | null {
  /** How far each diagonal reaches in `from`, after each number of steps. */
  const reached: Int32Array[] = []
  for (let steps = 0; steps <= MOST_STEPS; steps += 1) {
    const before = reached.at(-1)
    const now = new Int32Array(2 * steps + 1)
    reached.push(now)
    for (let diagonal = -steps; diagonal <= steps; diagonal += 2) {
      let at = steps === 0 ? 0 : furthest(before, steps - 1, diagonal)[0]
      while (at < from.length && at - diagonal < to.length && from[at] === to[at - diagonal])
        at += 1
      now[diagonal + steps] = at
      if (at >= from.length && at - diagonal >= to.length) return pathBack(reached, from, to)
    }
  }
  return null
}

/** Where a diagonal begins after one step more, and from which one it is reached. */
function furthest(
  before: Int32Array | undefined,
  steps: number,
  diagonal: number,
): readonly [at: number, previous: number] {
  const reach = (one: number) => (Math.abs(one) > steps ? -1 : (before?.[one + steps] ?? -1))
  const [removed, added] = [reach(diagonal - 1) + 1, reach(diagonal + 1)]
  return removed > added ? [removed, diagonal - 1] : [added, diagonal + 1]
}

function pathBack(
  reached: readonly Int32Array[],
  from: readonly string[],
  to: readonly string[],
): readonly Change[] {
  const changes: Change[] = []
  let diagonal = from.length - to.length
  for (let steps = reached.length - 1; steps > 0; steps -= 1) {
    const [at, previous] = furthest(reached[steps - 1], steps - 1, diagonal)
    const isRemoval = previous < diagonal
    const start = isRemoval ? at - 1 : at
    const added = isRemoval ? [] : [to[at - diagonal - 1] ?? '']
    const next = changes.at(-1)
    // Steps that follow each other at one place are one change.
    if (next && next.start === at) {
      changes[changes.length - 1] = { start, end: next.end, added: [...added, ...next.added] }
    } else changes.push({ start, end: at, added })
    diagonal = previous
  }
  return changes.toReversed()
}
