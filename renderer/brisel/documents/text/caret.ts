import { isRightToLeft } from '../../../../shared/text/right-to-left'
import type { CaretPlace } from '../editing/edit-result'
import { serializeInline } from './serialize'

/** The selection and its range, where both ends lie in an element. */
export function selectionIn(
  element: HTMLElement,
): { readonly selection: Selection; readonly range: Range } | null {
  const selection = getSelection()
  if (!selection || selection.rangeCount === 0) return null
  const range = selection.getRangeAt(0)
  const isInside = element.contains(range.startContainer) && element.contains(range.endContainer)
  return isInside ? { selection, range } : null
}

const lengthOf = (node: Node): number =>
  node instanceof Text ? node.length : node.nodeName === 'BR' ? 1 : 0

/** Every text and line break of an element, in order. */
function* pieces(element: HTMLElement): Generator<Node> {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) if (lengthOf(walker.currentNode) > 0) yield walker.currentNode
}

/** The text as it is read, chips included. */
export const readableText = (element: HTMLElement): string =>
  Array.from(pieces(element), (node) => (node instanceof Text ? node.data : '\n')).join('')

/** How many characters stand before a place, as the text is read. */
function offsetOf(element: HTMLElement, container: Node, at: number): number {
  const before = document.createRange()
  before.setStart(element, 0)
  before.setEnd(container, at)
  let count = 0
  for (const node of pieces(element)) {
    if (node === container) return count + at
    if (before.comparePoint(node, 0) > 0) return count
    const isWhole = node instanceof Text || before.intersectsNode(node)
    if (isWhole) count += lengthOf(node)
  }
  return count
}

export function caretOffset(element: HTMLElement): number | null {
  const found = selectionIn(element)
  return found && offsetOf(element, found.range.startContainer, found.range.startOffset)
}

export interface CaretInfo {
  /** Whether the selection lies in the element at all. */
  readonly has: boolean
  readonly collapsed: boolean
  readonly atStart: boolean
  readonly atEnd: boolean
  readonly start?: number
  readonly end?: number
}

const NO_CARET: CaretInfo = { has: false, collapsed: true, atStart: false, atEnd: false }

/** A line break at the very end only makes room for the caret. */
function readableLength(element: HTMLElement): number {
  const all = [...pieces(element)]
  const length = all.reduce((sum, node) => sum + lengthOf(node), 0)
  const last = all.at(-1)
  const endsInBreak = last?.nodeName === 'BR' || (last instanceof Text && last.data.endsWith('\n'))
  return endsInBreak ? length - 1 : length
}

export function caretInfo(element: HTMLElement, range = selectionIn(element)?.range): CaretInfo {
  if (!range) return NO_CARET
  const { collapsed } = range
  const start = offsetOf(element, range.startContainer, range.startOffset)
  const end = collapsed ? start : offsetOf(element, range.endContainer, range.endOffset)
  const atStart = collapsed && start === 0
  return {
    has: true,
    collapsed,
    start,
    end,
    atStart,
    atEnd: collapsed && end >= readableLength(element),
  }
}

const USUAL_LINE_PX = 22
/** So much of a line may lie between the caret and the edge of the first or last one. */
const OF_A_LINE = 0.8

/** Whether the caret stands in the first or the last line that can be seen. */
export function caretOnEdgeLine(
  element: HTMLElement,
  edge: 'top' | 'bottom',
  range = selectionIn(element)?.range,
): boolean {
  if (!range?.collapsed) return false
  const [caret] = range.getClientRects()
  if (!caret || (caret.top === 0 && caret.bottom === 0)) {
    const { atStart, atEnd } = caretInfo(element, range)
    return edge === 'top' ? atStart : atEnd
  }
  const line = Number.parseFloat(getComputedStyle(element).lineHeight) || USUAL_LINE_PX
  const box = element.getBoundingClientRect()
  const distance = edge === 'top' ? caret.top - box.top : box.bottom - caret.bottom
  return distance < line * OF_A_LINE
}

const TURNED: Readonly<Record<string, string>> = {
  ArrowLeft: 'ArrowRight',
  ArrowRight: 'ArrowLeft',
}

