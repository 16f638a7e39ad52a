/** The folders of a library, of which each is loaded when it is first opened. */
import { textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore } from '../../../lib/store'
import { listSharePointChildren } from '../../api/connections/sharepoint'

export interface TreeItem {
  readonly id: string
  readonly name: string
  /** Neither a file nor a folder can't be copied. */
  readonly kind: 'folder' | 'file' | 'other'
  readonly size: number
}

export interface FolderNode {
  readonly items: readonly TreeItem[]
  /** Leads to the next page. Empty on the last one. */
  readonly cursor: string
  /**
   * Stays true when the folder is folded, so opening it again makes no request.
   */
  readonly isLoaded: boolean
  readonly isLoading: boolean
  readonly error: string
  readonly isExpanded: boolean
}

/**
 * Stands in for a folder without an entry, so readers needn't check for undefined.
 */
const UNTOUCHED: FolderNode = {
  items: [],
  cursor: '',
  isLoaded: false,
  isLoading: false,
  error: '',
  isExpanded: false,
}

export const ROOT = 'root'

export interface Library {
  readonly connection: string
  readonly site: string
  readonly driveId: string
}

export type FolderTree = ReturnType<typeof createFolderTree>

export function createFolderTree({ connection, ...place }: Library) {
  const nodes = createStore<ReadonlyMap<string, FolderNode>>(new Map())
  const node = (id: string): FolderNode => nodes.get().get(id) ?? UNTOUCHED
  // Sets a new map instead of altering the old one, so a snapshot that is still in use keeps its
  // contents.
  const change = (id: string, changes: Partial<FolderNode>) =>
    nodes.set(new Map(nodes.get()).set(id, { ...node(id), ...changes }))
  /** The request of a folder that counts: an answer to an older one is late. */
  const current = new Map<string, symbol>()

  // Without a cursor the first page replaces the items; with one, the page is added to them. A
  // failure sets only the error, so items and cursor survive.
  async function load(id: string, cursor = ''): Promise<void> {
    const request = Symbol(id)
    current.set(id, request)
    change(id, { isLoading: true, error: '' })
    const query = { ...place, itemId: id, cursor }
    const next = await listSharePointChildren(connection, query).then(
      (page): Partial<FolderNode> => {
        const items = page.items.map(readItem)
        const before = cursor ? node(id).items : []
        return { items: [...before, ...items], cursor: page.cursor, isLoaded: true }
      },
      (error: unknown) => ({
        error: messageOf(error, sharedTranslator('library')('sharepoint.folderListFailed')),
      }),
    )
    // Once the folder was folded or asked for again, the symbol no longer matches and the answer
    // is dropped.
    if (current.get(id) === request) change(id, { ...next, isLoading: false })
  }

  return {
    nodes,
    node,
    toggle(id: string): void {
      const { isExpanded, isLoaded } = node(id)
      if (isExpanded) {
        // Disowns a running request. If that was the first page, isLoaded is still false and the
        // next opening asks again.
        current.delete(id)
        change(id, { isExpanded: false, isLoading: false })
      } else {
        change(id, { isExpanded: true })
        if (!isLoaded) void load(id)
      }
    },
    loadMore(id: string): void {
      const { cursor, isLoading } = node(id)
      // A second click during loading would otherwise add the same page twice.
      if (cursor && !isLoading) void load(id, cursor)
    },
    // The cursor changes only on success, so it still points to the page that failed, or is empty
    // for the first.
    retry: (id: string): void => void load(id, node(id).cursor),
  }
}

/**
 * A kind other than 'folder' or 'other' counts as a file, and a size that is no number becomes 0.
 */
const readItem = (item: Readonly<Record<string, unknown>>): TreeItem => ({
  id: textOf(item['id']),
  name: textOf(item['name']),
  kind: item['kind'] === 'folder' || item['kind'] === 'other' ? item['kind'] : 'file',
  size: typeof item['size'] === 'number' ? item['size'] : 0,
})
