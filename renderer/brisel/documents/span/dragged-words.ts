import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { copyWords } from './clipboard'

const fieldAround = (node: Node | null): Element | null =>
  node?.parentElement?.closest('.doc-editable') ?? null

function begin({ dataTransfer, target }: DragEvent): void {
  const selection = getSelection()
  if (!dataTransfer || !selection || !(target instanceof Text)) return
  const field = fieldAround(target)
  const isWithin = field?.contains(selection.anchorNode) && field.contains(selection.focusNode)
  if (isWithin) copyWords(dataTransfer, selection)
}

/** The caret stands where they were let go, and where they came from they are gone. */
function drop(event: InputEvent): void {
  const { dataTransfer: clipboardData, inputType, target } = event
  if (inputType !== 'insertFromDrop' || !clipboardData || target instanceof HTMLTextAreaElement)
    return
  event.preventDefault()
  const paste = { clipboardData, bubbles: true, cancelable: true }
  target?.dispatchEvent(new ClipboardEvent('paste', paste))
}

/**
 * Words that are dragged go in as pasted ones do. The browser would bring along the letters' size, font and
 * colour from where they stood, and run lines together. Answers how to stop.
 */
export const takeDraggedWords = (page: HTMLElement): (() => void) =>
  endAll([onEvent(page, 'dragstart', begin), onEvent(page, 'beforeinput', drop)])
