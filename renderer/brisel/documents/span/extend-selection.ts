import { isTextBlock } from '../../../../shared/documents/document'
import type { DocEditor } from '../body/editor'
import { drawnBlock } from '../near/show-block'
import { caretInfo, caretOnEdgeLine, keyAsRead, readableText } from '../text/caret'
import { textFieldAround, textFieldIn } from '../text/text-fields'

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

const UP_KEYS: readonly string[] = ['ArrowUp', 'PageUp', 'Home', 'ArrowLeft']
const DOWN_KEYS: readonly string[] = ['ArrowDown', 'PageDown', 'End', 'ArrowRight']

/**
 * The caret goes on from one end of what was selected, in the text that has it. The browser would take it to
 * where there is no text, and nothing could be written.
 */
export function leaveSelection({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
  // By themselves, left and right lead to an end, and no further.
  const isStep = (key === 'ArrowLeft' || key === 'ArrowRight') && !(ctrlKey || altKey || metaKey)
  if (shiftKey || isStep) return
  if (UP_KEYS.includes(key)) getSelection()?.collapseToStart()
  if (DOWN_KEYS.includes(key)) getSelection()?.collapseToEnd()
}

/**
 * Takes the end of a selection to the next text, past the tables and charts between, where the browser
 * would leave it. Answers whether there were any.
 */
export function passObjects(editor: DocEditor, event: KeyboardEvent): boolean {
  const selection = getSelection()
  const field = textFieldAround(selection?.focusNode ?? null)
  if (!selection || !field || !event.key.startsWith('Arrow') || !leadsOut(event, field)) {
    return false
  }
  const isUp = ['ArrowUp', 'ArrowLeft'].includes(keyAsRead(event.key, field))
  const id = field.dataset['block'] ?? ''
  const at = editor.blocks.findIndex((block) => block.id === id)
  const text = editor.textBeside(id, isUp ? 'up' : 'down')
  if (!text || text === editor.blocks[isUp ? at - 1 : at + 1]) return false
  const next = textFieldIn(drawnBlock(text.id))
  if (!next) return false
  event.preventDefault()
  selection.extend(next, isUp ? next.childNodes.length : 0)
  return true
}

/** From the first text of the page to the last, where all of one is selected already. */
export function allTexts(
  { blocks }: DocEditor,
  field: HTMLElement,
): readonly [first: HTMLElement, last: HTMLElement] | null {
  const text = readableText(field)
  const isWhole = text === '' || getSelection()?.toString().trim() === text.trim()
  const ends = [blocks.find(isTextBlock), blocks.findLast(isTextBlock)]
  if (!isWhole || ends[0] === ends[1]) return null
  const [first, last] = ends.map((block) => block && textFieldIn(drawnBlock(block.id)))
  return first && last ? [first, last] : null
}
