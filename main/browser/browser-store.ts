/*
 * Keeps the tabs saved for each project, and the sites with a noted sign-in, in one JSON file. A
 * call parses and checks the whole file into Maps; a change edits those Maps and writes them back
 * whole. Nothing is held in memory between calls, so two stores on one file see each other's
 * changes. Reading, changing and writing happen without a pause, so no other call in this process
 * can come between them.
 */
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { BridgeError, MAX_SAVED_TABS_PER_PROJECT } from '../../shared/browser/contract'
import { isRecord } from '../../shared/json'
import { readTextOf } from '../../node/files'
import { replaceFileSync } from '../../node/write-file-atomic'

const BROWSER_STORE_FILE = 'browser-host.json'

export interface SavedTab {
  readonly name: string
  readonly url: string
  readonly notes: string
  readonly saved_at: string
}
/** A site where the agent saw the person signed in, and as whom. Cookies are not kept here. */
export interface StoredSite {
  readonly site: string
  readonly account_hint: string
  readonly noted_at: string
}

/** Maps, so that a project named like a member of every object is one like any other. */
interface Stored {
  readonly savedTabs: Map<string, readonly SavedTab[]>
  readonly sites: Map<string, StoredSite>
}

/**
 * Asks only that the named members are texts. Further members pass, and stay in the entry when it
 * is written back.
 */
const hasTexts = <Key extends string>(
  value: unknown,
  keys: readonly Key[],
): value is Readonly<Record<Key, string>> =>
  isRecord(value) && keys.every((key) => typeof value[key] === 'string')

const isSavedTab = (value: unknown): value is SavedTab =>
  hasTexts(value, ['name', 'url', 'notes', 'saved_at'])
const isStoredSite = (value: unknown): value is StoredSite =>
  hasTexts(value, ['site', 'account_hint', 'noted_at'])

/**
 * What an account's browser remembers between tasks. Each call reads the file anew and writes it whole. One
 * that holds something else stays as it is, and the call fails.
 */
export class BrowserStore {
  readonly #file: string
  readonly #now: () => Date

  constructor(file: string, now: () => Date = () => new Date()) {
    this.#file = file
    this.#now = now
  }

  static forAccountRoot(root: string): BrowserStore {
    return new BrowserStore(join(root, BROWSER_STORE_FILE))
  }

  savedTabs(project: string): readonly SavedTab[] {
    return this.#read().savedTabs.get(project) ?? []
  }

  /** Replaces the tab of the same name. */
  saveTab(project: string, { name, url, notes }: Omit<SavedTab, 'saved_at'>): SavedTab {
    const stored = this.#read()
    const tab = { name, url, notes, saved_at: this.#now().toISOString() }
    // The tab of the same name is taken out before the count. At the limit of 100, saving a known
    // name leaves 99 others and passes, while a new name finds 100 and fails before anything is
    // written.
    const others = (stored.savedTabs.get(project) ?? []).filter((other) => other.name !== name)
    if (others.length >= MAX_SAVED_TABS_PER_PROJECT)
      throw new BridgeError(
        'too_many_saved_tabs',
        `a project keeps at most ${MAX_SAVED_TABS_PER_PROJECT} saved tabs; delete one first`,
      )
    // Putting the new tab in front is what keeps the list in order, since savedTabs returns it as
    // stored.
    stored.savedTabs.set(project, [tab, ...others])
    this.#write(stored)
    return tab
  }

  deleteSavedTab(project: string, name: string): void {
    const stored = this.#read()
    const tabs = stored.savedTabs.get(project)
    if (!tabs) return
    const left = tabs.filter((tab) => tab.name !== name)
    // A project without tabs loses its entry, so that the file gathers no empty lists.
    if (left.length > 0) stored.savedTabs.set(project, left)
    else stored.savedTabs.delete(project)
    this.#write(stored)
  }

  /** The latest first. */
  sites(): readonly StoredSite[] {
    // Times from toISOString are all in UTC and of one form, so comparing them as text compares
    // them as times: "2026-01-05T09:00:00.000Z" comes before "2026-01-05T09:01:00.000Z".
    return [...this.#read().sites.values()].toSorted((one, other) =>
      one.noted_at < other.noted_at ? 1 : -1,
    )
  }

  noteSite(site: string, accountHint: string): StoredSite {
    const stored = this.#read()
    const record = { site, account_hint: accountHint, noted_at: this.#now().toISOString() }
    // A site has one record, so a later account hint replaces the earlier one.
    stored.sites.set(site, record)
    this.#write(stored)
    return record
  }

  forgetSite(site: string): void {
    const stored = this.#read()
    if (stored.sites.delete(site)) this.#write(stored)
  }

  forgetSites(): void {
    // The read comes first to carry the saved tabs over. It also throws on a malformed file before
    // that could be overwritten.
    this.#write({ ...this.#read(), sites: new Map() })
  }

  #read(): Stored {
    const text = readTextOf(this.#file)
    // Before the first write there is no file, which counts as an empty store.
    if (text === null) return { savedTabs: new Map(), sites: new Map() }
    const value: unknown = JSON.parse(text)
    if (
      !isRecord(value) ||
      value.version !== 1 ||
      !isRecord(value.saved_tabs) ||
      !isRecord(value.sites)
    )
      throw new Error('the browser store is not in the expected shape')
    return {
      savedTabs: checked(
        value.saved_tabs,
        (tabs) => Array.isArray(tabs) && tabs.every(isSavedTab),
        'saved tab',
      ),
      sites: checked(value.sites, isStoredSite, 'site'),
    }
  }

  #write({ savedTabs, sites }: Stored): void {
    // fromEntries defines own properties, so a project named "__proto__" is written like any
    // other, and JSON.parse reads it back the same way.
    const value = {
      version: 1,
      saved_tabs: Object.fromEntries(savedTabs),
      sites: Object.fromEntries(sites),
    }
    mkdirSync(dirname(this.#file), { recursive: true })
    replaceFileSync(this.#file, `${JSON.stringify(value, null, 2)}\n`)
  }
}

function checked<Value>(
  record: Readonly<Record<string, unknown>>,
  isValue: (value: unknown) => value is Value,
  what: string,
): Map<string, Value> {
  // One bad entry fails the whole read: of three keys with two good values, two is less than
  // three. Skipping the bad one instead would erase it with the next write.
  const entries = Object.entries(record).filter((entry): entry is [string, Value] =>
    isValue(entry[1]),
  )
  if (entries.length < Object.keys(record).length)
    throw new Error(`the browser store has a malformed ${what}`)
  return new Map(entries)
}
