import { useLayoutEffect, useRef } from 'react'
import { OrbitMark, usePrefersReducedMotion } from '../../../../ui'
import './steps.css'

const GLIDE_MS = 180
/** Further than this the mark would fly across the window. */
const LONGEST_GLIDE = 400

/** Where the mark of each slot stood last: the next one to take the slot glides from there. */
const lastPlaces = new Map<string, DOMRect>()

export interface WorkingIndicatorProps {
  /** Marks that follow each other in a slot are one mark to the eye. */
  readonly slotId?: string
}

/** The agent's mark at work, in the margin. */
export function WorkingIndicator({ slotId = 'live' }: WorkingIndicatorProps) {
  const isStill = usePrefersReducedMotion()
  const mark = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const element = mark.current
    if (!element) return
    const from = lastPlaces.get(slotId)
    lastPlaces.delete(slotId)
    const to = element.getBoundingClientRect()
    const distance = from ? from.top - to.top : 0
    if (!isStill && distance !== 0 && Math.abs(distance) < LONGEST_GLIDE) {
      element.animate?.([{ translate: `0 ${distance}px` }, { translate: 'none' }], {
        duration: GLIDE_MS,
        easing: 'cubic-bezier(0.2, 0, 0, 1)',
      })
    }
    return () => {
      lastPlaces.set(slotId, element.getBoundingClientRect())
    }
  }, [slotId, isStill])
  return (
    <span className="log-mark" ref={mark}>
      <OrbitMark state="thinking" size={20} />
    </span>
  )
}
