import { useLayoutEffect, type RefObject } from 'react'
import { touchedBlocks } from '../text/touched-blocks'

const LONGEST_QUOTE = 2000
const MOST_READ = 100

/** The words that somebody selected in the page of a document, and the blocks that hold them. */
export interface BlockSelection {
  readonly range: Range
  readonly blockIds: readonly string[]
  readonly quote: string
}

export interface ToolbarState {
  readonly rect: DOMRect
  readonly blockIds: readonly string[]
  readonly quote: string
  /** The one text field that holds all of it; without one there is nothing to format. */
  readonly editable: HTMLElement | null
  readonly mode: 'format' | 'link'
  /** Brings the selection back after another field had the focus. */
  readonly range: Range
}

/** The words of a selection. Of a very long one its beginning, or each look would lay out the whole page. */
function textOf(selection: Selection, touched: readonly HTMLElement[]): string {
  if (touched.length <= MOST_READ) return selection.toString()
  const beginning = selection.getRangeAt(0).cloneRange()
  return touched
    .slice(0, MOST_READ)
    .map((block) => {
      beginning.setEnd(block, block.childNodes.length)
      const text = beginning.toString()
      beginning.collapse()
      return text
    })
    .join('\n')
}

export function readBlockSelection(
  page: HTMLElement | null,
  selection = getSelection(),
): BlockSelection | null {
  if (!page || !selection || selection.rangeCount === 0 || selection.isCollapsed) return null
  const range = selection.getRangeAt(0)
  if (!page.contains(range.commonAncestorContainer)) return null
  const touched = touchedBlocks(page, range)
  if (touched.length === 0) return null
  return {
    range,
    blockIds: touched.map(({ dataset }) => dataset['blockId'] ?? ''),
    quote: textOf(selection, touched).replaceAll(/\s*\n/g, '\n').slice(0, LONGEST_QUOTE),
  }
}

const fieldAround = (node: Node | null): HTMLElement | null =>
  (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>('.doc-editable') ??
  null

/** Brings back what was selected before the toolbar had the focus. */
export function restoreSelection({
  editable,
  range,
}: Pick<ToolbarState, 'editable' | 'range'>): void {
  const around = range.commonAncestorContainer.parentElement?.closest<HTMLElement>('.doc-page')
  const field = editable ?? around
  field?.focus({ preventScroll: true })
  const selection = getSelection()
  selection?.removeAllRanges()
  selection?.addRange(range)
}

/** Answers how to bring the focus back to where it is, and the selection with it. */
function rememberPlace(): () => void {
  const { activeElement } = document
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : null
  const editable = fieldAround(range?.endContainer ?? null)
  // A browser keeps a selection within one text.
  if (!editable?.contains(range?.startContainer ?? null)) range?.collapse()
  return () => {
    const isButton = activeElement instanceof HTMLButtonElement && activeElement.isConnected
    if (isButton) activeElement.focus()
    else if (editable && range) restoreSelection({ editable, range })
  }
}

/** A field over the page has the focus while it is there. What it is about stays marked meanwhile. */
export function useBorrowedFocus(field: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const giveBack = rememberPlace()
    const element = field.current
    const selection = getSelection()
    if (selection?.rangeCount) {
      CSS.highlights.set('doc-selected', new Highlight(selection.getRangeAt(0).cloneRange()))
    }
    element?.focus({ preventScroll: true })
    return () => {
      CSS.highlights.delete('doc-selected')
      if (element?.closest('.doc-floating')?.contains(document.activeElement)) giveBack()
    }
  }, [field])
}

/** Leads the keyboard from what is selected to what can be done with it. */
export function enterToolbar(): boolean {
  const first = document.querySelector<HTMLElement>('.format-bar button')
  first?.focus()
  return first !== null
}

/** What the toolbar shows for a selection. */
export function toolbarFor({ range, blockIds, quote }: BlockSelection): ToolbarState {
  const selection = getSelection()
  const field = fieldAround(selection?.anchorNode ?? null)
  const isOne = field !== null && field === fieldAround(selection?.focusNode ?? null)
  return {
    rect: range.getBoundingClientRect(),
    blockIds,
    quote,
    editable: isOne ? field : null,
    mode: 'format',
    range: range.cloneRange(),
  }
}
