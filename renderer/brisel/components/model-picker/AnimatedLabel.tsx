/*
 * Measures the label whenever its content changes, and animates it from the width kept from the
 * last measurement to the new one.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { usePrefersReducedMotion } from '../../../ui'
import './model-picker.css'

const DURATION_MS = 180

/** Text whose width follows it softly, so that what stands beside it does not jump. */
export function AnimatedLabel({ children }: { readonly children: ReactNode }) {
  const label = useRef<HTMLSpanElement>(null)
  const width = useRef(0)
  const still = usePrefersReducedMotion()
  // Runs before the browser paints, so the new width does not flash up ahead of the animation.
  useLayoutEffect(() => {
    const before = width.current
    const now = label.current?.offsetWidth ?? 0
    width.current = now
    // A former width of 0 is the first measurement: there is nothing to move from.
    if (still || before === 0 || now === 0 || before === now) return
    const frames = [{ width: `${before}px` }, { width: `${now}px` }]
    const move = label.current?.animate?.(frames, { duration: DURATION_MS, easing: 'ease-out' })
    return () => move?.cancel()
  }, [children, still])
  return (
    <span ref={label} className="animated-label cut">
      {children}
    </span>
  )
}
