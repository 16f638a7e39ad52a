import { cellText } from '../../shared/documents/cells'
import { deepEqualJson } from '../../shared/deep-equal'
import {
  findTab,
  type DocBlock,
  type DocRecord,
  type DocTab,
} from '../../shared/documents/document'
import type { BlockPosition, DocOp, DocOpOf } from '../../shared/documents/operations/operation'

const after = (items: readonly { readonly id: string }[], at: number): BlockPosition => {
  const before = items[at - 1]
  return before ? { after: before.id } : 'start'
}

/** What a change of fields wrote over. A field that the block did not have is null. */
function formerFields(was: DocBlock, now: DocBlock): object {
  const names = new Set([...Object.keys(was), ...Object.keys(now)])
  for (const kept of ['id', 'by', 'v']) names.delete(kept)
  const former = [...names].flatMap((name) => {
    const value: unknown = Reflect.get(was, name)
    return deepEqualJson(value, Reflect.get(now, name)) ? [] : [[name, value ?? null]]
  })
  return Object.fromEntries(former) as object
}

/** Puts blocks back one by one, from the top, so that each finds the one that it stood after. */
const putBack = (tab: DocTab, ids: readonly string[], put: (at: number) => DocOp) =>
  tab.blocks.flatMap((block, at) => (ids.includes(block.id) ? [put(at)] : []))

/** Where blocks stand together that are among some: thousands can go at once. */
function stretchesOf(
  { blocks }: DocTab,
  ids: ReadonlySet<string>,
): readonly (readonly [from: number, to: number])[] {
  const isEdge = (at: number) => ids.has(blocks[at]?.id ?? '') !== ids.has(blocks[at - 1]?.id ?? '')
  const edges = [...blocks.keys(), blocks.length].filter(isEdge)
  return edges.flatMap((from, at) => (at % 2 === 0 ? [[from, edges[at + 1] ?? from]] : []))
}

type InTabOp = Exclude<DocOp, TabOp | DocOpOf<'rename_doc'>>

function inverseInTab(op: InTabOp, tab: DocTab, changed: DocTab): readonly DocOp[] {
  const blockOf = ({ blocks }: DocTab, id: string) => blocks.find((block) => block.id === id)
  const place = { tab: tab.id }
  switch (op.op) {
    case 'update': {
      const [was, now] = [blockOf(tab, op.id), blockOf(changed, op.id)]
      return was && now ? [{ op: 'update', id: op.id, set: formerFields(was, now), ...place }] : []
    }
    case 'insert': {
      const known = new Set(tab.blocks.map(({ id }) => id))
      const added = changed.blocks.map(({ id }) => id).filter((id) => !known.has(id))
      return added.length > 0 ? [{ op: 'delete', target: added, ...place }] : []
    }
    case 'delete':
      return stretchesOf(tab, new Set(op.target)).map(([from, to]) => ({
        op: 'insert',
        position: after(tab.blocks, from),
        blocks: tab.blocks.slice(from, to),
        ...place,
      }))
    case 'move':
      return putBack(tab, op.ids, (at) => ({
        op: 'move',
        ids: tab.blocks.slice(at, at + 1).map(({ id }) => id),
        position: after(tab.blocks, at),
        ...place,
      }))
    // By now it was spelled out as an insertion and a deletion.
    case 'replace':
      return []
    case 'update_cell':
    case 'add_rows':
    case 'delete_rows':
    case 'delete_column':
    case 'add_column':
    case 'update_column':
    case 'sort_rows':
      return inverseInTable(op, tab)
  }
}

function inverseInTable(
  op: Extract<DocOp, { readonly table: string }>,
  tab: DocTab,
): readonly DocOp[] {
  const table = tab.blocks.find(({ id }) => id === op.table)
  const place = { table: op.table, tab: tab.id }
  if (table?.type !== 'table') return []
  switch (op.op) {
    case 'update_cell': {
      const row = table.rows.find(({ id }) => id === op.row)
      const value = cellText(row?.cells ?? {}, op.col)
      return [{ ...op, ...place, value }]
    }
    case 'add_rows': {
      const known = new Set(table.rows.map(({ id }) => id))
      const rows = op.rows.map(({ id }) => id).filter((id) => !known.has(id))
      return [{ op: 'delete_rows', rows, ...place }]
    }
    case 'delete_rows':
      return table.rows.flatMap((row, at) =>
        op.rows.includes(row.id) ? [{ op: 'add_rows', rows: [row], index: at + 1, ...place }] : [],
      )
    case 'delete_column':
      return [{ op: 'update', id: op.table, set: { columns: table.columns }, tab: tab.id }]
    // By now they were spelled out as updates.
    case 'add_column':
    case 'update_column':
    case 'sort_rows':
      return []
  }
}

type TabOp = DocOpOf<'rename_tab' | 'delete_tab' | 'move_tab' | 'add_tab'>

const isOnTabs = (op: DocOp): op is TabOp =>
  ['rename_tab', 'delete_tab', 'move_tab', 'add_tab'].includes(op.op)

const tabAt = (document: DocRecord, id: string) => document.tabs.findIndex((tab) => tab.id === id)

function inverseOfTabs(op: TabOp, was: DocRecord, now: DocRecord): readonly DocOp[] {
  if (op.op === 'add_tab') {
    const added = now.tabs.filter(({ id }) => tabAt(was, id) < 0)
    return added.map(({ id }) => ({ op: 'delete_tab', tab: id }))
  }
  const at = tabAt(was, op.tab)
  const tab = was.tabs[at]
  if (!tab) return []
  const { id, title, blocks } = tab
  if (op.op === 'rename_tab') return [{ op: 'rename_tab', tab: id, title }]
  if (op.op === 'move_tab') return [{ op: 'move_tab', tab: id, index: at + 1 }]
  return [{ op: 'add_tab', id, title, index: at + 1, blocks }]
}

/** The operations that take one back, given the document before it and after it. */
export function inverseOf(
  op: DocOp,
  was: DocRecord,
  now: DocRecord,
  batchTab?: string | null,
): readonly DocOp[] {
  if (op.op === 'rename_doc') return [{ op: 'rename_doc', title: was.title }]
  if (isOnTabs(op)) return inverseOfTabs(op, was, now)
  const tab = findTab(was, op.tab ?? batchTab)
  const changed = tab && findTab(now, tab.id)
  return tab && changed ? inverseInTab(op, tab, changed) : []
}
