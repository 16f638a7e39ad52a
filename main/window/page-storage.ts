/**
 * A second copy of what the page keeps in the browser's storage. The browser writes that down up to half a
 * minute later, and what it had not written is lost when it is killed: the next start puts it back.
 */
import { readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { APP_ORIGIN } from '../../shared/app-origin'
import { diagnostic } from '../../shared/diagnostics'
import { parseRecord } from '../../shared/json'
import { SAVE_NOW_SOURCE, STORAGE_CHANGES_KEY } from '../../shared/web-page/page-storage'
import { folderPath } from '../../shell/application'
import type { View } from '../../shell/types'
import { putInPlace } from '../../node/write-file-atomic'

/** Null for what the page has removed. */
type Stored = Readonly<Record<string, string | null>>

interface Change {
  readonly storageId: { readonly securityOrigin?: string; readonly isLocalStorage: boolean }
  /** Missing when all is cleared. */
  readonly key?: string
  /** Missing when the entry is gone. */
  readonly newValue?: string | null
}

/** The page gets these anew, and they are large. */
const CACHES = ['vekko:conv-turns:', 'vekko:conv-artifacts:', 'vekko.settingsCache'] as const

/** A full disk is emptied sometime. */
const TRY_AGAIN_MS = 5000

let followed: Pick<View, 'evaluate'> | null = null
let stored: Stored | null = null
let writing: Promise<void> | null = null
let hasMore = false
let nextTry: NodeJS.Timeout | undefined

const file = (): string => join(folderPath('sessionData'), 'page-storage.json')

/** A damaged file is read as empty: the browser's own copy counts then. */
function read(): Stored {
  try {
    const record = parseRecord(readFileSync(file(), 'utf8')) ?? {}
    const isEntry = (entry: [string, unknown]): entry is [string, string | null] =>
      typeof entry[1] === 'string' || entry[1] === null
    return Object.fromEntries(Object.entries(record).filter(isEntry))
  } catch {
    return {}
  }
}

/** For `RESTORE_SOURCE`, at each load of the page. */
export function pageStorage(): Stored {
  stored ??= read()
  return stored
}

/** Begins before the page loads, and hears of all that it changes. */
export async function followPageStorage(page: Pick<View, 'protocol' | 'evaluate'>): Promise<void> {
  followed = page
  const session = page.protocol()
  for (const change of ['ItemAdded', 'ItemUpdated', 'ItemRemoved', 'ItemsCleared']) {
    session.on(`DOMStorage.domStorage${change}`, take)
  }
  await session.send('DOMStorage.enable')
}

/** Before the app ends. The server still takes what a document sends then. */
export async function savePage(): Promise<void> {
  await followed?.evaluate(SAVE_NOW_SOURCE)
  await writing
}

function take({ storageId, key, newValue = null }: Change): void {
  if (!storageId.isLocalStorage || storageId.securityOrigin !== APP_ORIGIN) return
  if (key !== undefined && CACHES.some((prefix) => key.startsWith(prefix))) return
  const changed = key === undefined ? Object.keys(pageStorage()) : [key]
  stored = { ...pageStorage(), ...Object.fromEntries(changed.map((name) => [name, newValue])) }
  // The count only announces a change, which would have to wait until it is written.
  if (key !== STORAGE_CHANGES_KEY) void write()
}

/**
 * At once, and once more when something came meanwhile. It has to outlast killed programs, not a power
 * cut: waiting for the disk would take longer than people type.
 */
async function write(): Promise<void> {
  hasMore = true
  if (writing) return
  writing = writeAll()
  await writing
  writing = null
}

async function writeAll(): Promise<void> {
  const temporary = `${file()}.new`
  try {
    while (hasMore) {
      hasMore = false
      await writeFile(temporary, JSON.stringify(pageStorage()), { mode: 0o600 })
      putInPlace(temporary, file())
    }
  } catch (error) {
    diagnostic('main.app', 'ERROR', 'main_page_storage_not_written', error)
    clearTimeout(nextTry)
    nextTry = setTimeout(() => void write(), TRY_AGAIN_MS).unref()
  }
}

/** The page's own. */
declare const localStorage: {
  readonly getItem: (key: string) => string | null
  readonly setItem: (key: string, value: string) => void
  readonly removeItem: (key: string) => void
}

/**
 * Runs in the page before its own scripts, as text. The copy is the newer one only after the browser was
 * killed: the page counts its changes, and both copies hold the count.
 */
function restorePageStorage(copy: Stored, changesKey: string): void {
  const count = (value: string | null | undefined) =>
    Number.isSafeInteger(Number(value)) ? Number(value) : 0
  if (count(copy[changesKey]) <= count(localStorage.getItem(changesKey))) return
  for (const [key, value] of Object.entries(copy)) {
    if (value === null) localStorage.removeItem(key)
    else if (localStorage.getItem(key) !== value) localStorage.setItem(key, value)
  }
}

/** The part of the window's start-up script that puts back what was lost. */
export const RESTORE_SOURCE = `(${restorePageStorage.toString()})(bridge.values.pageStorage, ${JSON.stringify(STORAGE_CHANGES_KEY)})`
