import { useEffect, useState } from 'react'
import { usePrefersReducedMotion } from '../../../../ui'

const STEP_MS = 30
const STEPS = 50

/** Shows a text bit by bit, within about fifty steps however long it is. */
export function useStaggeredReveal(text: string, { reduced = false } = {}): string {
  const isAtOnce = usePrefersReducedMotion() || reduced
  const [shown, setShown] = useState(0)
  const { length } = text
  const isDone = isAtOnce || shown >= length
  useEffect(() => {
    if (isDone) return
    const grow = Math.max(1, Math.ceil(length / STEPS))
    const timer = setInterval(() => setShown((count) => Math.min(length, count + grow)), STEP_MS)
    return () => clearInterval(timer)
  }, [isDone, length])
  return isDone ? text : text.slice(0, shown)
}
