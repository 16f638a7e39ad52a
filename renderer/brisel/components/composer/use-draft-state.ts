import { useState } from 'react'

/** State that belongs to one draft: the next one that the composer shows starts anew. */
export function useDraftState<Value>(
  draft: string,
  initial: Value,
): readonly [Value, (value: Value) => void] {
  const [held, hold] = useState<ReadonlyMap<string, Value>>(new Map())
  const set = (value: Value) =>
    hold((before) => {
      const next = new Map(before)
      if (value === initial) next.delete(draft)
      else next.set(draft, value)
      return next
    })
  return [held.get(draft) ?? initial, set]
}
