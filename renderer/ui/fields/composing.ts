import type { KeyboardEvent, KeyboardEventHandler } from 'react'
import { isOfInputMethod } from '../../../shared/input-method'

/** Whether a key belongs to text that is still being composed. */
export const isComposing = ({ nativeEvent }: Pick<KeyboardEvent, 'nativeEvent'>): boolean =>
  isOfInputMethod(nativeEvent)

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
