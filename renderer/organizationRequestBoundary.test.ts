/*
 * Checks how a change of organisation spreads over several tabs, and how requests are tied to the
 * organisation of their page. Tabs are played by loading the modules again in one window, so they
 * share storage, the stubbed lock manager and the stubbed reload, but no module state. A test
 * begins a transition in one tab, then cancels it, completes it or lets its time run out, and
 * reads the effect from another tab or straight from the stored record. Counts of reloads add up
 * over all tabs of a test, since there is one mock for them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type * as Epoch from './lib/organization/organization-epoch'
import type * as Caches from './lib/organization/organization-caches'
import type * as Drafts from './lib/drafts/composer-drafts'
import type * as Transition from './lib/organization/organizationTransition'
import type * as Boundary from './organizationRequestBoundary'

/**
 * The storage key of the transition record. The tests read the record directly, because its phase
 * and id are what the tabs share.
 */
const RECORD = 'vekko.organizationTransition'
const reload = vi.fn()

type Tab = typeof Transition & typeof Boundary & typeof Caches & typeof Drafts & typeof Epoch

/** Loads the page's modules anew, as another tab over the same storage does. */
async function openTab(): Promise<Tab> {
  // Without the reset the imports would return the modules of the tab before, along with their
  // state, such as the pinned organisation. The five imports follow one reset, so they also share
  // one set of instances among themselves.
  vi.resetModules()
  const modules = await Promise.all([
    import('./lib/organization/organizationTransition'),
    import('./organizationRequestBoundary'),
    import('./lib/organization/organization-caches'),
    import('./lib/drafts/composer-drafts'),
    import('./lib/organization/organization-epoch'),
  ])
  // The index relies on the order of the list above: the transition module has to stay first in
  // it.
  modules[0].watchOrganizationTransition()
  return Object.assign({}, ...modules)
}

/** Grants one lock at a time, as the browser does over all tabs. */
function lockManager() {
  // One flag for each manager. `beforeEach` installs a single manager on the global navigator, so
  // all tabs of a test compete for the same lock.
  let taken = false
  return {
    request: async (_: string, __: object, run: (lock: object | null) => unknown) => {
      // A request that finds the lock taken is not queued: its callback runs at once with null.
      // That is how the second tab learns that it came too late.
      if (taken) return run(null)
      taken = true
      // The lock stays taken until the callback's promise resolves, so work that the callback
      // awaits is covered too.
      await run({})
      taken = false
      return undefined
    },
  }
}

/**
 * Only the middle segment carries data: the claim as JSON in base64, with the padding removed as
 * in a JWT. For `undefined`, `JSON.stringify` drops the key, so the payload is `{}` and the token
 * names no organisation.
 */
const token = (organization: unknown) =>
  `h.${btoa(JSON.stringify({ activate_organization: organization })).replaceAll('=', '')}.s`
const A = '0f8fad5b-d9cb-469f-a165-70867728950e'
const B = '7c9e6679-7425-40de-944b-e07fc1f90ae7'
/**
 * A missing record is read as the text 'null' and so parses to null, which lets a test compare "no
 * record" like any other value.
 */
