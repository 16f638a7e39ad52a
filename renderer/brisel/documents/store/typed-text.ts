import { asText } from '../../../../shared/json'
import { cellText } from '../../../../shared/documents/cells'
import {
  findTab,
  isTextBlock,
  type DocBlock,
  type DocRecord,
} from '../../../../shared/documents/document'
import { rewriteInline } from '../../../../shared/documents/inline/write'
import type { DocOp, DocOpOf } from '../../../../shared/documents/operations/operation'

/** A text that an operation writes, and where it stands. */
export interface TypedText {
  readonly text: string
  /** What stands there in a document. Undefined where the place is gone. */
  readonly readIn: (document: DocRecord) => string | undefined
  readonly with: (text: string) => DocOp
  /** Whether another operation writes to the same place. */
  readonly isPlaceOf: (op: DocOp) => boolean
  /** It is nothing without what it names. */
  readonly isName?: boolean
}

/** People write in these fields of a block. */
const BLOCK_FIELDS = ['text', 'code', 'title', 'caption'] as const
type BlockField = (typeof BLOCK_FIELDS)[number]

function readField(block: DocBlock | null, field: BlockField): string | undefined {
  if (!block) return undefined
  // Marks that are only written in another way are no change to merge with.
  if (field === 'text') return isTextBlock(block) ? rewriteInline(block.text) : undefined
  const text: unknown = Reflect.get(block, field)
  return asText(text)
}

function textInBlock(op: DocOpOf<'update'>, batchTab?: string | null): TypedText | null {
  const field = BLOCK_FIELDS.find((name) => typeof Reflect.get(op.set, name) === 'string')
  if (!field) return null
  return {
    text: String(Reflect.get(op.set, field)),
    readIn(document) {
      const blocks = findTab(document, op.tab ?? batchTab)?.blocks ?? []
      return readField(blocks.find(({ id }) => id === op.id) ?? null, field)
    },
    with: (changed) => ({ ...op, set: { ...op.set, [field]: changed } }),
    isPlaceOf: (other) => other.op === 'update' && other.id === op.id && field in other.set,
    isName: field === 'title' || field === 'caption',
  }
}

const textInCell = (op: DocOpOf<'update_cell'>, batchTab?: string | null): TypedText => ({
  text: op.value,
  readIn(document) {
    const blocks = findTab(document, op.tab ?? batchTab)?.blocks
    const table = blocks?.find(({ id }) => id === op.table)
    const row = table?.type === 'table' ? table.rows.find(({ id }) => id === op.row) : undefined
    return row && cellText(row.cells, op.col)
  },
  with: (changed) => ({ ...op, value: changed }),
  isPlaceOf: (other) => other.op === 'update_cell' && other.row === op.row && other.col === op.col,
})

const titleOfDoc = (op: DocOpOf<'rename_doc'>): TypedText => ({
  text: op.title,
  readIn: ({ title }) => title,
  with: (title) => ({ ...op, title }),
  isPlaceOf: (other) => other.op === 'rename_doc',
  isName: true,
})

const titleOfTab = (op: DocOpOf<'rename_tab'>): TypedText => ({
  text: op.title,
  readIn: ({ tabs }) => tabs.find(({ id }) => id === op.tab)?.title,
  with: (title) => ({ ...op, title }),
  isPlaceOf: (other) => other.op === 'rename_tab' && other.tab === op.tab,
  isName: true,
})

/** What a person typed, in an operation that carries it. */
export function typedText(op: DocOp, batchTab?: string | null): TypedText | null {
  if (op.op === 'update') return textInBlock(op, batchTab)
  if (op.op === 'update_cell') return textInCell(op, batchTab)
  if (op.op === 'rename_doc') return titleOfDoc(op)
  return op.op === 'rename_tab' ? titleOfTab(op) : null
}
