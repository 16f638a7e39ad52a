import { useEffect, useState, type RefObject } from 'react'

const NARROW = 620

/** Whether an element has no room for a list beside its page. */
export function useIsNarrow(element: RefObject<HTMLElement | null>): boolean {
  const [isNarrow, setIsNarrow] = useState(false)
  useEffect(() => {
    if (!element.current) return undefined
    const watcher = new ResizeObserver(([entry]) => {
      if (entry) setIsNarrow(entry.contentRect.width < NARROW)
    })
    watcher.observe(element.current)
    return () => watcher.disconnect()
  }, [element])
  return isNarrow
}
