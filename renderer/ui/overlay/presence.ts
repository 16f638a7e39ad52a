import { useEffect, useSyncExternalStore } from 'react'

/**
 * Everything that covers the window says so here. A browser view lies above the page, so its pane
 * takes it away while anything is counted.
 */
let shown = 0
const listeners = new Set<() => void>()

function count(change: 1 | -1): void {
  const before = shown > 0
  shown += change
  if (shown > 0 !== before) for (const listener of listeners) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Counts one overlay while `active` and mounted. */
export function useOverlayPresence(active: boolean): void {
  useEffect(() => {
    if (!active) return
    count(1)
    return () => count(-1)
  }, [active])
}

/** @public for the in-app browser */
export const useAnyOverlayOpen = (): boolean =>
  useSyncExternalStore(
    subscribe,
    () => shown > 0,
    () => false,
  )
