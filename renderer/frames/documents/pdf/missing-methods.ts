/** What the PDF library takes for granted, and Safari has only since version 26.2. */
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
