import { movedSelection } from '../merge-text'

/** Shows another text in a field, with the caret at what it stood at. */
export function rewriteField(field: HTMLTextAreaElement, text: string): void {
  const { value, selectionStart, selectionEnd } = field
  field.value = text
  field.setSelectionRange(...movedSelection(value, text, [selectionStart, selectionEnd]))
}
