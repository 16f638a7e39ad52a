import { caretOffset, placeCaret, selectionIn } from './caret'
import type { DocEditableHandle } from './DocEditable'
import { tellInput } from './format'

/** Marks as they are written in plain text, at its end. */
const TYPED_MARKS: readonly (readonly [tag: string, typed: RegExp])[] = [
  ['strong', /(?<!\*)\*\*([^\s*]|[^\s*][^*]*[^\s*])\*\*$/],
  ['em', /(?<![*\p{L}\p{N}])\*([\p{L}\p{N}]|[\p{L}\p{N}"“„][^*]*[^\s*])\*$/u],
  ['s', /~~([^\s~]|[^\s~][^~]*[^\s~])~~$/],
  ['code', /(?<![`\p{L}\p{N}])`([^`]+)`$/u],
]

interface TypedMark {
  readonly tag: string
  /** With the marks around it. */
  readonly range: Range
  readonly text: string
}

/** The mark that ends so many characters before the caret. */
function findTypedMark(element: HTMLElement, distance: number): TypedMark | null {
  const range = selectionIn(element)?.range.cloneRange()
  const node = range?.startContainer
  if (!range?.collapsed || !(node instanceof Text) || node.parentElement?.closest('code'))
    return null
  const end = Math.max(0, range.startOffset - distance)
  const before = node.data.slice(0, end)
  if (!/[*~`]$/.test(before) || /[*~`]/.test(node.data.charAt(end))) return null
  for (const [tag, typed] of TYPED_MARKS) {
    const match = typed.exec(before)
    if (!match) continue
    range.setStart(node, match.index)
    range.setEnd(node, end)
    return { tag, range, text: match[1] ?? '' }
  }
  return null
}

/**
 * Makes marks of those that were typed. Only what follows shows that one is complete: the next
 * character or word, or the end of the line. An undo brings back the text as it was typed.
 * @param distance how much stands between the mark and the caret
 */
export function takeTypedMark({ el, flush }: DocEditableHandle, distance: number): void {
  const found = el && findTypedMark(el, distance)
  if (!el || !found) return
  flush()
  const { tag, range, text } = found
  const caret = (caretOffset(el) ?? 0) - (range.toString().length - text.length)
  const mark = document.createElement(tag)
  mark.textContent = text
  range.deleteContents()
  range.insertNode(mark)
  placeCaret(el, caret)
  tellInput(el)
}
