import { useCallback, useSyncExternalStore } from 'react'
import { isListBlock } from '../../../../shared/documents/document'
import type { Group } from './groups'
import type { RowStore } from './rows'

/** The items of each list, by its first one. */
type Lists = ReadonlyMap<string, string>

function listsOf(rows: RowStore, ids: readonly string[]): readonly string[] {
  const lists: string[][] = []
  let isInList = false
  for (const id of ids) {
    const isItem = isListBlock(rows.get(id)?.block)
    if (isItem && isInList) lists.at(-1)?.push(id)
    else if (isItem) lists.push([id])
    isInList = isItem
  }
  return lists.map((items) => items.join(' '))
}

const BETWEEN = '\n'

/**
 * No element may stand around the items of a list: a text that becomes one would be built anew, and lose
 * its caret. An empty one beside them says that they belong together. Drawn again only when they change.
 */
export function useLists(rows: RowStore, groups: readonly Group[]): Lists {
  const follow = useCallback(
    (changed: () => void) => rows.followGroups(groups, changed),
    [rows, groups],
  )
  const ids = groups.flatMap((group) => group.ids)
  const lists = useSyncExternalStore(follow, () => listsOf(rows, ids).join(BETWEEN))
  return new Map(lists.split(BETWEEN).map((items) => [items.split(' ', 1)[0] ?? '', items]))
}
