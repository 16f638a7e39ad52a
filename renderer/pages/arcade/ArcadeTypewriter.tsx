/*
 * Shows a growing part of a text by a chain of timeouts and calls `onDone` once the whole text has
 * stood for a moment. A new text, speed or motion setting clears the pending timeout and starts
 * over. With reduced motion the whole text appears at once.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { usePrefersReducedMotion } from '../../ui'
import './arcade.css'

const REPORT_AFTER_MS = 350

export interface ArcadeTypewriterProps {
  readonly text: string
  /** Milliseconds a character. */
  readonly speed?: number
  readonly showCaret?: boolean
  readonly onDone?: () => void
  readonly style?: CSSProperties
}

/** Types a text out. It is read aloud as a whole, and takes its full room from the start. */
export function ArcadeTypewriter(props: ArcadeTypewriterProps) {
  const { text, speed = 38, showCaret = true, onDone, style } = props
  const isStill = usePrefersReducedMotion()
  // Splits by code points, so a surrogate pair is never cut in half.
  const characters = Array.from(text)
  const total = characters.length
  const [shown, setShown] = useState(0)
  const reported = useRef<string>(undefined)
  // Keeps the newest callback without making it a dependency below, where a new function on each
  // render would restart the typing.
  const latestOnDone = useRef(onDone)
  useEffect(() => {
    latestOnDone.current = onDone
  })

  useLayoutEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const report = () => {
      reported.current = text
      latestOnDone.current?.()
    }
    // Five characters at 38 ms are complete after 190 ms and reported 350 ms later.
    const type = (count: number) => {
      setShown(count)
      if (count < total) timer = setTimeout(type, speed, count + 1)
      else if (reported.current !== text) timer = setTimeout(report, isStill ? 0 : REPORT_AFTER_MS)
    }
    type(isStill ? total : 0)
    return () => clearTimeout(timer)
  }, [text, total, speed, isStill])

  return (
    <span className="arc-typed" style={style}>
      <span className="unseen">{text}</span>
      <span aria-hidden="true">
        {characters.slice(0, shown).join('')}
        {showCaret && <span className="arc-typed-caret" />}
        <span className="arc-typed-rest">{characters.slice(shown).join('')}</span>
      </span>
    </span>
  )
}
