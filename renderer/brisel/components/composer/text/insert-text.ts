/** Changes a text area as typing does, so that the person can undo it. */
import { escapeHtml } from '../../../../../shared/text/escape-html'

export interface TextInsertion {
  readonly from: number
  readonly to: number
  readonly text: string
  /** Pieces of a phrase are undone together. */
  readonly phrase?: 'begins' | 'continues'
}

/** `insertText` takes each line as a step of its own: a long log would hold the page for minutes. */
const MANY_LINES = 20

/** @returns false where the page cannot type by itself, and nothing has changed */
export function typeInto(area: HTMLTextAreaElement, insertion: TextInsertion): boolean {
  const { from, to, text, phrase } = insertion
  area.focus()
  // The browser begins a new step wherever the caret is set, also to where it is.
  if (phrase !== 'continues' || !isSelected(area, [from, to])) area.setSelectionRange(from, to)
  if (text === '' && from === to) return true
  // The only way in which a change by the page joins the field's own undo history.
  const change = (command: string, value?: string) =>
    document.execCommand?.(command, false, value) ?? false
  if (text === '') return change('delete')
  const isLong = text.split('\n', MANY_LINES).length === MANY_LINES
  return (isLong && change('insertHTML', escapeHtml(text))) || change('insertText', text)
}

export type Selection = readonly [start: number, end: number]

export const isSelected = (area: HTMLTextAreaElement, [start, end]: Selection): boolean =>
  area.selectionStart === start && area.selectionEnd === end

export const withInsertion = (value: string, { from, to, text }: TextInsertion): string =>
  value.slice(0, from) + text + value.slice(to)
