import type { KeyboardEvent } from 'react'
import { isOfInputMethod } from '../../../shared/input-method'

/** Takes the Enter that sends a text, and answers whether it was one. With Shift it breaks the line. */
export function takeSendKey(event: KeyboardEvent): boolean {
  if (event.key !== 'Enter' || event.shiftKey || isOfInputMethod(event.nativeEvent)) return false
  event.preventDefault()
  return true
}
