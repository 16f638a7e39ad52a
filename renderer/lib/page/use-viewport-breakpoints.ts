import { useSyncExternalStore } from 'react'
import { onEvent } from './on-event'

const MOBILE_BELOW = 640
const NARROW_BELOW = 900
/** Below this a pane at the side lies over the content instead of taking a column of it. */
const PANE_FLOATS_BELOW = 1160

export const isMobileWindow = (): boolean => window.innerWidth < MOBILE_BELOW
export const isNarrowWindow = (): boolean => window.innerWidth < NARROW_BELOW
export const doPanesFloat = (): boolean => window.innerWidth < PANE_FLOATS_BELOW

const readClass = (): string => {
  const width = window.innerWidth
  return [MOBILE_BELOW, NARROW_BELOW, PANE_FLOATS_BELOW].map((edge) => width < edge).join()
}

function subscribe(changed: () => void): () => void {
  return onEvent(window, 'resize', changed, { passive: true })
}

/** How much room the window gives. Redraws only when that changes, not with every pixel. */
export function useViewportBreakpoints() {
  const [isMobile, isNarrow, paneFloats] = useSyncExternalStore(subscribe, readClass).split(',')
  return {
    isMobile: isMobile === 'true',
    isNarrow: isNarrow === 'true',
    paneFloats: paneFloats === 'true',
  }
}
