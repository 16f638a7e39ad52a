import { useEffect, useRef, useState, type KeyboardEvent } from 'react'

const STEPS: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowDown: (at, last) => Math.min(at + 1, last),
  ArrowUp: (at) => Math.max(at - 1, 0),
  Home: () => 0,
  End: (_, last) => last,
}

/** Tab stops at one row; the arrow keys go on from there. Nobody has to tab through a hundred tasks. */
export function useRovingRows(
  rows: readonly { readonly id: string }[],
  activeTaskId: string | null,
) {
  const ref = useRef<HTMLDivElement>(null)
  const [focusedId, setFocusedId] = useState<string | null>(null)
  const [focusedAt, setFocusedAt] = useState(-1)
  const has = (id: string | null) => rows.some((row) => row.id === id)
  useEffect(() => {
    // A new task stands at the top, where somebody who has scrolled down does not see it.
    ref.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [activeTaskId])
  // Whoever deletes a row by keys goes on with the one that takes its place.
  const at = rows.findIndex(({ id }) => id === focusedId)
  if (at !== -1 && at !== focusedAt) setFocusedAt(at)
  const row = rows[at === -1 ? focusedAt : at] ?? (focusedAt === -1 ? undefined : rows.at(-1))
  const tabStop = row?.id ?? (has(activeTaskId) ? activeTaskId : rows[0]?.id)

  const onKeyDown = (event: KeyboardEvent) => {
    const step = STEPS[event.key]
    const buttons = [...(ref.current?.querySelectorAll<HTMLElement>('[data-task-row]') ?? [])]
    const at = buttons.findIndex((button) => button === event.target)
    if (!step || at === -1) return
    event.preventDefault()
    buttons[step(at, buttons.length - 1)]?.focus()
  }
  return { ref, tabStop, onKeyDown, onFocusRow: setFocusedId }
}
