import { randomBytes } from 'node:crypto'
import type { ElementOptions } from '../host-page/calls'
import type { Session } from '../browser/pipe'
import { TAG_HEADER, type Asker } from '../callers'
import type { View } from '../types'
import { MAIN_FRAME } from './frame-names'
import type { InnerView } from './view'

/** A view with what only its window can do for it. */
interface Entry {
  readonly view: InnerView
  readonly clearData: (types: Readonly<Record<string, boolean>>) => Promise<void>
  readonly markCalls: (marked: boolean) => Promise<void>
}

/** Opens a view out of sight, for questions to a partition that shows none. */
type OpenParked = (partition: string) => Promise<InnerView>

export interface ViewRegistry {
  /** Makes the mark that the view's requests to the local server will bear. */
  tagFor(viewId: string, partition: string): ElementOptions['tag']
  readonly whoAsked: (tag: string) => Promise<Asker | null>
  /** Whether the calls of the app's page bear their mark too. */
  readonly markCalls: (marked: boolean) => Promise<void>
  add(entry: Entry): void
  remove(view: InnerView): void
  /** The window that can open views for others. */
  setOpener(open: OpenParked): void
  /** A session of a page in the partition. Where none is open, one opens out of sight. */
  sessionIn(partition: string): Promise<Session>
  /** Clears through the engine's own call, which knows every kind of storage of the partition. */
  clearData(partition: string, what: readonly ('cookies' | 'cache' | 'storage')[]): Promise<void>
  /** The view that shows the frame, at any depth. */
  viewOfFrame(frameId: string): View | null
  partitionOf(view: View): string
}

/** What each kind of data is called by the engine. */
const kinds: Readonly<Record<'cookies' | 'cache' | 'storage', readonly string[]>> = {
  cookies: ['cookies', 'persistentCookies', 'sessionCookies'],
  cache: ['cache'],
  storage: ['fileSystems', 'indexedDB', 'localStorage'],
}

/** All views of the app: who they are for the relay, for partitions and for downloads. */
export function createViewRegistry(apiUrls: readonly string[]): ViewRegistry {
  const entries = new Map<string, Entry>()
  const tagged = new Map<string, { readonly viewId: string; readonly partition: string }>()
  let openParked: OpenParked | null = null

  const entryIn = async (partition: string): Promise<Entry> => {
    const find = () => [...entries.values()].find(({ view }) => view.partition === partition)
    const found = find()
    if (found) return found
    await openParked?.(partition)
    const opened = find()
    if (!opened) throw new Error('Without a window there is no access to a partition')
    return opened
  }
  return {
    tagFor(viewId, partition) {
      // Letters and digits alone, as the header demands.
      const secret = randomBytes(16).toString('hex')
      tagged.set(secret, { viewId, partition })
      return { header: TAG_HEADER, secret, urls: apiUrls }
    },
    async whoAsked(tag) {
      const [secret = '', frame = ''] = tag.split('.')
      const view = entries.get(tagged.get(secret)?.viewId ?? '')?.view
      if (!view) return null
      const { isAppPage, partition } = view
      return {
        view,
        isMainFrame: frame === MAIN_FRAME,
        frameId: isAppPage ? await view.nameFrame(frame) : null,
        isAppPage,
        isAlone: [...tagged.values()].filter((each) => each.partition === partition).length === 1,
      }
    },
    async markCalls(marked) {
      const pages = [...entries.values()].filter(({ view }) => view.isAppPage)
      await Promise.all(pages.map((page) => page.markCalls(marked).catch(() => undefined)))
    },
    add: (entry) => void entries.set(entry.view.id, entry),
    remove(view) {
      entries.delete(view.id)
      for (const [secret, { viewId }] of tagged) if (viewId === view.id) tagged.delete(secret)
    },
    setOpener(open) {
      openParked = open
    },
    sessionIn: async (partition) => (await entryIn(partition)).view.session,
    async clearData(partition, what) {
      const types = what.flatMap((kind) => kinds[kind].map((name) => [name, true] as const))
      await (await entryIn(partition)).clearData(Object.fromEntries(types))
    },
    viewOfFrame: (frameId) =>
      [...entries.values()].find(({ view }) => view.hasFrame(frameId))?.view ?? null,
    partitionOf: (view) => entries.get(view.id)?.view.partition ?? '',
  }
}
