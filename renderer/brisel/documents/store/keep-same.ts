import { deepEqualJson } from '../../../../shared/deep-equal'
import type { DocRecord, DocTab } from '../../../../shared/documents/document'
import { commonEnds } from '../../../lib/common-ends'

/** The items of a new list, each as the very object that it was before where it says the same. */
function keepItems<Item extends { readonly id: string }>(
  former: readonly Item[],
  next: readonly Item[],
  keep: (former: Item, next: Item) => Item,
): readonly Item[] {
  if (former === next) return former
  const { start, end } = commonEnds(former, next, (one, other) => one.id === other.id)
  const between = former.slice(start, former.length - end).map((item) => [item.id, item] as const)
  const known = new Map(between)
  const shift = former.length - next.length
  const items = next.map((item, at) => {
    const isMoved = at >= start && at < next.length - end
    const before = isMoved ? known.get(item.id) : former[at < start ? at : at + shift]
    return before && before !== item ? keep(before, item) : item
  })
  const isSame = shift === 0 && items.every((item, at) => item === former[at])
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
