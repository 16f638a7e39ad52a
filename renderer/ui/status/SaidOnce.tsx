import { useEffect, useState } from 'react'

const HEARD_AFTER_MS = 2000

interface SaidOnceProps {
  /** Asked until it has been heard. Draw it anew for what is news. */
  readonly says: () => string
}

/**
 * What a region says, for as long as it takes to hear it. A region says all that it holds again when a
 * dialog before it closes, and an answer is long.
 */
export function SaidOnce({ says }: SaidOnceProps) {
  const [isHeard, setIsHeard] = useState(false)
  const text = isHeard ? '' : says()
  const isSaid = text !== ''
  useEffect(() => {
    if (!isSaid) return undefined
    const timer = setTimeout(() => setIsHeard(true), HEARD_AFTER_MS)
    return () => clearTimeout(timer)
  }, [isSaid])
  return text
}
