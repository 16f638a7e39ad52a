import { useSyncExternalStore } from 'react'

/** State that outlives the component that shows it. */
export interface Store<Value> {
  readonly get: () => Value
  readonly set: (value: Value) => void
  /** Calls back after every change, until the returned function is called. */
  readonly subscribe: (changed: () => void) => () => void
}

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

export const useStore = <Value>(store: Store<Value>): Value =>
  useSyncExternalStore(store.subscribe, store.get)

/** Gives a store of several fields a function that changes some of them. */
export const changerOf =
  <Value extends object>(store: Store<Value>) =>
  (fields: Partial<Value>): void =>
    store.set({ ...store.get(), ...fields })
