import { caretOffset, offsetAfterUndo, placeCaret, readableText } from '../text/caret'
import { drawnBlock } from '../near/show-block'
import { textFieldIn } from '../text/text-fields'

/** Where somebody writes. */
export interface Place {
  /** What had the focus: a cell of a table has no block of its own. */
  readonly field: Element | null
  /** Its number in the block, where it can be one of many. */
  readonly index: number
  readonly text: string
  readonly caret: number
  /** Where a line break that is taken back joins it to the text above. */
  readonly joint: number
  /** The block that had the caret, and all above it, in case that goes. */
  readonly blockIds: readonly string[]
  /** Every block that there was. */
  readonly known: ReadonlySet<string>
}

function textOf(field: Element | null): string {
  if (field instanceof HTMLTextAreaElement) return field.value
  return field instanceof HTMLElement ? readableText(field) : ''
}

const FIELDS = '.doc-editable, textarea'

/** The field of this number in a block. Where so many are not left, the last one. */
function fieldAt(block: Element | null, index: number): HTMLElement | null {
  if (!block || index < 0) return textFieldIn(block)
  const fields = block.querySelectorAll<HTMLElement>(FIELDS)
  return fields[Math.min(index, fields.length - 1)] ?? null
}

const blockIdOf = (element: Element | null): string =>
  element instanceof HTMLElement ? (element.dataset['blockId'] ?? '') : ''

const blocksIn = (page: Element | null): readonly Element[] => [
  ...(page?.querySelectorAll('[data-block-id]') ?? []),
]

export function placeOf(target: Element): Place {
  // A selection over several blocks has the page as its field.
  const end = target.matches('.doc-page') ? getSelection()?.focusNode : null
  const block = (end?.parentElement ?? target).closest('[data-block-id]')
  const blocks = block ? blocksIn(block.closest('.doc-page')) : []
  const all = blocks.map(blockIdOf)
  const at = all.indexOf(blockIdOf(block))
  const field = target.closest<HTMLElement>(FIELDS)
  const isCode = field instanceof HTMLTextAreaElement
  return {
    field,
    index: Array.from<Element | null>(block?.querySelectorAll(FIELDS) ?? []).indexOf(field),
    text: textOf(field),
    caret: (isCode ? field.selectionEnd : field && caretOffset(field)) ?? 0,
    joint: textOf(textFieldIn(blocks[at - 1])).length,
    blockIds: all.slice(0, at + 1).toReversed(),
    known: new Set(all),
  }
}

/** One goes on writing where the text changed. */
function focusChange(field: HTMLElement, { text, caret }: Place): void {
  const at = offsetAfterUndo(text, textOf(field), caret)
  if (!(field instanceof HTMLTextAreaElement)) return placeCaret(field, at)
  field.focus()
  field.setSelectionRange(at, at)
}

/**
 * An undo leaves the caret where it was. Where its field is gone, it goes into the one that was drawn in
 * its stead, into what came back there, or to the end of the text above.
 */
export function backToPlace(root: HTMLElement, place: Place): void {
  const { field: former, blockIds, known } = place
  if (former instanceof HTMLElement && root.contains(former)) return focusChange(former, place)
  const blocks = blocksIn(root)
  const named = new Map(blocks.map((block) => [blockIdOf(block), block]))
  const own = fieldAt(drawnBlock(blockIds[0] ?? ''), place.index)
  if (own) return focusChange(own, place)
  const left = blockIds.flatMap((id) => named.get(id) ?? [])
  // What came back in the place of the caret's block has it now.
  const next = left[0] ? blocks[blocks.indexOf(left[0]) + 1] : blocks[0]
  const isBack = next !== undefined && !known.has(blockIdOf(next)) && !named.has(blockIds[0] ?? '')
  const textIn = (block: Element | undefined) => textFieldIn(drawnBlock(blockIdOf(block ?? null)))
  let field = isBack ? textIn(next) : null
  for (let up = 0; !field && up < left.length; up += 1) field = textIn(left[up])
  if (field) placeCaret(field, field === textIn(left[0]) ? place.joint : 'end')
}
