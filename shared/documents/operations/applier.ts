import type { DocRecord, DocTab } from '../document'
import { insert, move, remove, update } from './block-operations'
import { changeTab, deleteTab, moveTab, renameDocument } from './document-operations'
import type { DocOp, DocOpOf } from './operation'
import { addRows, checkColumn, deleteColumn, deleteRows, updateCell } from './table-operations'

type Apply<Name extends DocOp['op']> = (
  document: DocRecord,
  op: DocOpOf<Name>,
  batchTab: string | null | undefined,
) => DocRecord | null

/** An operation that works within one tab. */
const within =
  <Name extends DocOp['op']>(
    change: (tab: DocTab, op: DocOpOf<Name>) => DocTab | null,
  ): Apply<Name> =>
  (document, op, batchTab) =>
    changeTab(document, ('tab' in op ? op.tab : undefined) ?? batchTab, (tab) => change(tab, op))

const needsBlock =
  (id: string) =>
  (tab: DocTab): DocTab | null =>
    tab.blocks.some((block) => block.id === id) ? tab : null

/**
 * What each operation makes of a document; null where it does not fit. The given document stays as
 * it is, and whatever an operation leaves alone is the very same object afterwards. What only the
 * server can do changes nothing here: its answer brings the result.
 */
export const DocOpApplier: { readonly [Name in DocOp['op']]: Apply<Name> } = {
  update: within(update),
  insert: within(insert),
  delete: within(remove),
  replace: within((tab, { target }) => needsBlock(target)(tab)),
  move: within(move),
  update_cell: within(updateCell),
  add_rows: within(addRows),
  delete_rows: within(deleteRows),
  delete_column: within(deleteColumn),
  add_column: within((tab, { table }) => needsBlock(table)(tab)),
  update_column: within((tab, op) => checkColumn(tab, op)),
  sort_rows: within((tab, op) => checkColumn(tab, op)),
  rename_tab: (document, { tab: id, title }) =>
    changeTab(document, id, (tab) => ({ ...tab, title })),
  rename_doc: renameDocument,
  delete_tab: deleteTab,
  move_tab: moveTab,
  add_tab: (document) => document,
}

/** Applies a batch as a whole. Null, and nothing is done, where one of its operations does not fit. */
export function applyDocOps(
  document: DocRecord,
  operations: readonly DocOp[],
  batchTab?: string | null,
): DocRecord | null {
  let result: DocRecord | null = document
  for (const op of operations) {
    // A newer server can name an operation that is unknown here.
    if (!result || !Object.hasOwn(DocOpApplier, op.op)) return null
    const apply = DocOpApplier[op.op] as Apply<DocOp['op']>
    result = apply(result, op as never, batchTab)
  }
  return result
}
