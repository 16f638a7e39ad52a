/** What the PDF library takes for granted, and browsers have only since the end of 2025. */
function getOrInsertComputed<Key, Value>(
  this: Map<Key, Value>,
  key: Key,
  make: (key: Key) => Value,
): Value {
  if (!this.has(key)) this.set(key, make(key))
  return this.get(key) as Value
}

if (!('getOrInsertComputed' in Map.prototype)) {
  for (const type of [Map, WeakMap]) {
    Object.defineProperty(type.prototype, 'getOrInsertComputed', { value: getOrInsertComputed })
  }
}
