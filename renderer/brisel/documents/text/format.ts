import { selectionIn } from './caret'

type InlineFormat = 'bold' | 'italic' | 'strike' | 'code'

const COMMANDS = { bold: 'bold', italic: 'italic', strike: 'strikeThrough' } as const

/** Tells a text field that it was changed, as typing does. */
export const tellInput = (element: HTMLElement): void =>
  void element.dispatchEvent(new InputEvent('input', { bubbles: true }))

/** Puts an element around what is selected. Answers whether that could be done. */
export function wrapSelection(
  element: HTMLElement,
  tag: string,
  attributes: Readonly<Record<string, string>> = {},
): boolean {
  const found = selectionIn(element)
  if (!found || found.range.collapsed) return false
  const { range, selection } = found
  const wrapper = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) wrapper.setAttribute(name, value)
  try {
    wrapper.append(range.extractContents())
    range.insertNode(wrapper)
  } catch {
    return false
  }
  selection.removeAllRanges()
  const inside = document.createRange()
  inside.selectNodeContents(wrapper)
  selection.addRange(inside)
  return true
}

/** Takes the code mark off the text in which the whole selection lies. */
function unwrapCode(element: HTMLElement): boolean {
  const found = selectionIn(element)
  const container = found?.range.commonAncestorContainer
  const around = container instanceof Element ? container : container?.parentElement
  const code = around?.closest('code')
  if (!code || !element.contains(code)) return false
  const text = document.createTextNode(code.textContent)
  code.replaceWith(text)
  const range = document.createRange()
  range.selectNodeContents(text)
  found?.selection.removeAllRanges()
  found?.selection.addRange(range)
  return true
}

/** Puts a mark on what is selected, or takes it off again. */
export function applyInlineFormat(format: InlineFormat, element: HTMLElement): void {
  if (format !== 'code') {
    document.execCommand(COMMANDS[format])
    return
  }
  if (unwrapCode(element) || wrapSelection(element, 'code')) tellInput(element)
}
