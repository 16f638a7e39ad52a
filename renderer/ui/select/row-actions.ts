import type { FocusEvent, KeyboardEvent } from 'react'
import { isComposing } from '../fields/composing'

/** These belong to the button itself, or to the list as a whole. */
const LEFT_ALONE: ReadonlySet<string> = new Set(['Escape', 'Shift', 'Control', 'Alt', 'Meta'])

function onKeyDownCapture(event: KeyboardEvent<HTMLElement>): void {
  // Tab goes through what an input method proposes.
  if (isComposing(event)) return
  const { key, target, currentTarget } = event
  const field = currentTarget.querySelector('input')
  const row = currentTarget.querySelector('[data-highlighted]')
  const stops = [field, ...(row?.querySelectorAll('button') ?? [])]
  const at = stops.findIndex((stop) => stop === target)
  if (key === 'Tab') {
    const next = at < 0 ? null : stops[at + (event.shiftKey ? -1 : 1)]
    // Behind the last one comes what stands below the list.
    if (!next) return
    event.preventDefault()
    event.stopPropagation()
    next.focus()
    return
  }
  if (at <= 0 || LEFT_ALONE.has(key)) return
  // The row must not take the press for its own.
  if (key === 'Enter' || key === ' ') event.stopPropagation()
  else field?.focus()
}

/** The toolkit would give the focus back to the field at once. */
function onFocus(event: FocusEvent & { preventBaseUIHandler?: () => void }): void {
  if (event.target instanceof HTMLButtonElement) event.preventBaseUIHandler?.()
}

/**
 * The list keeps the focus in its search field, so that typing always searches. From there Tab goes
 * through the buttons of the row that is highlighted, and any other key leads back to the field.
 */
export const rowActionHandlers = { onKeyDownCapture, onFocus }
