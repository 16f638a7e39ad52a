/**
 * Lists and code take the Tab key for themselves. After Escape the next one leads out again: whoever
 * has no mouse could not go on to what follows otherwise.
 */
let leadsOut = false

/** Call it for each key that is pressed in the text. */
export function tabLeadsOut({ key }: { readonly key: string }): boolean {
  if (key === 'Shift') return false
  const leads = key === 'Tab' && leadsOut
  leadsOut = key === 'Escape'
  return leads
}
