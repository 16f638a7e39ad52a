import { cellText } from '../cells'
import { deepEqualJson } from '../../deep-equal'
import { blocksById, type DocBlock, type DocRecord, type DocTab } from '../document'
import type { DocOp, DocOpOf } from './operation'

/** The operations that take a saved batch back, and the document as that batch left it. */
export interface UndoEntry {
  readonly ops: readonly DocOp[]
  readonly after: DocRecord
}

const contentOf = (block: DocBlock): object => {
  const { v: _mark, by: _author, ...content } = block
  return content
}

/** Whether two versions of a block say the same, whoever wrote them. */
export const sameContent = (a: DocBlock | undefined, b: DocBlock | undefined): boolean =>
  a !== undefined && b !== undefined && (a === b || deepEqualJson(contentOf(a), contentOf(b)))

const sameTab = (now: DocTab | undefined, then: DocTab | undefined): boolean =>
  now !== undefined &&
  then !== undefined &&
  now.blocks.length === then.blocks.length &&
  now.blocks.every((block, at) => sameContent(block, then.blocks[at]))

const tabOf = (document: DocRecord, id: string): DocTab | undefined =>
  document.tabs.find((tab) => tab.id === id)

/** Whether what a table's operation would write over, or take away, is still as it was left. */
function sameCells(
  op: DocOpOf<'update_cell' | 'delete_rows' | 'delete_column'>,
  now: DocBlock | undefined,
  then: DocBlock | undefined,
): boolean {
  if (now?.type !== 'table' || then?.type !== 'table') return false
  const rowIn = (table: typeof now, id: string) => table.rows.find((row) => row.id === id)
  const sameCell = (row: string, col: string) =>
    cellText(rowIn(now, row)?.cells ?? {}, col) === cellText(rowIn(then, row)?.cells ?? {}, col)
  switch (op.op) {
    case 'update_cell':
      return rowIn(now, op.row) !== undefined && sameCell(op.row, op.col)
    case 'delete_rows':
      return op.rows.every((id) => deepEqualJson(rowIn(now, id), rowIn(then, id)))
    case 'delete_column':
      return now.rows.every(({ id }) => sameCell(id, op.col))
  }
}

const sameFields = (set: object, now: DocBlock | undefined, then: DocBlock | undefined): boolean =>
  now !== undefined &&
  then !== undefined &&
  Object.keys(set).every((name) => deepEqualJson(Reflect.get(now, name), Reflect.get(then, name)))

/** A document with its blocks by their ids: an undo can be about thousands. */
interface Known {
  readonly doc: DocRecord
  readonly blocks: ReadonlyMap<string, DocBlock>
}

const knownOf = (doc: DocRecord): Known => ({
  doc,
  blocks: blocksById(doc),
})

function stillFits(op: DocOp, { doc: now, blocks }: Known, { doc: after, blocks: then }: Known) {
  const isUnchanged = (id: string) => sameContent(blocks.get(id), then.get(id))
  switch (op.op) {
    case 'delete':
      return op.target.every(isUnchanged)
    case 'replace':
      return isUnchanged(op.target)
    case 'move':
      return op.ids.every(isUnchanged)
    case 'insert':
      return !('blocks' in op) || !op.blocks.some(({ id }) => blocks.has(id))
    case 'update':
      return sameFields(op.set, blocks.get(op.id), then.get(op.id))
    case 'update_cell':
    case 'delete_rows':
    case 'delete_column':
      return sameCells(op, blocks.get(op.table), then.get(op.table))
    case 'delete_tab':
      return sameTab(tabOf(now, op.tab), tabOf(after, op.tab))
    case 'add_tab':
      return op.id === undefined || tabOf(now, op.id) === undefined
    case 'rename_tab':
      return tabOf(now, op.tab)?.title === tabOf(after, op.tab)?.title
    case 'rename_doc':
      return now.title === after.title
    // They write over nothing.
    case 'add_rows':
    case 'add_column':
    case 'update_column':
    case 'sort_rows':
    case 'move_tab':
    default:
      return true
  }
}

/** Whether taking a batch back would leave alone what anybody wrote since. */
export function undoEntryStillApplies(document: DocRecord, entry: UndoEntry): boolean {
  const [now, after] = [knownOf(document), knownOf(entry.after)]
  return entry.ops.every((op) => stillFits(op, now, after))
}
