/** Changes a text area as typing does, so that the person can undo it. */

export interface TextInsertion {
  readonly from: number
  readonly to: number
  readonly text: string
}

/** @returns false where the page cannot type by itself, and nothing has changed */
export function typeInto(area: HTMLTextAreaElement, { from, to, text }: TextInsertion): boolean {
  area.focus()
  area.setSelectionRange(from, to)
  if (text === '' && from === to) return true
  // The only way in which a change by the page joins the field's own undo history.
  return document.execCommand?.(text === '' ? 'delete' : 'insertText', false, text) ?? false
}

export const withInsertion = (value: string, { from, to, text }: TextInsertion): string =>
  value.slice(0, from) + text + value.slice(to)
