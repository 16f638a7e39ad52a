import { createStore, useStore } from './store'
import { isWindowVisible, onWindowVisibilityChange } from './page/window-visibility'

const MINUTE_MS = 60_000

const lastLook = createStore(0)
let isWatching = false

const look = (): void => {
  if (isWindowVisible()) lastLook.set(Date.now())
}

function watch(): void {
  if (isWatching) return
  isWatching = true
  setInterval(look, MINUTE_MS)
  onWindowVisibilityChange(look)
}

/** Draws the component again each minute: "just now" is soon untrue, and the window stands open for days. */
export function usePassingTime(): void {
  watch()
  useStore(lastLook)
}
