import { useCallback, useState } from 'react'

/** State that belongs to one draft: the next one that the composer shows starts anew. */
export function useDraftState<Value>(
  draft: string,
  initial: Value,
): readonly [Value, (value: Value) => void] {
  const [held, hold] = useState<ReadonlyMap<string, Value>>(new Map())
  const set = useCallback(
    (value: Value) =>
      hold((before) => {
        if ((before.get(draft) ?? initial) === value) return before
        const next = new Map(before)
        if (value === initial) next.delete(draft)
        else next.set(draft, value)
        return next
      }),
    [draft, initial],
  )
  return [held.get(draft) ?? initial, set]
}
