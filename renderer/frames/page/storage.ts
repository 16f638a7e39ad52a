import { isRecord } from '../../../shared/json'
import {
  frameNameOf,
  type KeptChange,
  lettersIn,
  MOST_KEPT_LETTERS,
  readFrameName,
  readKeptChanges,
} from '../../../shared/web-page/page-memory'
import { joinWritten } from './join-entries'
import type { Tell } from './tell'
import { doWithout } from './without-origin'

/** Whoever types elsewhere is not done after each letter. */
const RENEW_AFTER_MS = 400

/** Pages had databases for a while. What they held stays stored, but is nothing that a page put into its storage. */
const DATABASES = 'brisel-database:'

type Changed = (name: string, value: string | null) => void
/** What others have entered and this page has not read yet, with what it still takes for true. */
type Unread = Map<string, string | null>

/** Behaves as the browser's own, down to `storage.name = 'x'`, `'name' in storage` and `Object.keys`. */
function createStorage(
  content: Map<string, string>,
  changed: Changed,
  unread: Unread = new Map(),
): Storage {
  const read = (name: string) => {
    unread.delete(name)
    return content.get(name)
  }
  const remove = (name: string) => {
    unread.delete(name)
    if (content.delete(name)) changed(name, null)
  }
  const write = (name: string, given: string) => {
    const known = content.get(name)
    const before = unread.get(name)
    if (before !== undefined) unread.set(name, given)
    const isBehind = before !== undefined && known !== undefined
    const value = isBehind ? joinWritten(before, known, given) : given
    if (known === value) return
    const more = value.length - (known === undefined ? -name.length : known.length)
    if (more > 0 && lettersIn(content) + more > MOST_KEPT_LETTERS) {
      const message = `Failed to execute 'setItem' on 'Storage': Setting the value of '${name}' exceeded the quota.`
      throw new DOMException(message, 'QuotaExceededError')
    }
    content.set(name, value)
    changed(name, value)
  }
  const methods = {
    getItem: (name: unknown) => read(String(name)) ?? null,
    setItem: (name: unknown, value: unknown) => write(String(name), String(value)),
    removeItem: (name: unknown) => remove(String(name)),
    clear: () => [...content.keys()].forEach(remove),
    key: (at: unknown) => [...content.keys()][Math.trunc(Number(at)) || 0] ?? null,
  }
  const target = Object.create(Storage.prototype) as Storage
  return new Proxy(target, {
    get(_, name, storage) {
      if (name === 'length') return content.size
      if (Object.hasOwn(methods, name)) return Reflect.get(methods, name) as unknown
      if (typeof name === 'string' && content.has(name)) return read(name)
      return Reflect.get(target, name, storage) as unknown
    },
    set(_, name, value) {
      if (typeof name === 'symbol') return Reflect.set(target, name, value)
      write(name, String(value))
      return true
    },
    has: (_, name) => (typeof name === 'string' && content.has(name)) || Reflect.has(target, name),
    deleteProperty(_, name) {
      if (typeof name === 'string') remove(name)
      return true
    },
    ownKeys: () => [...content.keys()],
    getOwnPropertyDescriptor(_, name) {
      const value = typeof name === 'string' ? content.get(name) : undefined
      return value === undefined
        ? undefined
        : { value, writable: true, enumerable: true, configurable: true }
    },
    defineProperty(_, name, { value }) {
      write(String(name), String(value))
      return true
    },
  })
}

function hasOwnStorage(): boolean {
  try {
    return Boolean(window.localStorage)
  } catch {
    return false
  }
}

/** Whether the page follows what its other views write. */
function watchListeners(): () => boolean {
  let isHeard = false
  const listen = window.addEventListener.bind(window)
  window.addEventListener = (type: string, ...rest: readonly unknown[]) => {
    if (type === 'storage') isHeard = true
    Reflect.apply(listen, window, [type, ...rest])
  }
  return () => isHeard || window.onstorage !== null
}

const AT_WORK_FOR_MS = 1000

/** Nobody has touched the page since it read what is old by now, so it has nothing to save on its way out. */
let isOutdated = false

/** What was left on another screen has the focus there for hours. */
function isAtWork(): boolean {
  if (!document.hasFocus()) return false
  // A box that was ticked keeps the focus, too.
  const field = document.querySelector(':read-write:focus')
  const words = field && 'value' in field ? field.value : field?.textContent
  return navigator.userActivation.isActive || Boolean(words)
}

/**
 * Another view wrote something that this one, which read it when it began, would write over. So it
 * begins anew, once nobody is at work in it.
 */
