import { useRef } from 'react'
import type { TextInsertion } from './insert-text'
import type { TextPlace } from './use-text-place'

/** Makes a longer text of the one there. */
export type Lengthen = (text: string) => string

/**
 * Writes at the end of a text while the person writes in it, too: their caret, their focus and what they
 * are just composing stay as they are.
 */
export function useAppending({ area, insert }: TextPlace, onText: (text: string) => void) {
  const waiting = useRef<readonly Lengthen[] | null>(null)
  const append = (lengthen: Lengthen, phrase?: TextInsertion['phrase']): void => {
    const field = area.current
    if (!field) return
    if (waiting.current) {
      waiting.current = [...waiting.current, lengthen]
      return
    }
    const { value, selectionStart, selectionEnd } = field
    const next = lengthen(value)
    if (document.activeElement !== field) return onText(next)
    const isAtEnd = selectionStart === value.length
    const text = next.slice(value.length)
    insert(
      { from: value.length, to: value.length, text, phrase },
      isAtEnd ? [next.length, next.length] : [selectionStart, selectionEnd],
    )
  }
  return {
    append,
    composing: {
      onCompositionStart() {
        waiting.current ??= []
      },
      onCompositionEnd() {
        // The browser writes down what was composed after this.
        setTimeout(() => {
          const held = waiting.current ?? []
          waiting.current = null
          for (const lengthen of held) append(lengthen)
        })
      },
    },
  }
}
