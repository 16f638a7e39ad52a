/*
 * Steps through earlier prompts by index, where 0 is the one shown first and higher numbers lie
 * further back. It keeps the unsent text until the person steps forward past index 0.
 */
import { useState } from 'react'

interface Browsing {
  readonly index: number
  readonly shown: string
  /** What was written before. */
  readonly before: string
}

/** Earlier prompts, as a shell brings them back. Whoever changes one has left them. */
export function usePromptHistory(
  history: readonly string[],
  text: string,
  show: (text: string) => void,
) {
  const [state, setState] = useState<Browsing | null>(null)
  // Compared while rendering, so an edit ends the browsing without any handler for it.
  const browsing = state?.shown === text ? state : null
  const go = (index: number, before: string) => {
    const shown = history[index]
    // An empty history ends here, since older then asks for index 0 and finds nothing.
    if (shown === undefined) return
    setState({ index, shown, before })
    show(shown)
  }
  return {
    isBrowsing: browsing !== null,
    older: () =>
      browsing
        ? go(Math.min(browsing.index + 1, history.length - 1), browsing.before)
        : go(0, text),
    newer: () => {
      if (!browsing) return
      if (browsing.index > 0) return go(browsing.index - 1, browsing.before)
      setState(null)
      show(browsing.before)
    },
  }
}