function renew(): void {
  // What was only written into a frame cannot be had again.
  if (location.href === 'about:blank') return
  if (isAtWork()) return void setTimeout(renew, AT_WORK_FOR_MS)
  isOutdated = !navigator.userActivation.hasBeenActive
  location.reload()
}

/** As a browser does before it closes a page. */
const askToSave = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))

/** What another view of the page has written. */
function hearOthers(
  local: Map<string, string>,
  unread: Unread,
  storage: Storage,
  tell: Tell,
): void {
  const isHeard = watchListeners()
  let timer = 0
  const take = (key: string, newValue: string | null, isByPerson: boolean): boolean => {
    const oldValue = local.get(key) ?? null
    if (oldValue === newValue) return false
    if (newValue === null) local.delete(key)
    else local.set(key, newValue)
    if (isByPerson && !isHeard() && !unread.has(key)) unread.set(key, oldValue)
    const event = new StorageEvent('storage', { key, oldValue, newValue, url: location.href })
    // The browser would refuse one that is not its own.
    Object.defineProperty(event, 'storageArea', { value: storage })
    dispatchEvent(event)
    return true
  }
  addEventListener('message', ({ source, data }: MessageEvent<unknown>) => {
    if (source !== parent || !isRecord(data) || data['source'] !== 'vekko-preview-parent') return
    if (data['type'] === 'closing') {
      askToSave()
      // What it writes is told first.
      queueMicrotask(() => tell('saved'))
    }
    if (data['type'] !== 'kept') return
    const isByPerson = data['isByPerson'] === true
    const news = readKeptChanges(data['changes']).filter((change) => take(...change, isByPerson))
    if (news.length === 0 || !isByPerson || isHeard()) return
    clearTimeout(timer)
    timer = window.setTimeout(renew, RENEW_AFTER_MS)
  })
}

/**
 * Gives the page a storage where its frame has none, and tells what it writes there. Answers with how
 * often it has written something.
 */
export function keepStorage(tell: Tell): () => number {
  let writes = 0
  const count = () => writes
  if (hasOwnStorage()) return count
  doWithout()
  const kept = readFrameName(window.name)
  const local = new Map([...(kept?.local ?? [])].filter(([name]) => !name.startsWith(DATABASES)))
  const session = new Map(kept?.session)
  let isEnding = false
  let isLeaving = false
  let waiting: KeptChange[] = []
  let waitingOfSession: KeptChange[] = []
  /** What a page says on its way out comes from nobody's frame any more. */
  const lastWords = new MessageChannel()
  const hold = () => {
    if (isEnding && kept && !isLeaving) window.name = frameNameOf({ local, session })
  }
  const send = () => {
    // By itself a page may only tidy up. What a person did is worth more.
    const news = {
      changes: waiting,
      // The app has no use for it. A tab of its own keeps it for its next load.
      session: waitingOfSession,
      isByPerson: navigator.userActivation.isActive,
    }
    tell('kept', news)
    if (isEnding) lastWords.port1.postMessage(news)
    waiting = []
    waitingOfSession = []
  }
  const sendSoon = () => {
    if (waiting.length + waitingOfSession.length === 0) queueMicrotask(send)
  }
  const note: Changed = (name, value) => {
    writes += 1
    hold()
    if (!kept) return
    sendSoon()
    waiting.push([name, value])
  }
  const noteOfSession: Changed = (name, value) => {
    hold()
    if (!kept) return
    sendSoon()
    waitingOfSession.push([name, value])
  }
  const unread: Unread = new Map()
  const localStorage = createStorage(local, note, unread)
  const sessionStorage = createStorage(session, noteOfSession)
  for (const [name, value] of Object.entries({ localStorage, sessionStorage })) {
    Object.defineProperty(window, name, { value, configurable: true, enumerable: true })
  }
  if (!kept) return count

  // Another site that the frame is led to must not find it there.
  window.name = ''
  const noteLink = ({ target }: Event) => {
    const link = target instanceof Element ? target.closest<HTMLAnchorElement>('a[href]') : null
    isLeaving = link !== null && link.host !== location.host
  }
  addEventListener('click', noteLink, true)
  const end = () => {
    isEnding = true
    hold()
  }
  addEventListener('beforeunload', end, true)
  for (const type of ['beforeunload', 'visibilitychange', 'pagehide', 'unload']) {
    addEventListener(type, (event) => isOutdated && event.stopImmediatePropagation(), true)
  }
  // A frame that is taken away asks no page whether it may close, and many save just then.
  addEventListener('pagehide', () => {
    if (!isEnding) askToSave()
  })
  hearOthers(local, unread, localStorage, tell)
  tell('kept', { changes: [] }, [lastWords.port2])
  return count
}
