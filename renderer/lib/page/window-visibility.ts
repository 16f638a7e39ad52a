/** Whether the person can see the window right now. Whoever polls asks this first. */
import { createStore, useStore } from '../store'
import { host } from '../../platform/host'

/** The document does not know that its window is minimised; the desktop does. */
let isShown = true

const isVisible = createStore(true)

export const isWindowVisible = (): boolean => document.visibilityState === 'visible' && isShown

const look = (): void => isVisible.set(isWindowVisible())

let isWatching = false

function watch(): void {
  if (isWatching) return
  isWatching = true
  host.onWindowVisibility((visible) => {
    isShown = visible
    look()
  })
  document.addEventListener('visibilitychange', look)
  look()
}

/** Calls back when that changes, until the returned function is called. */
export function onWindowVisibilityChange(listener: () => void): () => void {
  watch()
  return isVisible.subscribe(listener)
}

/** @public for screens that poll */
export function useWindowVisible(): boolean {
  watch()
  return useStore(isVisible)
}
