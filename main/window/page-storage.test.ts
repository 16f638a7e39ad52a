/*
 * Plays the app being killed and started again, with a real folder for the copy on disk and a fake
 * browser. `startApp` loads the module and returns `tell`, which reports storage changes that the
 * module writes to the file. `loadPage` runs the restoring script against a given browser storage
 * and answers what it then holds. Each test has its own folder, so a second `startApp` finds what
 * the first one wrote.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'

let folder: string
const file = () => join(folder, 'page-storage.json')

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'brisel-page-storage-'))
  const made = folder
  onTestFinished(() => rmSync(made, { recursive: true, force: true }))
})

/** One run of the app, with what its page changes. */
async function startApp() {
  // The copy and the state of writing live in module variables. Only a fresh import reads the file
  // as a new process would, and `setFolder` must come from the same fresh set of modules.
  vi.resetModules()
  const { setFolder } = await import('../../shell/application')
  setFolder('sessionData', folder)
  const storage = await import('./page-storage')
  const listeners = new Map<string, (change: object) => void>()
  await storage.followPageStorage({
    evaluate: vi.fn(),
    protocol: () => ({
      send: vi.fn(),
      on: (event, listener) => {
        listeners.set(event, listener as (change: object) => void)
        return () => {}
      },
      detach: vi.fn(),
    }),
  })
  const tell = (change: string, key?: string, newValue?: string, origin = 'http://app.localhost') =>
    listeners.get(`DOMStorage.domStorage${change}`)?.({
      storageId: { securityOrigin: origin, isLocalStorage: true },
      key,
      newValue,
    })
  return { ...storage, tell }
}

/** What the page's storage holds after its next load. */
function loadPage(source: string, copy: object, browser: Readonly<Record<string, string>>) {
  const held = new Map(Object.entries(browser))
  const localStorage = {
    getItem: (key: string) => held.get(key) ?? null,
    setItem: (key: string, value: string) => held.set(key, value),
    removeItem: (key: string) => held.delete(key),
  }
  // Only these two names and the language's own globals exist in there, so a restoring function
  // that leaned on anything else from its module would fail here.
  runInNewContext(source, { localStorage, bridge: { values: { pageStorage: copy } } })
  return Object.fromEntries(held)
}

const COUNT = 'vekko.storageChanges'

test('what the browser had not written when it was killed is there at the next start', async () => {
  const { tell } = await startApp()
  tell('ItemAdded', COUNT, '1')
  tell('ItemAdded', 'draft', 'Dear')
  tell('ItemUpdated', COUNT, '3')
  tell('ItemUpdated', 'draft', 'Dear Mira')
  tell('ItemRemoved', 'sent')
  // Neither this cache nor the entry of another origin may reach the copy; the exact comparison
  // below would show them.
  tell('ItemAdded', 'vekko.settingsCache', 'large')
  tell('ItemAdded', 'foreign', 'x', 'http://elsewhere.localhost')
  // The removal is the last change that counts, and each write holds the whole copy, so once it is
  // on disk the earlier changes are too.
  await vi.waitFor(() => expect(readFileSync(file(), 'utf8')).toContain('"sent":null'))

  const next = await startApp()
  const load = (browser: Readonly<Record<string, string>>) =>
    loadPage(next.RESTORE_SOURCE, next.pageStorage(), browser)
  // The copy's count of 3 beats the browser's 1: `draft` is replaced and `sent` removed, while
  // `own`, unknown to the copy, stays.
  expect(load({ [COUNT]: '1', draft: 'Dear', sent: 'Hello', own: 'y' })).toEqual({
    [COUNT]: '3',
    draft: 'Dear Mira',
    own: 'y',
  })
  // The browser outlived the app, and heard more.
  expect(load({ [COUNT]: '4', draft: 'Dear Mira,' })).toEqual({ [COUNT]: '4', draft: 'Dear Mira,' })
})

test('what came while the disk was full is written once there is room', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const obstacle = `${file()}.new`
  // A folder at the temporary file's path makes the write fail, as a full disk would.
  mkdirSync(obstacle)
  const { tell } = await startApp()
  const failed = vi.spyOn(console, 'error').mockReturnValue()
  tell('ItemAdded', 'draft', 'Dear')
  await vi.waitFor(() => expect(failed).toHaveBeenCalled())
  rmSync(obstacle, { recursive: true })
  // No further change is told, so only the retry set up by the failed write can bring the entry to
  // disk.
  await vi.waitFor(() => expect(readFileSync(file(), 'utf8')).toContain('Dear'))
})

test('a folder in the copy’s place gives way to it', async () => {
  // The inner folder matters: a plain `rmdir` would refuse one that is not empty.
  mkdirSync(join(file(), 'inside'), { recursive: true })
  const { tell } = await startApp()
  tell('ItemAdded', 'draft', 'Dear')
  await vi.waitFor(() => expect(readFileSync(file(), 'utf8')).toContain('Dear'))
})

test('a copy that has lost count replaces nothing', async () => {
  const { RESTORE_SOURCE } = await startApp()
  const browser = { [COUNT]: '4', draft: 'Dear Mira' }
  // 'NaN' counts as 0, which is not above 4, so the older draft is not put back.
  expect(loadPage(RESTORE_SOURCE, { [COUNT]: 'NaN', draft: 'Dear' }, browser)).toEqual(browser)
})

// Unparsable text, a list and a value that is no string all end as an empty copy. Its count is 0,
// no higher than the browser's, so nothing is touched.
test.for(['', '{"draft":', '[]', '{"draft":{}}'])(
  'a damaged copy, %o, counts for nothing',
  async (text) => {
    writeFileSync(file(), text)
    const { RESTORE_SOURCE, pageStorage } = await startApp()
    expect(loadPage(RESTORE_SOURCE, pageStorage(), { draft: 'Dear' })).toEqual({ draft: 'Dear' })
  },
)
