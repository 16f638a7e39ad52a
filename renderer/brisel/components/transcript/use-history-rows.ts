import { startTransition, useEffect, useMemo, useState } from 'react'
import type { DisplayMessage } from '../../lib/turn/types'

type Messages = readonly DisplayMessage[]

const isSameList = (one: Messages, other: Messages): boolean =>
  one.length === other.length && one.every((message, index) => message === other[index])

/** The live row, and the messages without it: the same list for as long as none of them changes. */
export function useSettledMessages(messages: Messages) {
  const live = messages.findLast(({ role }) => role === '_streaming') ?? null
  const next = messages.filter(
    ({ role, placeholder }) => role !== '_streaming' && !(role === 'activity' && placeholder),
  )
  const [settled, setSettled] = useState(next)
  if (!isSameList(settled, next)) setSettled(next)
  return { live, settled: isSameList(settled, next) ? settled : next }
}

/** More rows than fit on a screen, even if each is a line. */
const FIRST_ROWS = 24
const ROWS_AT_ONCE = 80

/**
 * How many rows to draw, from the end. A long conversation shows its newest screen at once, and gets
 * the rest while the person looks at that.
 */
export function useGrowingTail(total: number, conversation: string): number {
  const [shown, setShown] = useState({ conversation, count: FIRST_ROWS })
  const count = shown.conversation === conversation ? shown.count : FIRST_ROWS
  const isWhole = count >= total
  useEffect(() => {
    if (isWhole) return
    const timer = setTimeout(() =>
      startTransition(() => setShown({ conversation, count: count + ROWS_AT_ONCE })),
    )
    return () => clearTimeout(timer)
  }, [isWhole, conversation, count])
  return useMemo(() => Math.min(count, total), [count, total])
}
