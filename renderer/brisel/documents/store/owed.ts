import { findTab, isTextBlock, type DocRecord } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import type { SavedBatch } from '../api/documents-api'
import { mergeText } from '../../../lib/merge-text'
import { WRITTEN, type Batch, type Step } from './batch'
import { typedText } from './typed-text'

/** A text that another hand changed between the look that this one took and its own change. */
function textOwed({ op, seen }: Step, undo: readonly DocOp[], tab: string | null): readonly Step[] {
  const typed = typedText(op, tab)
  const inverse = typed && undo.find(typed.isPlaceOf)
  const replaced = inverse && typedText(inverse)?.text
  const before = seen?.[WRITTEN]
  const isNews = typeof replaced === 'string' && before !== undefined && replaced !== before
  return typed && isNews ? [{ op: typed.with(replaced), seen }] : []
}

/** What another hand had written into blocks that were deleted unseen. */
function blocksOwed({ op, seen }: Step, undo: readonly DocOp[]): readonly Step[] {
  if (op.op !== 'delete') return []
  return undo.flatMap((inverse) => {
    if (inverse.op !== 'insert' || !('blocks' in inverse)) return []
    const blocks = inverse.blocks.filter(isTextBlock).flatMap((block) => {
      const text = mergeText(seen?.[block.id] ?? block.text, block.text, '').trim()
      return text === '' ? [] : [{ ...block, text }]
    })
    return blocks.length > 0 ? [{ op: { ...inverse, blocks } }] : []
  })
}

/**
 * The server applies a change as it comes, whatever others did a moment before. The operations that
 * would take it back tell what it wrote over: these steps bring what nobody here had seen.
 */
export const owedAfter = (
  { steps, tab }: Pick<Batch, 'steps' | 'tab'>,
  { undo }: Pick<SavedBatch, 'undo'>,
): readonly Step[] =>
  steps.flatMap((step) => [...textOwed(step, undo, tab), ...blocksOwed(step, undo)])

/** The operations that would take steps back, told from the document before them. */
export function inverseOf(
  { steps, tab }: Pick<Batch, 'steps' | 'tab'>,
  before: DocRecord,
): readonly DocOp[] {
  return steps.flatMap(({ op }) => {
    const typed = typedText(op, tab)
    const text = typed?.readIn(before)
    if (typed && text !== undefined) return [typed.with(text)]
    if (op.op !== 'delete') return []
    const blocks = findTab(before, op.tab ?? tab)?.blocks.filter(({ id }) => op.target.includes(id))
    return [{ op: 'insert', position: 'end', blocks: blocks ?? [] }]
  })
}
