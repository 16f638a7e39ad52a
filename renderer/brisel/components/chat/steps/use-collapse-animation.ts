import { useEffect, useState } from 'react'
import { usePrefersReducedMotion } from '../../../../ui'

const FOLD_MS = 220

export interface CollapseOptions {
  readonly durationMs?: number
}

/** What a fold shows: while it closes its content stays for as long as that takes. */
export function useCollapseAnimation(
  open: boolean,
  { durationMs = FOLD_MS }: CollapseOptions = {},
): { readonly mounted: boolean; readonly folded: boolean } {
  const isStill = usePrefersReducedMotion()
  const [mounted, setMounted] = useState(open)
  const [unfolded, setUnfolded] = useState(open)
  if (open && !mounted) setMounted(true)
  if (!open && unfolded) setUnfolded(false)
  // It opens one frame after its content is there.
  useEffect(() => {
    if (!open || unfolded) return
    const frame = requestAnimationFrame(() => setUnfolded(true))
    return () => cancelAnimationFrame(frame)
  }, [open, unfolded])
  useEffect(() => {
    if (open || !mounted) return
    const timer = setTimeout(() => setMounted(false), isStill ? 0 : durationMs)
    return () => clearTimeout(timer)
  }, [open, mounted, isStill, durationMs])
  return { mounted: open || mounted, folded: !open || !(unfolded || isStill) }
}
