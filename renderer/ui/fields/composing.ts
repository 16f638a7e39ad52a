import type { KeyboardEvent, KeyboardEventHandler } from 'react'
import { isOfInputMethod } from '../../../shared/input-method'

/** Whether a key belongs to text that is still being composed. */
export const isComposing = ({ nativeEvent }: Pick<KeyboardEvent, 'nativeEvent'>): boolean =>
  isOfInputMethod(nativeEvent)

/** Takes the Enter that sends a text, and answers whether it was one. With Shift it breaks the line. */
export function takeSendKey(event: KeyboardEvent): boolean {
  if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return false
  event.preventDefault()
  return true
}

/**
 * Keeps the keys of an input method inside the field: the Enter that accepts a word must not
 * submit, and the Escape that drops it must not close a dialog.
 */
export function ownKeysOnly<T>(onKeyDown?: KeyboardEventHandler<T>): KeyboardEventHandler<T> {
  return (event) => {
    if (isComposing(event)) event.stopPropagation()
    else onKeyDown?.(event)
  }
}
