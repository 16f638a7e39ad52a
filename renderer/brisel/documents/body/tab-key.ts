/**
 * Lists, code and tables take the Tab key for themselves, but not from who is on the way through the page with
 * it: that would move each list that they pass, and hold them in the last cell with one new row after the
 * other. So it leads on for whoever has come with it, or has pressed Escape, until they do anything else.
 */
let leadsOn = false

/** Whether what has the focus must leave this key alone. */
export const tabLeadsOut = ({ key }: { readonly key: string }): boolean => key === 'Tab' && leadsOn

/** Call it for each key that is pressed anywhere in the page, once that has taken what it has a use for. */
export function noteWay({
  key,
  defaultPrevented,
}: Pick<KeyboardEvent, 'key' | 'defaultPrevented'>): void {
  if (key === 'Shift') return
  if (key === 'Tab') leadsOn ||= !defaultPrevented
  else leadsOn = key === 'Escape'
}

/** Whoever presses somewhere means to write there. */
export function noteArrival(): void {
  leadsOn = false
}
