import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'

/**
 * Lists, code and tables take the Tab key for themselves, but not from who is on the way through the page with
 * it: that would move each list that they pass, and hold them in the last cell with one new row after the
 * other. So it leads on for whoever has come with it, or has pressed Escape, until they do anything else.
 */
let leadsOn = false

/** Whether what has the focus must leave this key alone. */
export const tabLeadsOut = ({ key }: { readonly key: string }): boolean => key === 'Tab' && leadsOn

function noteWay({ key, defaultPrevented }: KeyboardEvent): void {
  if (key === 'Shift') return
  if (key === 'Tab') leadsOn ||= !defaultPrevented
  else leadsOn = key === 'Escape'
}

/** Whoever presses somewhere means to write, as does who has just opened the page. */
function noteArrival(): void {
  leadsOn = false
}

/**
 * Hears where in the window people come from, beside the page too, and each key once that has been taken by what
 * has a use for it. Gives back how to end it.
 */
export function watchWay(): () => void {
  noteArrival()
  return endAll([onEvent(window, 'keydown', noteWay), onEvent(window, 'pointerup', noteArrival)])
}
