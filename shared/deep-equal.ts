/** Whether two plain values say the same. The order of an object's names does not matter. */
export function deepEqualJson(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  if (Array.isArray(a) || Array.isArray(b)) {
    const isList = Array.isArray(a) && Array.isArray(b) && a.length === b.length
    return isList && a.every((item, at) => deepEqualJson(item, b[at]))
  }
  const names = Object.keys(a)
  return (
    names.length === Object.keys(b).length &&
    names.every(
      (name) => Object.hasOwn(b, name) && deepEqualJson(Reflect.get(a, name), Reflect.get(b, name)),
    )
  )
}
