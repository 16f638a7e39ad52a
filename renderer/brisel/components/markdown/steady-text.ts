import { useEffect, useRef, useState } from 'react'

/** Smooth to the eye, and it leaves the page's thread to the person. */
const LEAST_PAUSE_MS = 50
const MOST_PAUSE_MS = 200
/** A torrent comes in larger steps, and its words do not fade in: nobody reads it as it flies by. */
const PAUSE_A_LETTER_MS = 0.15
const TORRENT_LETTERS = 300

const pauseAfter = (letters: number): number =>
  Math.min(MOST_PAUSE_MS, LEAST_PAUSE_MS + letters * PAUSE_A_LETTER_MS)

export interface SteadyText {
  readonly text: string
  /** How much came with the latest step. */
  readonly isTorrent: boolean
}

/** Follows a text that grows by many small steps in fewer larger ones. Its end comes at once. */
export function useSteadyText(text: string, complete: boolean): SteadyText {
  const [shown, setShown] = useState<SteadyText>({ text, isTorrent: false })
  const latest = useRef(text)
  const nextAt = useRef(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    latest.current = text
    if (complete || text === shown.text || timer.current !== undefined) return
    const show = (): void => {
      timer.current = undefined
      const letters = latest.current.length - shown.text.length
      nextAt.current = performance.now() + pauseAfter(letters)
      setShown({ text: latest.current, isTorrent: letters > TORRENT_LETTERS })
    }
    const wait = nextAt.current - performance.now()
    if (wait <= 0) show()
    else timer.current = setTimeout(show, wait)
  }, [text, complete, shown])
  useEffect(() => () => clearTimeout(timer.current), [])
  return complete ? { text, isTorrent: false } : shown
}
