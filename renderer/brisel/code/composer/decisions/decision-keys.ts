import type { KeyboardEvent } from 'react'

const PRESSED_INPUTS = new Set(['radio', 'checkbox', 'button', 'submit'])

/** Whether somebody writes there: a key then belongs to the text. */
export function isEditableTarget(target: EventTarget | null): boolean {
  if (target instanceof HTMLTextAreaElement) return true
  if (target instanceof HTMLInputElement) return !PRESSED_INPUTS.has(target.type)
  return target instanceof HTMLElement && target.isContentEditable
}

/** A key alone, and not in a text. */
export const isPlainKeyPress = (event: KeyboardEvent, key: string): boolean =>
  event.key === key &&
  !(event.shiftKey || event.altKey || event.metaKey || event.ctrlKey) &&
  !isEditableTarget(event.target)

/** Enter on a button presses that button. */
export const isOnButton = ({ target }: Pick<KeyboardEvent, 'target'>): boolean =>
  target instanceof Element && target.closest('button') !== null
