/**
 * Blocks, or rows of a table, that are compared, drawn and laid to rest together: without groups, a change
 * would look at each of them.
 */
export interface Group {
  readonly key: string
  readonly ids: readonly string[]
}

const SIZE = 16

let made = 0
const newKey = (): string => {
  made += 1
  return `group-${made}`
}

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

const groupsOf = (ids: readonly string[], size: number): readonly Group[] =>
  Array.from({ length: Math.ceil(ids.length / size) }, (_, at) => ({
    key: newKey(),
    ids: ids.slice(at * size, (at + 1) * size),
  }))

/** Parts a group that has grown too large. The part with the caret stays the group that it was. */
function parted(group: Group, inUse: string | undefined, size: number): readonly Group[] {
  if (group.ids.length <= size * 2) return [group]
  const parts = groupsOf(group.ids, size)
  const staying = parts.find(({ ids }) => inUse !== undefined && ids.includes(inUse)) ?? parts[0]
  return parts.map((part) => (part === staying ? { ...part, key: group.key } : part))
}

function groupAnew(
  former: readonly Group[],
  ids: readonly string[],
  inUse: string | undefined,
  size: number,
): readonly Group[] {
  if (former.length === 0) return groupsOf(ids, size)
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
  return Array.from(members).flatMap(([at, now]) => {
    const group = former[at]
    const isSame = group?.ids.length === now.length && now.every((id, i) => id === group.ids[i])
    return isSame ? [group] : parted({ key: group?.key ?? newKey(), ids: now }, inUse, size)
  })
}

const standsAt = ({ ids: own }: Group, ids: readonly string[], start: number): boolean =>
  start >= 0 && own.every((id, at) => id === ids[start + at])

/**
 * The groups after a change of the order. A block leaves its group only if it was itself moved away, or
 * the group grew too large: one that changes groups is built anew, and the caret in it is lost.
 * @param inUse the block that somebody writes in
 */
export function regroup(
  former: readonly Group[],
  ids: readonly string[],
  inUse?: string,
  size = SIZE,
): readonly Group[] {
  // Most changes are about one place: only what lies between the same beginning and the same end is looked into.
  let first = 0
  let start = 0
  for (const group of former) {
    if (!standsAt(group, ids, start)) break
    start += group.ids.length
    first += 1
  }
  const before = former[first - 1]
  if (before && start < ids.length) {
    // What is new at the end of a group belongs to it.
    start -= before.ids.length
    first -= 1
  }
  let last = former.length
  let end = ids.length
  for (const group of former.slice(first + 1).toReversed()) {
    const from = end - group.ids.length
    if (from < start || !standsAt(group, ids, from)) break
    end = from
    last -= 1
  }
  const between = groupAnew(former.slice(first, last), ids.slice(start, end), inUse, size)
  return [...former.slice(0, first), ...between, ...former.slice(last)]
}
