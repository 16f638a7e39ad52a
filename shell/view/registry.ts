import { randomBytes } from 'node:crypto'
import type { ElementOptions } from '../host-page/calls'
import type { Session } from '../browser/pipe'
import { APP_HOST, HOST_PAGE_HOST } from '../own-origin'
import { MAIN_FRAME, TAG_HEADER, type Asker } from '../relay'
import type { ClosedPlaces, View } from '../types'
import type { InnerView } from './inner-view'

/** A view with what only its window can do for it. */
interface Entry {
  readonly view: InnerView
  readonly clearData: (types: Readonly<Record<string, boolean>>) => Promise<void>
  /** Closes places to all views of its partition. */
  readonly close: (places: ClosedPlaces) => void
}

/** Opens a view out of sight, for questions to a partition that shows none. */
type OpenParked = (partition: string) => Promise<InnerView>

export interface ViewRegistry {
  /** Makes the mark that the view's requests to the local server will bear. */
  tagFor(view: Pick<InnerView, 'id' | 'partition' | 'isAppPage'>): ElementOptions['tag']
  readonly whoAsked: (tag: string) => Asker | null
  /** Gives the app's page the cookie by which the relay knows it. */
  readonly identifyPage: () => Promise<void>
  add(entry: Entry): void
  remove(view: InnerView): void
  /** The window that can open views for others. */
  setOpener(open: OpenParked): void
  /** A session of a page in the partition. Where none is open, one opens out of sight. */
  sessionIn(partition: string): Promise<Session>
  /** Clears through the engine's own call, which knows every kind of storage of the partition. */
  clearData(partition: string, what: readonly ('cookies' | 'cache' | 'storage')[]): Promise<void>
  close(partition: string, places: ClosedPlaces): void
  /** Null where nothing was closed. */
  readonly closedTo: (partition: string) => ClosedPlaces | null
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

/** The app's own page and the window's. */
const ownNames = [APP_HOST, HOST_PAGE_HOST].map((name) => ({ name, open: [] }))

/** All views of the app: who they are for the relay, for partitions and for downloads. */
export function createViewRegistry(
  apiUrls: readonly string[],
  ownPorts: () => readonly number[],
): ViewRegistry {
  const entries = new Map<string, Entry>()
  const secrets = new Map<string, string>()
  const closed = new Map<string, ClosedPlaces>()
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
  const identifyPage = async () => {
    await Promise.all(
      [...entries.values()].map(({ view }) => view.identify().catch(() => undefined)),
    )
  }
  return {
    tagFor({ id, partition, isAppPage }) {
      const others = [...entries.values()].filter(({ view }) => view.partition === partition)
      if (others.some(({ view }) => isAppPage || view.isAppPage))
        throw new Error('The app’s page has its partition to itself: its cookie is there')
      // Letters and digits alone, as the header demands.
      const secret = randomBytes(16).toString('hex')
      secrets.set(secret, id)
      return { header: TAG_HEADER, secret, urls: apiUrls }
    },
    whoAsked(tag) {
      const [secret = '', frame = ''] = tag.split('.')
      const entry = entries.get(secrets.get(secret) ?? '')
      if (!entry) return null
      const { view } = entry
      return { view, isMainFrame: frame === MAIN_FRAME, isAppPage: view.isAppPage }
    },
    identifyPage,
    add: (entry) => void entries.set(entry.view.id, entry),
    remove(view) {
      entries.delete(view.id)
      for (const [secret, id] of secrets) if (id === view.id) secrets.delete(secret)
    },
    setOpener(open) {
      openParked = open
    },
    sessionIn: async (partition) => (await entryIn(partition)).view.session,
    async clearData(partition, what) {
      const types = what.flatMap((kind) => kinds[kind].map((name) => [name, true] as const))
      const { view, clearData } = await entryIn(partition)
      await clearData(Object.fromEntries(types))
      // The call above leaves service workers and what they cached. It empties this partition alone.
      if (what.includes('storage'))
        await view.session.send('Storage.clearDataForOrigin', {
          origin: '*',
          storageTypes: 'service_workers,cache_storage',
        })
      if (what.includes('cookies')) await identifyPage()
    },
    close(partition, asked) {
      const places = {
        ports: [...ownPorts(), ...asked.ports],
        domains: [...ownNames, ...asked.domains],
        hosts: asked.hosts,
      }
      closed.set(partition, places)
      entries.forEach((entry) => entry.view.partition === partition && entry.close(places))
    },
    closedTo: (partition) => closed.get(partition) ?? null,
    viewOfFrame: (frameId) =>
      [...entries.values()].find(({ view }) => view.hasFrame(frameId))?.view ?? null,
    partitionOf: (view) => entries.get(view.id)?.view.partition ?? '',
  }
}
