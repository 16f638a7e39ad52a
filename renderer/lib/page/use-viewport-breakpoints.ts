import { useSyncExternalStore } from 'react'
import { width as below } from './breakpoints.json'
import { onEvent } from './on-event'

export const isMobileWindow = (): boolean => window.innerWidth < below.phone
export const isNarrowWindow = (): boolean => window.innerWidth < below.narrow
/** A pane at the side lies over the content instead of taking a column of it. */
export const doPanesFloat = (): boolean => window.innerWidth < below.medium

const readClass = (): string => [isMobileWindow(), isNarrowWindow(), doPanesFloat()].join()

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
