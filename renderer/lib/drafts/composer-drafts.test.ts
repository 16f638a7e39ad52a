/*
 * Runs the draft modules against the page's storage and a fake IndexedDB, with each test playing
 * one or more windows. openWindow loads a fresh copy of the modules, so what a later copy shows
 * must have come through localStorage, sessionStorage or the database. All copies listen on the
 * same window object, so one dispatched event reaches them together. Texts are written
 * synchronously and can be checked at once; files take their time, so their tests wait with settle
 * or vi.waitFor.
 */
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type * as Attachments from './composer-attachments'
import type * as Drafts from './composer-drafts'
import type * as Files from './draft-file-store'
import type * as Typed from '../page/user-typed'

type Window = typeof Attachments & typeof Drafts & typeof Files & typeof Typed

/** Loads the drafts anew, as a reload or another window does. */
async function openWindow(): Promise<Window> {
  // Empties the module cache, so the imports below run again with their own drafts, timer and
  // latest key. What lies in storage is left alone.
  vi.resetModules()
  const modules = await Promise.all([
    import('./composer-attachments'),
    import('./composer-drafts'),
    import('./draft-file-store'),
    import('../page/user-typed'),
  ])
  const [, { watchDrafts }, , { watchTyping }] = modules
  watchDrafts()
  watchTyping()
  return Object.assign({}, ...modules)
}

/**
 * Each copy opened so far hears this, as openWindow drops the function that would take its
 * listeners off.
 */
const hidePage = () => window.dispatchEvent(new Event('pagehide'))
const storedTexts = () => JSON.parse(localStorage.getItem('vekko.composerDrafts') ?? '{}').drafts

