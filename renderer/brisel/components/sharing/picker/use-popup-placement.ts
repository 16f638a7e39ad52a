/*
 * Works out where a popup belongs beside its field and keeps it there. A plain function turns the
 * field's rectangle and the window's height into styles, and the hook calls it on every animation
 * frame while the popup is open.
 */
import { useLayoutEffect, useState, type CSSProperties, type RefObject } from 'react'

const GAP = 4
const MARGIN = 12
const FLIP_BELOW = 200
const [LEAST_HEIGHT, GREATEST_HEIGHT] = [160, 320]

/** Below the field, or above it where there is more room. */
export function placePopup(
  field: Pick<DOMRect, 'top' | 'bottom' | 'left' | 'width'>,
  windowHeight: number,
): CSSProperties {
  // In a window 800 high, a field from 660 to 700 leaves 84 below and 644 above. The popup goes
  // above, with bottom 144 and maxHeight 320.
  const below = windowHeight - field.bottom - GAP - MARGIN
  const above = field.top - GAP - MARGIN
  const isAbove = below < FLIP_BELOW && above > below
  const room = isAbove ? above : below
  return {
    left: field.left,
    width: field.width,
    maxHeight: Math.max(LEAST_HEIGHT, Math.min(GREATEST_HEIGHT, room)),
    ...(isAbove ? { bottom: windowHeight - field.top + GAP } : { top: field.bottom + GAP }),
  }
}

/** Follows the field, whatever moves it: a menu that grows, too. Null until it was measured. */
export function usePopupPlacement(
  field: RefObject<HTMLElement | null>,
  isOpen: boolean,
): CSSProperties | null {
  const [place, setPlace] = useState<CSSProperties | null>(null)
  useLayoutEffect(() => {
    const element = field.current
    if (!isOpen || !element) return
    let measured = ''
    let frame = 0
    const follow = () => {
      const next = placePopup(element.getBoundingClientRect(), window.innerHeight)
      const text = JSON.stringify(next)
      // Compared as text, so an unmoved field causes no new drawing on each frame.
      if (text !== measured) setPlace(next)
      measured = text
      frame = requestAnimationFrame(follow)
    }
    follow()
    return () => cancelAnimationFrame(frame)
  }, [field, isOpen])
  return isOpen ? place : null
}
