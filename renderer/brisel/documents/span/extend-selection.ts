import { caretInfo, caretOnEdgeLine, keyAsRead, readableText } from '../text/caret'
import { textFieldAround, textFieldIn, textFieldsIn } from '../text/text-fields'

/** Whether a key takes the end of a selection out of the text in which it lies. */
export function leadsOut(event: KeyboardEvent, field: HTMLElement): boolean {
  const key = keyAsRead(event.key, field)
  const selection = getSelection()
  if (!selection?.focusNode) return false
  const edge = document.createRange()
  edge.setStart(selection.focusNode, selection.focusOffset)
  if (key === 'ArrowLeft') return caretInfo(field, edge).atStart
  if (key === 'ArrowRight') return caretInfo(field, edge).atEnd
  if (key === 'ArrowUp') return caretOnEdgeLine(field, 'top', edge)
  if (key === 'ArrowDown') return caretOnEdgeLine(field, 'bottom', edge)
  return (event.ctrlKey || event.metaKey) && (key === 'Home' || key === 'End')
}

/**
 * Takes the end of a selection to the next text, past the tables and charts between, where the browser
 * would leave it. Answers whether there were any.
 */
export function passObjects(page: HTMLElement, event: KeyboardEvent): boolean {
  const selection = getSelection()
  const field = textFieldAround(selection?.focusNode ?? null)
  if (!selection || !field || !event.key.startsWith('Arrow') || !leadsOut(event, field)) {
    return false
  }
  const isUp = ['ArrowUp', 'ArrowLeft'].includes(keyAsRead(event.key, field))
  const blocks = [...page.querySelectorAll('.doc-block')]
  const at = blocks.findIndex((block) => block.contains(field))
  const others = isUp ? blocks.slice(0, at).toReversed() : blocks.slice(at + 1)
  const fields = others.map(textFieldIn)
  const next = fields.find((one) => one !== null)
  if (fields[0] || !next) return false
  event.preventDefault()
  selection.extend(next, isUp ? next.childNodes.length : 0)
  return true
}

/** From the first text of the page to the last, where all of one is selected already. */
export function allTexts(
  page: HTMLElement,
  field: HTMLElement,
): readonly [first: HTMLElement, last: HTMLElement] | null {
  const text = readableText(field)
  const isWhole = text === '' || getSelection()?.toString().trim() === text.trim()
  const fields = textFieldsIn(page)
  const [first, last] = [fields[0], fields.at(-1)]
  return isWhole && first && last && first !== last ? [first, last] : null
}
