/**
 * How many items two lists begin with that are the same, and how many they end with. Most changes are about one
 * place, and only what lies between has to be looked into.
 */
export function commonEnds<One, Other>(
  one: readonly One[],
  other: readonly Other[],
  isSame: (one: One, other: Other) => boolean,
): { readonly start: number; readonly end: number } {
  const most = Math.min(one.length, other.length)
  const isSameAt = (at: number, otherAt: number): boolean => {
    const item = one[at]
    const otherItem = other[otherAt]
    return item !== undefined && otherItem !== undefined && isSame(item, otherItem)
  }
  let start = 0
  while (start < most && isSameAt(start, start)) start += 1
  let end = 0
  while (end < most - start && isSameAt(one.length - 1 - end, other.length - 1 - end)) end += 1
  return { start, end }
}
