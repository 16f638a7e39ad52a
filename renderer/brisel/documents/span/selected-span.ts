import { isTextBlock, type DocBlock, type DocText } from '../../../../shared/documents/document'
import { joinInline } from '../../../../shared/documents/inline/write'
import type { DocEditor } from '../body/editor'
import type { EditResult } from '../editing/edit-result'
import { inlinePlainText } from '../text/inline'
import { serializeInline } from '../text/serialize'
import { textFieldIn } from '../text/text-fields'
import { touchedBlocks } from '../text/touched-blocks'

/** What a selection over several blocks holds of each. */
export interface SelectedSpan {
  /** The blocks, the first and the last with their selected words alone. */
  readonly blocks: readonly DocBlock[]
  /** What stands before the selection in the first block, where that is a text. */
  readonly before: string
  /** And behind it in the last one. */
  readonly after: string
}

/** The source of the part of a field that lies on one side of a range, or within it. */
function partOf(field: HTMLElement, range: Range, part: 'before' | 'within' | 'after'): string {
  const piece = document.createRange()
  piece.selectNodeContents(field)
  const startsInside = field.contains(range.startContainer)
  const endsInside = field.contains(range.endContainer)
  if (part === 'before') {
    if (!startsInside) return ''
    piece.setEnd(range.startContainer, range.startOffset)
  } else if (part === 'after') {
    if (!endsInside) return ''
    piece.setStart(range.endContainer, range.endOffset)
  } else {
    if (startsInside) piece.setStart(range.startContainer, range.startOffset)
    if (endsInside) piece.setEnd(range.endContainer, range.endOffset)
  }
  return serializeInline(piece.cloneContents())
}

const isWhollyIn = (element: HTMLElement, range: Range): boolean =>
  range.comparePoint(element, 0) === 0 &&
  range.comparePoint(element, element.childNodes.length) === 0

/** Reads a selection that lies over more than one block. One that ends within a table has no part of it. */
export function readSpan(page: HTMLElement, editor: DocEditor): SelectedSpan | null {
  const selection = getSelection()
  if (!selection || selection.rangeCount === 0 || selection.isCollapsed) return null
  const range = selection.getRangeAt(0)
  const known = new Map(editor.blocks.map((block) => [block.id, block]))
  const touched = touchedBlocks(page, range).flatMap((element) => {
    const block = known.get(element.dataset['blockId'] ?? '')
    // Of a table or a picture there is no half.
    if (!block || (!isTextBlock(block) && !isWhollyIn(element, range))) return []
    return [{ element, block }]
  })
  if (touched.length === 0) return null
  const fields = touched.map(({ element, block }) => isTextBlock(block) && textFieldIn(element))
  const [first, last] = [fields[0], fields.at(-1)]
  return {
    before: first ? partOf(first, range, 'before') : '',
    after: last ? partOf(last, range, 'after') : '',
    blocks: touched.map(({ block }, at) => {
      const field = fields[at]
      return field ? { ...block, text: partOf(field, range, 'within') } : block
    }),
  }
}

/**
 * Takes what is selected away, and puts a text in its place. What is left of the first and of the
 * last block stands together in the first text among them.
 */
export function replaceSpan({ blocks, before, after }: SelectedSpan, typed: string): EditResult {
  const kept = blocks.find((block): block is DocText => isTextBlock(block))
  const target = blocks.filter((block) => block !== kept).map(({ id }) => id)
  if (!kept) return { ops: [{ op: 'delete', target }] }
  const { id } = kept
  const start = joinInline(before, typed)
  const text = joinInline(start, after)
  return {
    ops: [
      { op: 'update', id, set: { text } },
      { op: 'delete', target },
    ],
    write: { id, text },
    focus: { id, where: inlinePlainText(start).length },
  }
}
