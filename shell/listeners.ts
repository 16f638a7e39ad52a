/*
 * Keeps subscribers in the order they were added and calls them synchronously on emit. What add
 * answers removes that one subscription.
 */
import type { Off } from './types'

export interface Listeners<Args extends readonly unknown[]> {
  readonly add: (listener: (...args: Args) => void) => Off
  readonly emit: (...args: Args) => void
  readonly size: number
}

/** A list of subscribers. One that throws is reported, and never keeps the others from hearing. */
export function createListeners<Args extends readonly unknown[]>(): Listeners<Args> {
  const entries = new Set<{ readonly call: (...args: Args) => void }>()
  return {
    get size() {
      return entries.size
    },
    add(listener) {
      // A fresh object each time, so a function added twice is called twice and removed one at a
      // time.
      const entry = { call: listener }
      entries.add(entry)
      return () => {
        entries.delete(entry)
      }
    },
    emit(...args) {
      entries.forEach((entry) => {
        try {
          entry.call(...args)
        } catch (error) {
          queueMicrotask(() => {
            throw error
          })
        }
      })
    },
  }
}
