import { useEffect, useRef, useState } from 'react'

/** Smooth to the eye, and it leaves the page's thread to the person. */
const LEAST_PAUSE_MS = 50
const FRAME_MS = 16
const MOST_PAUSE_MS = 200
/** A torrent comes in larger steps, and its words do not fade in: nobody reads it as it flies by. */
const PAUSE_A_LETTER_MS = 0.15
const TORRENT_LETTERS = 300
/** What a busy page could not draw in time comes in several steps: a key press must not wait for all. */
const MOST_LETTERS = 3000

/** How long a step may stand before the next one. */
export const pauseAfter = (letters: number): number =>
  Math.min(MOST_PAUSE_MS, LEAST_PAUSE_MS + letters * PAUSE_A_LETTER_MS)

/** The next lines of a text, or all that is new. */
function nextStep(shown: string, text: string): string {
  const end = text.indexOf('\n', shown.length + MOST_LETTERS)
  return end !== -1 && text.startsWith(shown) ? text.slice(0, end) : text
}

/** A row that follows none, with what there is of the line under it. */
const OPENING_TABLE = /(?<=^|\n)(?<!(?:^|\n) {0,3}\|[^\n]*\n) {0,3}\|[^\n]*(?:\n[ \t|:-]*)?$/
const LONGEST_HEAD = 2000

/** The row, the line under it, and the one before them: this is looked at with each piece of an answer. */
function lastThreeLines(text: string): string {
  let start = text.length
  for (let line = 0; line < 3 && start > 0; line += 1) start = text.lastIndexOf('\n', start - 1)
  return text.slice(Math.max(start, text.length - LONGEST_HEAD, 0))
}

/** Until the line under it has come, the head of a table would show as text between bars. */
export function withoutOpeningTable(text: string): string {
  const head = OPENING_TABLE.exec(lastThreeLines(text))?.[0] ?? ''
  return text.slice(0, text.length - head.length)
}

export interface SteadyText {
  readonly text: string
  /** How much came with the latest step. */
  readonly isTorrent: boolean
}

/** Follows a text that grows by many small steps in fewer larger ones. Its end comes at once. */
export function useSteadyText(given: string, complete: boolean): SteadyText {
  const text = complete ? given : withoutOpeningTable(given)
  const [shown, setShown] = useState<SteadyText>({ text, isTorrent: false })
  const latest = useRef(text)
  const nextAt = useRef(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    latest.current = text
    if (complete || text === shown.text || timer.current !== undefined) return
    const show = (): void => {
      timer.current = undefined
      const next = nextStep(shown.text, latest.current)
      const letters = next.length - shown.text.length
      const isBehind = next.length < latest.current.length
      nextAt.current = performance.now() + (isBehind ? LEAST_PAUSE_MS : pauseAfter(letters))
      setShown({ text: next, isTorrent: letters > TORRENT_LETTERS })
    }
    const wait = nextAt.current - performance.now()
    if (wait <= FRAME_MS) show()
    else timer.current = setTimeout(show, wait)
  }, [text, complete, shown])
  useEffect(() => () => clearTimeout(timer.current), [])
  return complete ? { text, isTorrent: false } : shown
}
