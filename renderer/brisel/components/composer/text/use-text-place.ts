import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import {
  isSelected,
  type Selection,
  type TextInsertion,
  typeInto,
  withInsertion,
} from './insert-text'

/** Where in its field a person writes, and how the composer itself writes there. */
export interface TextPlace {
  readonly area: RefObject<HTMLTextAreaElement | null>
  readonly caret: number
  readonly setCaret: (caret: number) => void
  readonly isFocused: boolean
  readonly setIsFocused: (isFocused: boolean) => void
  readonly insert: (insertion: TextInsertion, selection: Selection) => void
}

export function useTextPlace(text: string, onText: (text: string) => void): TextPlace {
  const area = useRef<HTMLTextAreaElement>(null)
  const [caret, setCaret] = useState(0)
  const [isFocused, setIsFocused] = useState(false)
  // A draft is written on at its end.
  const pending = useRef<Selection | null>([text.length, text.length])
  const insert = (insertion: TextInsertion, selection: Selection) => {
    const field = area.current
    if (!field) return
    if (!typeInto(field, insertion)) {
      onText(withInsertion(field.value, insertion))
      pending.current = selection
    }
    // The rest of a phrase follows: see `typeInto`.
    const isThere = insertion.phrase && isSelected(field, selection)
    if (!isThere) field.setSelectionRange(...selection)
    setCaret(selection[0])
  }
  useLayoutEffect(() => keepTextOnce(area.current), [])
  useLayoutEffect(() => {
    if (!pending.current) return
    area.current?.setSelectionRange(...pending.current)
    pending.current = null
  })
  return { area, caret, setCaret, isFocused, setIsFocused, insert }
}

/**
 * React also writes each new text down as the one that a form would go back to. For every key, the
 * browser would copy the whole text and look through the styles around the field.
 */
function keepTextOnce(area: HTMLTextAreaElement | null): void {
  if (!area) return
  // While the page is developed, React runs this twice.
  const configurable = true
  Object.defineProperty(area, 'defaultValue', {
    configurable,
    get: () => area.value,
    set: () => {},
  })
}
