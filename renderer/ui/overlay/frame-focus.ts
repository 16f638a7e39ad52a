import { useEffect, useEffectEvent } from 'react'

/** A browser view that lies above the page has the focus: all that the page sees is that its own is gone. */
const isInView = (): boolean =>
  !document.hasFocus() && document.querySelector('[data-holds-view]') !== null

/**
 * Runs `onLeave` when focus goes into a frame of this page, or into a view above it, while `active`. A press
 * there never reaches the page, so a popup would stay open above it.
 * @public for what floats and is not of the kit
 */
export function useCloseOnFrameFocus(active: boolean, onLeave: () => void): void {
  const leave = useEffectEvent(onLeave)
  useEffect(() => {
    if (!active) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const onBlur = () => {
      // The document names the frame as its active element only after this event.
      timer = setTimeout(() => {
        if (document.activeElement instanceof HTMLIFrameElement || isInView()) leave()
      })
    }
    window.addEventListener('blur', onBlur)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('blur', onBlur)
    }
  }, [active])
}
