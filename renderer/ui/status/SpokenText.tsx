import { useEffect, useState } from 'react'
import { SaidOnce } from './SaidOnce'

/** A region speaks of what changes in it, not of what it came with. */
const AFTER_MS = 100

export interface SpokenTextProps {
  readonly children: string
  /** Interrupts what is being read. */
  readonly urgent?: boolean
}

/** Says a text to those who hear the page, a moment after it came. */
export function SpokenText({ children, urgent = false }: SpokenTextProps) {
  const [said, setSaid] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setSaid(children), AFTER_MS)
    return () => clearTimeout(timer)
  }, [children])
  return (
    <span
      className="unseen"
      role={urgent ? 'alert' : undefined}
      aria-live={urgent ? undefined : 'polite'}
    >
      <SaidOnce key={said} says={() => said} />
    </span>
  )
}