/** The key that does the same in English: in Arabic and Hebrew, the left arrow leads on. */
export function keyAsRead(key: string, element: HTMLElement): string {
  const turned = TURNED[key]
  return turned && isRightToLeft(readableText(element)) ? turned : key
}

/** Which way an arrow key leads out of a text, if it does. */
export function arrowWay(
  event: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'altKey' | 'ctrlKey' | 'metaKey'>,
  element: HTMLElement,
): 'up' | 'down' | null {
  if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) return null
  const leads: Readonly<Record<string, () => boolean>> = {
    ArrowUp: () => caretOnEdgeLine(element, 'top'),
    ArrowLeft: () => caretInfo(element).atStart,
    ArrowDown: () => caretOnEdgeLine(element, 'bottom'),
    ArrowRight: () => caretInfo(element).atEnd,
  }
  const key = keyAsRead(event.key, element)
  if (!leads[key]?.()) return null
  return key === 'ArrowUp' || key === 'ArrowLeft' ? 'up' : 'down'
}

/** The source before and after the caret. What was selected is gone. */
export function splitAtCaret(element: HTMLElement): {
  readonly before: string
  readonly after: string
} {
  const found = selectionIn(element)
  if (!found) return { before: serializeInline(element), after: '' }
  const { range } = found
  if (!range.collapsed) range.deleteContents()
  const part = (from: 'start' | 'end') => {
    const piece = document.createRange()
    piece.selectNodeContents(element)
    if (from === 'start') piece.setEnd(range.startContainer, range.startOffset)
    else piece.setStart(range.startContainer, range.startOffset)
    return serializeInline(piece.cloneContents())
  }
  return { before: part('start'), after: part('end') }
}

const isInChip = (node: Node): boolean => Boolean(node.parentElement?.closest('[data-chip]'))

/** Within a text, where the browser can tell in which line the caret stands. */
export function placeIn(element: HTMLElement, where: CaretPlace): readonly [Node, number] {
  const texts = [...pieces(element)]
  if (where === 'start' || where === 0) {
    const [first] = texts
    return first instanceof Text && !isInChip(first) ? [first, 0] : [element, 0]
  }
  let left = where === 'end' ? Number.POSITIVE_INFINITY : where
  for (const node of texts) {
    const length = lengthOf(node)
    const isLast = node === texts.at(-1)
    if (node instanceof Text && !isInChip(node) && (left <= length || isLast)) {
      return [node, Math.min(left, length)]
    }
    left -= length
    if (left < 0) break
  }
  return [element, element.childNodes.length]
}

function rangeAt(element: HTMLElement, where: CaretPlace | 'all'): Range {
  const range = document.createRange()
  if (where === 'all') range.selectNodeContents(element)
  else range.setStart(...placeIn(element, where))
  return range
}

const SCROLL_EDGE_PX = 40

function scrollToSee(element: HTMLElement): void {
  const view = element.closest('.doc-scroll')?.getBoundingClientRect()
  const box = element.getBoundingClientRect()
  if (!view) return
  const isHidden = box.top < view.top + SCROLL_EDGE_PX || box.bottom > view.bottom - SCROLL_EDGE_PX
  if (isHidden) element.scrollIntoView({ block: 'nearest' })
}

/**
 * Focuses an element and puts the caret there; `all` selects its text.
 * @param end of what is selected, where that is some of it
 */
export function placeCaret(
  element: HTMLElement,
  where: CaretPlace | 'all' = 'end',
  end: CaretPlace | null = null,
): void {
  element.focus({ preventScroll: true })
  const selection = getSelection()
  const range = rangeAt(element, where)
  if (end !== null) range.setEnd(...placeIn(element, end))
  selection?.removeAllRanges()
  selection?.addRange(range)
  scrollToSee(element)
}

/** Where a caret belongs after an undo, which leads back to what it changed: what is the same stays behind the caret. */
export function offsetAfterUndo(before: string, after: string, offset: number): number {
  const most = Math.min(before.length - offset, after.length)
  let same = 0
  while (same < most && before.at(-1 - same) === after.at(-1 - same)) same += 1
  return after.length - same
}
