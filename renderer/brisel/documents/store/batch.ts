import { findTab, isTextBlock, type DocRecord } from '../../../../shared/documents/document'
import { applyDocOps } from '../../../../shared/documents/operations/applier'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import type { SavedBatch } from '../api/documents-api'
import { typedText } from './typed-text'

/** `merge` puts back what a change of this window wrote over without having seen it. */
export type BatchKind = 'edit' | 'undo' | 'redo' | 'merge'

/** An operation with the text that its author saw when they wrote over it, or deleted it. */
export interface Step {
  readonly op: DocOp
  readonly seen?: Readonly<Record<string, string>>
}

export interface Batch {
  /** As they were made, and in which document. */
  readonly steps: readonly Step[]
  readonly madeIn: DocRecord | null
  /** As they fit the document that the server has now. */
  readonly fitted: readonly Step[]
  readonly tab: string | null
  readonly kind: BatchKind
  /** Answers whoever asked for the change. Null where it came to nothing. */
  readonly settle: (saved: SavedBatch | null) => void
  /** It was sent, and may have been saved. */
  readonly isUnsure: boolean
  /** What was sent then, and the document that the server was known to have. */
  readonly sent?: { readonly steps: readonly Step[]; readonly onto: DocRecord | null }
  /** How often the server did not take it. */
  readonly failures: number
}

/** The name under which a step keeps the text that it writes over. */
export const WRITTEN = ''

function textsSeenBy(op: DocOp, document: DocRecord, tab: string | null): Step['seen'] {
  const before = typedText(op, tab)?.readIn(document)
  if (before !== undefined) return { [WRITTEN]: before }
  if (op.op !== 'delete') return undefined
  const target = new Set(op.target)
  const gone = findTab(document, op.tab ?? tab)?.blocks.filter(({ id }) => target.has(id))
  return Object.fromEntries((gone ?? []).filter(isTextBlock).map(({ id, text }) => [id, text]))
}

/** Notes for each operation what its author had before them. */
export function stepsOf(
  document: DocRecord,
  ops: readonly DocOp[],
  tab: string | null,
): readonly Step[] {
  let current = document
  return ops.map((op, at) => {
    // The last one is followed by nothing that has to know what it made. With each key that is the only one.
    const former = at > 0 ? ops[at - 1] : undefined
    if (former) current = applyDocOps(current, [former], tab) ?? current
    return { op, seen: textsSeenBy(op, current, tab) }
  })
}

export const opsOf = (steps: readonly Step[]): readonly DocOp[] => steps.map(({ op }) => op)
