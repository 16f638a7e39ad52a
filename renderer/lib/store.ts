import { useState, useSyncExternalStore } from 'react'
import { deepEqualJson } from '../../shared/deep-equal'

/** State that outlives the component that shows it. */
export interface Store<Value> {
  readonly get: () => Value
  readonly set: (value: Value) => void
  /** Calls back after every change, until the returned function is called. */
  readonly subscribe: (changed: () => void) => () => void
}

/** What may be read and followed, and is changed elsewhere. */
export type Readable<Value> = Pick<Store<Value>, 'get' | 'subscribe'>

export function createStore<Value>(initial: Value): Store<Value> {
  const subscribers = new Set<() => void>()
  let current = initial
  return {
    get: () => current,
    set(value) {
      if (Object.is(value, current)) return
      current = value
      for (const changed of subscribers) changed()
    },
    subscribe(changed) {
      subscribers.add(changed)
      return () => subscribers.delete(changed)
    },
  }
}

export const useStore = <Value>(store: Readable<Value>): Value =>
  useSyncExternalStore(store.subscribe, store.get)

/** Gives a store of several fields a function that changes some of them. */
export const changerOf =
  <Value extends object>(store: Store<Value>) =>
  (fields: Partial<Value>): void =>
    store.set({ ...store.get(), ...fields })

/** Gives the earlier value back for as long as the next one holds the same. */
function keepSame<Value>(): (next: Value) => Value {
  let last: { readonly value: Value } | null = null
  return (next) => {
    if (!last || !deepEqualJson(last.value, next)) last = { value: next }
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
