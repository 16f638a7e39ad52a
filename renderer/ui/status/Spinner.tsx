/*
 * Steps through a string of characters on a timer and stands still for those who prefer reduced
 * motion.
 */
import { type ComponentPropsWithRef, useEffect, useState } from 'react'
import { cx } from '../cx'
import { usePrefersReducedMotion } from '../motion'
import './status.css'

/**
 * Ten characters of one code unit each, so length and index agree; at 80 ms a turn takes 800 ms.
 */
const FRAMES = '⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏'

export interface SpinnerProps extends ComponentPropsWithRef<'span'> {
  readonly intervalMs?: number
}

/** One character that turns; what goes on is said in words beside it. */
export function Spinner({ intervalMs = 80, className, ...rest }: SpinnerProps) {
  const [frame, setFrame] = useState(0)
  const still = usePrefersReducedMotion()
  useEffect(() => {
    // The frame reached so far stays visible.
    if (still) return
    const timer = setInterval(() => setFrame((now) => (now + 1) % FRAMES.length), intervalMs)
    return () => clearInterval(timer)
  }, [intervalMs, still])
  return (
    <span className={cx('spinner', className)} aria-hidden="true" {...rest}>
      {FRAMES[frame]}
    </span>
  )
}
