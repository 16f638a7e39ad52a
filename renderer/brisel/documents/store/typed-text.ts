import { findTab, isTextBlock, type DocRecord } from '../../../../shared/documents/document'
import { rewriteInline } from '../../../../shared/documents/inline/write'
import type { DocOp } from '../../../../shared/documents/operations/operation'

/** A text that an operation writes, and where it stands. */
export interface TypedText {
  readonly text: string
  /** What stands there in a document. Undefined where the place is gone. */
  readonly readIn: (document: DocRecord) => string | undefined
  readonly with: (text: string) => DocOp
  /** Whether another operation writes to the same place. */
  readonly isPlaceOf: (op: DocOp) => boolean
}

/** What a person typed, in an operation that carries it. */
export function typedText(op: DocOp, batchTab?: string | null): TypedText | null {
  if (op.op === 'update') {
    const text: unknown = Reflect.get(op.set, 'text')
    if (typeof text !== 'string') return null
    return {
      text,
      readIn(document) {
        const blocks = findTab(document, op.tab ?? batchTab)?.blocks
        const block = blocks?.find(({ id }) => id === op.id)
        // Marks that are only written in another way are no change to merge with.
        return isTextBlock(block) ? rewriteInline(block.text) : undefined
      },
      with: (changed) => ({ ...op, set: { ...op.set, text: changed } }),
      isPlaceOf: (other) => other.op === 'update' && other.id === op.id && 'text' in other.set,
    }
  }
  if (op.op !== 'update_cell') return null
  return {
    text: op.value,
    readIn(document) {
      const blocks = findTab(document, op.tab ?? batchTab)?.blocks
      const table = blocks?.find(({ id }) => id === op.table)
      const row = table?.type === 'table' ? table.rows.find(({ id }) => id === op.row) : undefined
      return row && (row.cells[op.col] ?? '')
    },
    with: (changed) => ({ ...op, value: changed }),
    isPlaceOf: (other) =>
      other.op === 'update_cell' && other.row === op.row && other.col === op.col,
  }
}
