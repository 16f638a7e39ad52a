import { useEffect, useEffectEvent } from 'react'

/**
 * Runs `onLeave` when focus goes into a frame of this page while `active`. A press inside a frame
 * never reaches the page, so a popup would stay open above it.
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
        if (document.activeElement instanceof HTMLIFrameElement) leave()
      })
    }
    window.addEventListener('blur', onBlur)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('blur', onBlur)
    }
  }, [active])
}
