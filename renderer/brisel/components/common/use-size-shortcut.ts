import { useEffect, useEffectEvent } from 'react'
import { toggleViewerSize } from '../../state/artifacts/viewer-layout'

/** Lets a key change how much of the window an open artifact takes. */
export function useSizeShortcut(isOpen: boolean): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !event.shiftKey || !(event.metaKey || event.ctrlKey)) return
    event.preventDefault()
    toggleViewerSize()
  })
  useEffect(() => {
    if (!isOpen) return
    const listen = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [isOpen])
}