const stored = () => JSON.parse(localStorage.getItem(RECORD) ?? 'null')

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  reload.mockClear()
  // The stub counts reloads and leaves the page standing, so a tab can still be questioned after
  // it has asked for one.
  vi.stubGlobal('location', { reload })
  vi.stubGlobal('navigator', { locks: lockManager() })
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('a change of organisation', () => {
  test('holds back every tab, and only one can begin it', async () => {
    const [first, second] = [await openTab(), await openTab()]
    // Both calls are made before either is awaited, so they really overlap. `allSettled` is needed
    // because one of them is meant to reject.
    const begun = await Promise.allSettled([
      first.beginOrganizationTransition('me'),
      second.beginOrganizationTransition('me'),
    ])
    expect(begun.map(({ status }) => status)).toEqual(['fulfilled', 'rejected'])
    expect(() => second.assertOrganizationReady()).toThrow('in progress')
    // A cancel counts only with the id of the running transition: another id leaves the record
    // pending.
    first.cancelOrganizationTransition('another id')
    expect(stored().phase).toBe('pending')
    first.cancelOrganizationTransition(stored().id)
    expect(stored()).toBeNull()
    expect(() => second.assertOrganizationReady()).not.toThrow()
  })

  test('shows nobody the data of the one before', async () => {
    const [changing, other] = [await openTab(), await openTab()]
    // Filled through the tab that does not begin the change, so that the checks below cover data
    // which the changing tab never wrote itself.
    other.writeSettingsCache({ theme: 'dark' })
    other.writeBrandingCache({ name: 'Acme' })
    other.setComposerDraft('task', 'a secret plan')
    const id = await changing.beginOrganizationTransition('me')
    changing.completeOrganizationTransition(id)
    expect(reload).toHaveBeenCalledTimes(1)

    // This tab has not been loaded again, yet its caches must already read as empty.
    expect([other.readSettingsCache(), other.readBrandingCache((value) => value)]).toEqual([
      {},
      null,
    ])
    // A late write from a page of the old epoch. The list of storage keys further down shows that
    // it leaves nothing behind.
    other.writeSettingsCache({ theme: 'light' })
    expect(() => other.assertOrganizationReady()).toThrow('requires reload')
    // Since the first count only the other tab was called, so the second reload is that tab's own.
    expect(reload).toHaveBeenCalledTimes(2)

    const reloaded = await openTab()
    expect([reloaded.readSettingsCache(), reloaded.getComposerDraft('task')]).toEqual([{}, ''])
    expect(Object.keys(localStorage)).toEqual([RECORD])
    // After the reload the cache works again: what this tab writes, the next new tab reads.
    reloaded.writeSettingsCache({ theme: 'light' })
    expect((await openTab()).readSettingsCache()).toEqual({ theme: 'light' })
  })

  test('whose tab died ends after its time, and one taken back restores the epoch before', async () => {
    // The clock is replaced before any tab opens, so that timers which the modules set are under
    // the test's control.
    vi.useFakeTimers()
    const dying = await openTab()
    dying.completeOrganizationTransition(await dying.beginOrganizationTransition('me'))
    // A completed change leaves its record in storage. Cancelling the next one has to bring back
    // exactly this record, whereas in the first test there was none before and the cancel left
    // null.
    const before = stored()
    const next = await openTab()
    next.cancelOrganizationTransition(await next.beginOrganizationTransition('me'))
    expect(stored()).toEqual(before)

    // The id is dropped on purpose: nobody completes or cancels this change, as if its tab had
    // died.
    await next.beginOrganizationTransition('me')
    const witness = await openTab()
    reload.mockClear()
    // The limit is fenced in from both sides: after 24 seconds the change is still pending, after
    // 25 it has become a demand to reload. The async form also lets promises settle between
    // timers.
    await vi.advanceTimersByTimeAsync(24_000)
    expect(stored().phase).toBe('pending')
    await vi.advanceTimersByTimeAsync(1_000)
    expect(stored().phase).toBe('reload')
    expect(reload).toHaveBeenCalled()
    expect(() => witness.assertOrganizationReady()).toThrow('requires reload')
  })

  test('whose page leaves in the middle of it forgets the old data', async () => {
    const tab = await openTab()
    tab.writeSettingsCache({ theme: 'dark' })
    await tab.beginOrganizationTransition('me')
    // Leaving does not take the change back. The record goes on to `reload`, and the cached
    // settings are gone from storage.
    window.dispatchEvent(new Event('pagehide'))
    expect(stored().phase).toBe('reload')
    expect(Object.keys(localStorage)).toEqual([RECORD])
  })

  test('reloads a tab three times in a row at most, then gives out no token', async () => {
    // Each round is a new page over the same storage, so the count of reloads must outlive the
    // modules.
    for (let count = 0; count < 3; count += 1) {
      expect((await openTab()).requestOrganizationReload()).toBe(true)
    }
    const tab = await openTab()
    // The fourth page is refused, also when it asks again, and the total below stays at three.
    expect([tab.requestOrganizationReload(), tab.requestOrganizationReload()]).toEqual([
      false,
      false,
    ])
    expect(() => tab.assertOrganizationReady()).toThrow('requires reload')
    expect(reload).toHaveBeenCalledTimes(3)
  })

  test('needs locks and storage, and writes nothing without them', async () => {
    const tab = await openTab()
    vi.stubGlobal('navigator', {})
    await expect(tab.beginOrganizationTransition('me')).rejects.toThrow('locks are unavailable')
    vi.stubGlobal('navigator', { locks: lockManager() })
    // Only the next write fails; later ones reach the real storage again.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
      throw new Error('full')
    })
    await expect(tab.beginOrganizationTransition('me')).rejects.toThrow('storage is unavailable')
    // A beginning that failed must not leave the tab blocked.
    expect(() => tab.assertOrganizationReady()).not.toThrow()
  })
})

describe('a request', () => {
  test('names the organisation of the page, and none is made for another', async () => {
    const tab = await openTab()
    const headers = (claim: unknown) => tab.expectedOrganizationHeaders(token(claim))
    // A claim without a UUID pins nothing, so the page is still free to take on A in the next
    // call.
    expect(headers('a-slug')).toEqual({})
    const expected = { 'X-Brisel-Expected-Organization-Id': A }
    expect(headers(JSON.stringify({ id: ` ${A} ` }))).toEqual(expected)
    // A token that names no organisation still goes out with the pinned one.
    expect([headers({ id: A }), headers(undefined)]).toEqual([expected, expected])
    // Each call with B throws, but the second one does not reload the page again: the count below
    // stays at one.
    for (const _ of [1, 2]) {
      expect(() => headers({ id: B })).toThrow('The active organization changed; reload required')
    }
    expect(reload).toHaveBeenCalledTimes(1)
  })

  test('may be answered with the demand to reload', async () => {
    const tab = await openTab()
    const demands = (value: string) =>
      tab.handleOrganizationBoundaryResponse(
        new Response(null, { headers: { 'X-Brisel-Organization-Reload': value } }),
      )
    // The value is compared trimmed and in lower case, and nothing but `required` counts. Of the
    // three answers only the last one reloads.
    expect([demands('true'), demands(''), demands(' Required ')]).toEqual([false, false, true])
    expect(reload).toHaveBeenCalledTimes(1)
  })
})