beforeEach(() => {
  localStorage.clear()
  vi.stubGlobal('indexedDB', new IDBFactory())
  // Node's own copy does not know this page's files.
  vi.stubGlobal('structuredClone', (value: unknown) => value)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('unsent text', () => {
  test('finds room where the steps of earlier answers have filled the storage', async () => {
    const page = await openWindow()
    const fill = () => {
      for (let at = 0; ; at += 1)
        localStorage.setItem(`vekko:conv-turns:${at}`, 'x'.repeat(400_000))
    }
    expect(fill).toThrow()
    page.setComposerDraft('t1', 'y'.repeat(900_000))
    hidePage()
    expect(storedTexts().t1).toHaveLength(900_000)
    // Room was made by giving up some of the filler, not all of it.
    expect(localStorage.length).toBeGreaterThan(8)
  })

  test('that finds no room stays in its field, and the others are kept', async () => {
    const page = await openWindow()
    page.setComposerDraft('long', 'An older one')
    // More than 500 characters at once are saved without delay. The first write finds no room, so
    // writeWhatFits puts 'An older one' back in place of the long text, and the second write
    // succeeds. The long text lives on in memory only.
    page.setComposerDraft('long', 'x'.repeat(6_000_000))
    page.setComposerDraft('short', 'Rye for Monday')
    page.setComposerDraft('short', 'Rye for Monday, and more')
    hidePage()
    expect(storedTexts()).toEqual({ long: 'An older one', short: 'Rye for Monday, and more' })
    expect(page.getComposerDraft('long')).toHaveLength(6_000_000)
    page.setComposerDraft('long', 'Cut')
    hidePage()
    expect(storedTexts()).toMatchObject({ long: 'Cut' })
  })

  test('is kept while the person types, and at once when they leave or delete it', async () => {
    vi.useFakeTimers()
    const page = await openWindow()
    page.setComposerDraft('a', 'He')
    await vi.advanceTimersByTimeAsync(300)
    // 'He' was saved at once, as its key was new to this window. 'Hello' adds three characters to
    // the same key, so it waits 400 ms for the timer, which fires at 700.
    page.setComposerDraft('a', 'Hello')
    await vi.advanceTimersByTimeAsync(400)
    expect(storedTexts()).toEqual({ a: 'Hello' })
    page.setComposerDraft('b', 'x')
    hidePage()
    expect(storedTexts()).toEqual({ a: 'Hello', b: 'x' })
    page.setComposerDraft('a', '')
    expect(storedTexts()).toEqual({ b: 'x' })
  })

  test('stays in each of two windows where both write in one place, also when they load anew', async () => {
    // A browser sends this event to the other windows, not to the one that wrote. Here both copies
    // get it, but the second finds its own text stored and marks nothing as contested.
    const heard = () => window.dispatchEvent(new StorageEvent('storage', { key: storageKey }))
    const storageKey = 'vekko.composerDrafts'
    const first = await openWindow()
    const firstTab = sessionStorage.getItem('vekko.tab') ?? ''
    first.setComposerDraft('new', 'Rye for Monday')
    hidePage()
    sessionStorage.clear()
    const second = await openWindow()
    second.setComposerDraft('new', 'Book the ferry')
    hidePage()
    heard()
    // Saving another key merges in the stored record, where 'new' is now 'Book the ferry'. The
    // contested text is laid over it last, so this window still shows its own.
    first.setComposerDraft('other', 'x')
    hidePage()
    expect(first.getComposerDraft('new')).toBe('Rye for Monday')
    // It is sent from here, and the other window's text stays.
    second.setComposerDraft('new', '')
    sessionStorage.setItem('vekko.tab', firstTab)
    const again = await openWindow()
    expect(again.getComposerDraft('new')).toBe('Rye for Monday')
    // Takes off the contested mark as well, so the tab keeps nothing that the next load could
    // bring back.
    again.setComposerDraft('new', '')
    expect((await openWindow()).getComposerDraft('new')).toBe('')
  })

  test('is one message until it is changed, also after a reload and in a task with another id', async () => {
    const page = await openWindow()
    page.setComposerDraft('tmp-1', 'Rye')
    const id = page.draftIdOf('tmp-1')
    // The same text again returns early, so the new id made for this call is not used.
    page.setComposerDraft('tmp-1', 'Rye')
    page.moveComposerDraft('tmp-1', 't1')
    hidePage()
    const next = await openWindow()
    expect([id, next.draftIdOf('t1')]).toEqual([expect.stringMatching(/^a_/), id])
    next.setComposerDraft('t1', 'Rye bread')
    expect(next.draftIdOf('t1')).not.toBe(id)
  })

  test('outlives a page that ends with the last key', async () => {
    const page = await openWindow()
    const typed = { a: 'He', b: 'x', c: 'y'.repeat(60_000) }
    for (const [key, text] of Object.entries(typed)) page.setComposerDraft(key, text)
    page.setComposerDraft('a', 'Hel')
    // One more character on the same key is not saved yet: 'Hell' lies in the latest record, while
    // the main one still says 'Hel'.
    page.setComposerDraft('a', 'Hell')
    for (const next of [await openWindow(), await openWindow()]) {
      expect(['a', 'b', 'c'].map(next.getComposerDraft)).toEqual(['Hell', typed.b, typed.c])
      // Drafts load when first asked for, so the second window reads after this save. By then
      // 'Hell' has been merged into the main record, and the latest one is removed.
      next.setComposerDraft('d', 'z')
    }
    hidePage()
  })

  test('of two windows is kept side by side', async () => {
    const [one, two] = [await openWindow(), await openWindow()]
    // Makes both load an empty record before either writes. The second can then keep 'from one'
    // only by reading the record again as it saves.
    expect([one.getComposerDraft('a'), two.getComposerDraft('b')]).toEqual(['', ''])
    one.setComposerDraft('a', 'from one')
    two.setComposerDraft('b', 'from two')
    hidePage()
    expect((await openWindow()).getComposerDraft('a')).toBe('from one')
    expect(storedTexts()).toEqual({ a: 'from one', b: 'from two' })
  })

  test('of the longest untouched composer goes first', async () => {
    const page = await openWindow()
    for (let key = 0; key < 40; key += 1) page.setComposerDraft(`t${key}`, 'text')
    // Moves t0 to the end of the order. With t40 there are 41 drafts, one above the limit, and t1
    // is the oldest by then.
    page.setComposerDraft('t0', 'changed')
    page.setComposerDraft('t40', 'text')
    hidePage()
    const kept = Object.keys(storedTexts())
    expect([kept.length, kept.includes('t0'), kept.includes('t1')]).toEqual([40, true, false])
  })

  test('counts as typing; a tick does not', async () => {
    const page = await openWindow()
    const input = document.body.appendChild(document.createElement('input'))
    const type = () => input.dispatchEvent(new Event('input', { bubbles: true }))
    input.type = 'checkbox'
    type()
    expect(page.hasUserTyped()).toBe(false)
    input.type = 'text'
    type()
    expect(page.hasUserTyped()).toBe(true)
  })
})

describe('unsent files', () => {
  const attachment = (id: string, size = 3) => {
    const file = new File(['abc'], `${id}.txt`, { type: 'text/plain' })
    // Covers the real size of three bytes, so that a file can count as 30 MB without filling the
    // memory.
    Object.defineProperty(file, 'size', { value: size })
    return { id, name: file.name, mime: file.type, pendingFile: file }
  }
  const idsOf = (page: Window, key: string) => page.getDraftAttachments(key).map(({ id }) => id)
  /** The store answers in turn: what a window asked of it before is done by then. */
  const settle = (page: Window) => page.draftFiles.keys()

  test('are back after a reload, in their order, with what was added meanwhile behind', async () => {
    const before = await openWindow()
    before.setDraftAttachments('a', [attachment('1'), { id: 'link' }, attachment('2')])
    before.setDraftAttachments('b', [attachment('3')])
    hidePage()
    await settle(before)

    const after = await openWindow()
    // The files come from the database later. The link needs no file and is there at once, and its
    // place between the two must survive.
    expect([idsOf(after, 'a'), idsOf(after, 'b')]).toEqual([['link'], []])
    after.setDraftAttachments('b', [attachment('4')])
    await vi.waitFor(() => expect(idsOf(after, 'a')).toEqual(['1', 'link', '2']))
    expect(idsOf(after, 'b')).toEqual(['4', '3'])
    expect(after.getDraftAttachments('a')[0]?.pendingFile).toBeInstanceOf(File)
  })

  test('move with their text, and disappear with it', async () => {
    const before = await openWindow()
    before.setDraftAttachments('new', [attachment('1')])
    before.setComposerDraft('new', 'look at this')
    hidePage()
    await settle(before)
    const after = await openWindow()
    // The file is still on its way back when its task gets an id.
    after.setDraftAttachments('task', [attachment('2')])
    after.moveComposerDraft('new', 'task')
    await vi.waitFor(() => expect(idsOf(after, 'task')).toEqual(['2', '1']))
    expect([after.getComposerDraft('task'), idsOf(after, 'new')]).toEqual(['look at this', []])
    after.clearComposerDrafts()
    await settle(after)
    const last = await openWindow()
    last.getDraftAttachments('task')
    await settle(last)
    expect([last.getComposerDraft('task'), idsOf(last, 'task')]).toEqual(['', []])
    expect(localStorage).toHaveLength(0)
  })

  test('join those of another message, though none of them is back yet', async () => {
    const before = await openWindow()
    before.setDraftAttachments('new', [attachment('1')])
    before.setDraftAttachments('task', [attachment('2')])
    hidePage()
    await settle(before)
    const after = await openWindow()
    // This copy has not asked for either list before, so both are known from storage alone when
    // they are joined.
    after.moveComposerDraft('new', 'task')
    await vi.waitFor(() => expect(idsOf(after, 'task')).toEqual(['2', '1']))
  })

  test('that are too large for the browser stay attached, and are not kept', async () => {
    const large = 30 * 1024 * 1024
    const page = await openWindow()
    page.setDraftAttachments(
      'a',
      ['1', '2', '3'].map((id) => attachment(id, large)),
    )
    hidePage()
    await settle(page)
    expect(idsOf(page, 'a')).toEqual(['1', '2', '3'])
    const after = await openWindow()
    after.getDraftAttachments('a')
    // All three have the same size, so it is the sum that decides: 30 MB are kept, 60 MB would be
    // too much.
    await vi.waitFor(() => expect(idsOf(after, 'a')).toEqual(['1']))
  })

  test('that got lost are dropped from their draft', async () => {
    const page = await openWindow()
    page.setDraftAttachments('a', [attachment('1'), { id: 'link' }])
    hidePage()
    await settle(page)
    // Has to come before the new copy opens its database. The first copy keeps its connection,
    // while the new one finds no indexedDB and its reads reject.
    vi.stubGlobal('indexedDB', undefined)
    const after = await openWindow()
    after.getDraftAttachments('a')
    const stored = () => localStorage.getItem('vekko.composerDrafts.attachments')
    await vi.waitFor(() => expect(stored()).not.toContain('storedFile'))
    expect(idsOf(after, 'a')).toEqual(['link'])
  })
})
