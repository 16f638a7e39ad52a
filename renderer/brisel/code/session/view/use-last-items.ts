import { useMemo, useState } from 'react'

interface Beginning<Id> {
  readonly id: Id | undefined
  /** How many items the person wants to see. */
  readonly wanted: number
}

/**
 * The end of a list that grows. It begins with the same item for a while: when the first of many rows goes,
 * the browser looks at the style of all others again.
 * @param atOnce how many are drawn at first, and come with each press for earlier ones
 */
export function useLastItems<Item, Id>(
  items: readonly Item[],
  idOf: (item: Item) => Id,
  atOnce: number,
) {
  const [begin, setBegin] = useState<Beginning<Id>>({ id: undefined, wanted: atOnce })
  const known = items.findIndex((item) => idOf(item) === begin.id)
  const isTooLong = items.length - known > begin.wanted + atOnce
  const hidden = known < 0 || isTooLong ? Math.max(0, items.length - begin.wanted) : known
  const first = items[hidden]
  if (first && idOf(first) !== begin.id) setBegin({ ...begin, id: idOf(first) })
  const shown = useMemo(() => items.slice(hidden), [items, hidden])
  return {
    shown,
    /** How many come with the next press. */
    earlier: Math.min(hidden, atOnce),
    showEarlier: () => setBegin({ id: undefined, wanted: shown.length + atOnce }),
  }
}
