import { deepEqualJson } from '../../../../shared/deep-equal'
import type { DocRecord, DocTab } from '../../../../shared/documents/document'

const byId = <Item extends { readonly id: string }>(items: readonly Item[]) =>
  new Map(items.map((item) => [item.id, item]))

/** The items of a new list, each as the very object that it was before where it says the same. */
function keepItems<Item extends { readonly id: string }>(
  former: readonly Item[],
  next: readonly Item[],
  keep: (former: Item, next: Item) => Item,
): readonly Item[] {
  const known = byId(former)
  const items = next.map((item) => {
    const before = known.get(item.id)
    return before ? keep(before, item) : item
  })
  const isSame = items.length === former.length && items.every((item, at) => item === former[at])
  return isSame ? former : items
}

const keepItem = <Item>(former: Item, next: Item): Item =>
  deepEqualJson(former, next) ? former : next

function keepTab(former: DocTab, next: DocTab): DocTab {
  const blocks = keepItems(former.blocks, next.blocks, keepItem)
  return keepItem(former, { ...next, blocks })
}

/**
 * The document that came from the server, with every block that it leaves alone as the same object:
 * only what really changed is drawn anew.
 */
export const keepSame = (former: DocRecord | null, next: DocRecord): DocRecord =>
  former ? { ...next, tabs: keepItems(former.tabs, next.tabs, keepTab) } : next
