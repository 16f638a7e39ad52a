/*
 * Words the notice for a deletion from its operations and the document. The record passed in must
 * still hold what goes, since tab titles, column names and blocks are looked up in it. Once all
 * operations are known to delete, the first alone decides the wording.
 */
import { findTab, isTextBlock, type DocRecord } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { sharedTranslator } from '../../../lib/i18n'
import { blockPlainText } from '../model/block-text'

const texts = sharedTranslator('docs')

const DESTRUCTIVE_DOC_OPS: ReadonlySet<string> = new Set<DocOp['op']>([
  'delete',
  'delete_tab',
  'delete_column',
  'delete_rows',
])

/** What to say after something was deleted. Nothing where it held nothing, or was part of a change. */
export function deleteNoticeText(
  doc: DocRecord | null,
  ops: readonly DocOp[],
  tabId: string | null,
): string | null {
  const [first] = ops
  // On an empty list every answers true, so it is the check of first that stops it.
  if (!doc || !first || !ops.every(({ op }) => DESTRUCTIVE_DOC_OPS.has(op))) return null
  if (first.op === 'delete_tab') {
    const gone = doc.tabs.find(({ id }) => id === first.tab)
    return gone ? texts('notice.deletedTab', { title: gone.title }) : null
  }
  // A tab named by the operation goes before the one passed in.
  const blocks = findTab(doc, 'tab' in first ? (first.tab ?? tabId) : tabId)?.blocks ?? []
  // Counts the ids asked for, without looking them up.
  if (first.op === 'delete_rows') return texts('notice.deletedRows', { count: first.rows.length })
  if (first.op === 'delete_column') {
    const table = blocks.find(({ id }) => id === first.table)
    const column = table?.type === 'table' && table.columns.find(({ id }) => id === first.col)
    return column ? texts('notice.deletedColumn', { name: column.name }) : null
  }
  if (first.op !== 'delete') return null
  const target = new Set(first.target)
  const gone = blocks.filter(({ id }) => target.has(id))
  // A block that is not text counts as content. One such block, or one with words, is enough, and
  // then the count takes in the empty ones: a text and an empty paragraph make 2.
  const saysSomething = gone.some(
    (block) => !isTextBlock(block) || blockPlainText(block).trim() !== '',
  )
  return saysSomething ? texts('notice.deletedBlocks', { count: gone.length }) : null
}
