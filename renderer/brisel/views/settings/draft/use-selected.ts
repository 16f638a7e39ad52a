import { useState, useSyncExternalStore } from 'react'
import type { Store } from '../../../../lib/store'
import { sameValues } from '../../../lib/models/catalog-refresh'

type Readable<Value> = Pick<Store<Value>, 'get' | 'subscribe'>

/** Gives the earlier value back for as long as the next one holds the same. */
function keepSame<Value>(): (next: Value) => Value {
  let last: { readonly value: Value } | null = null
  return (next) => {
    if (!last || !sameValues(last.value, next)) last = { value: next }
    return last.value
  }
}

/** A part of a store. Draws anew only when that part has changed. */
export function useSelected<Value, Part>(
  store: Readable<Value>,
  select: (value: Value) => Part,
): Part {
  const [keep] = useState(() => keepSame<Part>())
  return useSyncExternalStore(store.subscribe, () => keep(select(store.get())))
}
