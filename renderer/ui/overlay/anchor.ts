import { useMemo } from 'react'

/** A place in the window, such as where the pointer was. */
export interface AnchorRectangle {
  readonly x: number
  readonly y: number
  readonly width?: number
  readonly height?: number
}

/** What a popup stands at: its trigger when there is nothing else. */
export function useAnchor(anchor?: Element | AnchorRectangle | null) {
  const element = anchor instanceof Element ? anchor : undefined
  const point = anchor && !(anchor instanceof Element) ? anchor : undefined
  const { x, y, width = 0, height = 0 } = point ?? { x: 0, y: 0 }
  const placed = point !== undefined
  // Callers build the rectangle anew at each drawing; only another place moves the popup.
  return useMemo(
    () => (placed ? { getBoundingClientRect: () => new DOMRect(x, y, width, height) } : element),
    [element, placed, x, y, width, height],
  )
}
