/** Blocks that are compared and drawn together: without groups, a change would look at every block. */
export interface Group {
  readonly key: string
  readonly ids: readonly string[]
}

const SIZE = 32

/** The positions of a longest run of numbers that never fall. */
function longestRise(numbers: readonly number[]): ReadonlySet<number> {
  /** By the length of a run: where the one with the lowest end ends. */
  const ends: number[] = []
  const before: (number | undefined)[] = []
  numbers.forEach((number, at) => {
    let low = 0
    let high = ends.length
    while (low < high) {
      const middle = (low + high) >> 1
      if ((numbers[ends[middle] ?? 0] ?? 0) <= number) low = middle + 1
      else high = middle
    }
    before[at] = ends[low - 1]
    ends[low] = at
  })
  const rise = new Set<number>()
  for (let at = ends.at(-1); at !== undefined; at = before[at]) rise.add(at)
  return rise
}

const groupsOf = (ids: readonly string[]): readonly Group[] =>
  Array.from({ length: Math.ceil(ids.length / SIZE) }, (_, at) => {
    const part = ids.slice(at * SIZE, (at + 1) * SIZE)
    return { key: part[0] ?? '', ids: part }
  })

/**
 * The groups after a change of the order. A block leaves its group only if it was itself moved away:
 * one that changes groups is built anew, and the caret in it is lost.
 */
export function regroup(former: readonly Group[], ids: readonly string[]): readonly Group[] {
  if (former.length === 0) return groupsOf(ids)
  const groupOf = new Map(former.flatMap((group, at) => group.ids.map((id) => [id, at] as const)))
  const known = ids.filter((id) => groupOf.has(id))
  const rise = longestRise(known.map((id) => groupOf.get(id) ?? 0))
  const staying = new Set(known.filter((_, at) => rise.has(at)))
  const members = new Map<number, string[]>()
  let current = groupOf.get(known.find((id) => staying.has(id)) ?? '') ?? 0
  for (const id of ids) {
    if (staying.has(id)) current = groupOf.get(id) ?? current
    const group = members.get(current)
    if (group) group.push(id)
    else members.set(current, [id])
  }
  return Array.from(members, ([at, now]) => {
    const group = former[at]
    const isSame = group?.ids.length === now.length && now.every((id, i) => id === group.ids[i])
    return isSame ? group : { key: group?.key ?? now[0] ?? '', ids: now }
  })
}
