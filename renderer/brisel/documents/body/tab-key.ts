/**
 * Lists and code take the Tab key for themselves, but not from who is on the way through the page with it:
 * that would move each list that they pass, and hold them in the last one. So it leads on for whoever has come
 * with it, or has pressed Escape, until they do anything else.
 */
let leadsOn = false

/** Call it for each key that is pressed in the text. */
export function tabLeadsOut({ key }: { readonly key: string }): boolean {
  if (key !== 'Tab' && key !== 'Shift') leadsOn = key === 'Escape'
  return key === 'Tab' && leadsOn
}

/** Call it for each key that is pressed anywhere in the page, once that has taken what it has a use for. */
export function noteWay({
  key,
  defaultPrevented,
}: Pick<KeyboardEvent, 'key' | 'defaultPrevented'>): void {
  if (key === 'Tab') leadsOn = !defaultPrevented
  else if (key !== 'Shift' && key !== 'Escape') leadsOn = false
}

/** Whoever presses somewhere means to write there. */
export function noteArrival(): void {
  leadsOn = false
}
