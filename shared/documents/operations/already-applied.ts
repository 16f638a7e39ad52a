/*
 * Judges from a document alone whether a batch has taken effect in it, by the strongest evidence
 * the batch offers. Ids that it brings in settle the answer by themselves. Without any, a
 * server-only operation means false, each deletion must find its target gone, and what remains is
 * applied once more and has to leave an equal document.
 */
import { deepEqualJson } from '../../deep-equal'
import { findTab, type DocBlock, type DocRecord } from '../document'
import { applyDocOps } from './applier'
import { isServerOnly, type DocOp, type DocOpOf } from './operation'

type Deletion = DocOpOf<'delete' | 'delete_rows' | 'delete_column' | 'delete_tab'>

const isDeletion = (op: DocOp): op is Deletion =>
  op.op === 'delete' ||
  op.op === 'delete_rows' ||
  op.op === 'delete_column' ||
  op.op === 'delete_tab'

const newIds = (op: DocOp): readonly string[] => {
  if (op.op === 'add_rows') return op.rows.map(({ id }) => id)
  return op.op === 'insert' && 'blocks' in op ? op.blocks.map(({ id }) => id) : []
}

const idsWithin = (block: DocBlock): readonly string[] =>
  block.type === 'table' ? [block.id, ...block.rows.map(({ id }) => id)] : [block.id]

/** What went with its table or its tab is deleted, too. */
function isDeleted(document: DocRecord, op: Deletion, batchTab?: string | null): boolean {
  if (op.op === 'delete_tab') return !document.tabs.some(({ id }) => id === op.tab)
  const blocks = findTab(document, op.tab ?? batchTab)?.blocks ?? []
  // One target that is still there is enough for false: of ['a', 'b'], both must be gone.
  if (op.op === 'delete') return !blocks.some(({ id }) => op.target.includes(id))
  const table = blocks.find(({ id }) => id === op.table)
  if (table?.type !== 'table') return true
  return op.op === 'delete_rows'
    ? !table.rows.some(({ id }) => op.rows.includes(id))
    : !table.columns.some(({ id }) => id === op.col)
}

/**
 * Whether a document shows a batch already, for a batch that was sent and never answered. False
 * where that cannot be told.
 */
export function opsAlreadyApplied(
  document: DocRecord,
  operations: readonly DocOp[],
  batchTab?: string | null,
): boolean {
  const added = operations.flatMap(newIds)
  if (added.length > 0) {
    // Ids are looked for in every tab, so a block that has since moved to another one still
    // counts.
    const held = new Set(document.tabs.flatMap(({ blocks }) => blocks.flatMap(idsWithin)))
    return added.every((id) => held.has(id))
  }
  if (operations.some(isServerOnly)) return false
  const deletions = operations.filter(isDeletion)
  if (!deletions.every((op) => isDeleted(document, op, batchTab))) return false
  // Deletions stay out of the second run: applyDocOps gives null for a target that is gone, and a
  // finished batch would then count as not applied.
  const rest = operations.filter((op) => !isDeletion(op))
  const again = applyDocOps(document, rest, batchTab)
  return again !== null && deepEqualJson(again, document)
}
