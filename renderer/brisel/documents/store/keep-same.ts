import { deepEqualJson } from '../../../../shared/deep-equal'
import type { DocRecord, DocTab } from '../../../../shared/documents/document'
import { commonEnds } from '../../../lib/common-ends'

/** The items of a new list, each as the very object that it was before where it says the same. */
function keepItems<Item extends { readonly id: string }>(
  former: readonly Item[],
  next: readonly Item[],
  keep: (former: Item, next: Item) => Item,
): readonly Item[] {
  // Most of them are the very same already.
  const { start, end } = commonEnds(former, next, (one, other) => one === other)
  const before = former.slice(start, former.length - end)
  const known = new Map(before.map((item) => [item.id, item]))
  const items = next.slice(start, next.length - end).map((item) => {
    const same = known.get(item.id)
    return same ? keep(same, item) : item
  })
  const isSame = before.length === items.length && items.every((item, at) => item === before[at])
  return isSame ? former : [...next.slice(0, start), ...items, ...next.slice(next.length - end)]
}

const keepItem = <Item>(former: Item, next: Item): Item =>
  deepEqualJson(former, next) ? former : next

function keepTab(former: DocTab, next: DocTab): DocTab {
  const blocks = keepItems(former.blocks, next.blocks, keepItem)
  const tab = { ...next, blocks }
  return blocks === former.blocks ? keepItem(former, tab) : tab
}

/**
 * The document that came from the server, with every block that it leaves alone as the same object:
 * only what really changed is drawn anew.
 */
export const keepSame = (former: DocRecord | null, next: DocRecord): DocRecord =>
  former ? { ...next, tabs: keepItems(former.tabs, next.tabs, keepTab) } : next
