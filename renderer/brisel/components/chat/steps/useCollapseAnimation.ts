/*
 * Turns one open flag into two answers: whether the content is rendered, and whether it is folded.
 */
import { useEffect, useState } from 'react'
import { usePrefersReducedMotion } from '../../../../ui'

const FOLD_MS = 220

export interface CollapseOptions {
  readonly animateOpen?: boolean
  readonly durationMs?: number
}

/** What a fold shows: while it closes its content stays for as long as that takes. */
export function useCollapseAnimation(
  open: boolean,
  { animateOpen = true, durationMs = FOLD_MS }: CollapseOptions = {},
): { readonly mounted: boolean; readonly folded: boolean } {
  const isStill = usePrefersReducedMotion()
  const [stays, setStays] = useState(open)
  // Starts folded even when open, unless opening is not animated, so that there is a change to
  // animate.
  const [unfolded, setUnfolded] = useState(open && !animateOpen)
  useEffect(() => {
    if (open) {
      setStays(true)
      // The content is drawn folded first and unfolds a frame later.
      const frame = requestAnimationFrame(() => setUnfolded(true))
      return () => cancelAnimationFrame(frame)
    }
    setUnfolded(false)
    const timer = setTimeout(() => setStays(false), isStill ? 0 : durationMs)
    // Opening again in time cancels the removal.
    return () => clearTimeout(timer)
  }, [open, isStill, durationMs])
  const isAtOnce = isStill || !animateOpen
  // `open` counts by itself, so the content is there before the effect has run.
  return { mounted: open || (stays && !isStill), folded: !open || !(unfolded || isAtOnce) }
}
