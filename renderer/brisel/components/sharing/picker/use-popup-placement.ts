import { useLayoutEffect, useState, type CSSProperties, type RefObject } from 'react'
import { observeSize } from '../../../../lib/observe-size'

const GAP = 4
const MARGIN = 12
const FLIP_BELOW = 200
const [LEAST_HEIGHT, GREATEST_HEIGHT] = [160, 320]

/** Below the field, or above it where there is more room. */
export function placePopup(
  field: Pick<DOMRect, 'top' | 'bottom' | 'left' | 'width'>,
  windowHeight: number,
): CSSProperties {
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

/** Follows the field through everything that moves it. Null until it was measured. */
export function usePopupPlacement(
  field: RefObject<HTMLElement | null>,
  isOpen: boolean,
): CSSProperties | null {
  const [place, setPlace] = useState<CSSProperties | null>(null)
  useLayoutEffect(() => {
    const element = field.current
    if (!isOpen || !element) return
    const measure = () => setPlace(placePopup(element.getBoundingClientRect(), window.innerHeight))
    measure()
    const endSize = observeSize(element, measure)
    window.addEventListener('resize', measure)
    window.addEventListener('scroll', measure, true)
    return () => {
      endSize()
      window.removeEventListener('resize', measure)
      window.removeEventListener('scroll', measure, true)
    }
  }, [field, isOpen])
  return isOpen ? place : null
}
