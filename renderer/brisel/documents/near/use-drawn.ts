import { useLayoutEffect, useState, type RefObject } from 'react'
import { watchPart } from './near-parts'

interface Drawn {
  readonly isDrawn: boolean
  /** How high it was when it was drawn last. */
  readonly height?: number
}

/** Whether a part of a long page is near the window. What is not rests, and is marked `data-resting`. */
export function useDrawn(element: RefObject<Element | null>): Drawn {
  const [drawn, setDrawn] = useState<Drawn>({ isDrawn: false })
  useLayoutEffect(() => {
    if (!element.current) return undefined
    return watchPart(element.current, (isDrawn, height) => setDrawn({ isDrawn, height }))
  }, [element])
  return drawn
}
