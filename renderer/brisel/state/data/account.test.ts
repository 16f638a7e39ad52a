/*
 * Plays out account and organisation changes against a faked desktop bridge and server, to check
 * that drafts, settings and branding of one person never reach the next. Each openPage loads the
 * modules anew while localStorage stays, which is how a reload is imitated. signInAs changes whose
 * token the bridge hands out and then calls the listeners that the page registered. Every test
 * starts with Mira signed in at acme and an empty set of listeners.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OrgBranding } from '../../../lib/look/org-branding'

// Each load reads many modules, which takes its time on a busy machine.
vi.setConfig({ testTimeout: 30_000 })

/**
 * Three parts joined by dots, with the claims as base64 JSON in the middle one, the shape of a
 * JWT.
 */
const tokenOf = (claims: object): string => `a.${btoa(JSON.stringify(claims))}.b`
const MIRA = { sub: 'mira', activate_organization: { id: 'acme' } }
const JONAS = { sub: 'jonas', activate_organization: { id: 'other' } }

/**
 * The greeting repeats the organisation's name, so the look of a page shows whose branding it
 * wears.
 */
const brandingOf = (orgName: string) => ({
  enabled: true,
  orgName,
  appearance: { greeting: orgName },
})
/** What the local server answers of an organisation's branding, when the test says so. */
let answerBranding: () => Promise<object>
/**
 * Read by the bridge at each request for a token; null means that nobody is signed in.
 */
let signedIn: object | null
const listeners = new Set<() => void>()

beforeEach(() => {
  signedIn = MIRA
  // A page of an earlier test may not have stopped watching, and its listener would react to
  // sign-ins of this one.
  listeners.clear()
  answerBranding = async () => brandingOf('Acme')
  // Looks up answerBranding at each request, so a test can swap the answer midway.
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(await answerBranding())))
  vi.stubGlobal('vekkotron', {
    getAccessToken: async () => signedIn && tokenOf(signedIn),
    verdileBrandImages: async () => null,
    onVerdileAuthChanged: (listener: () => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/** One load of the page: its modules know nothing of the one before. */
async function openPage() {
  // Must come before the imports. These then share one new set of modules, so the account code and
  // the drafts work on the same state.
  vi.resetModules()
  const [account, branding, caches, drafts, look, org] = await Promise.all([
    import('./account'),
    import('./branding'),
    import('../../../lib/organization/organization-caches'),
    import('../../../lib/drafts/composer-drafts'),
    import('../../../lib/look/look'),
    import('../../../lib/look/org-branding'),
  ])
  drafts.watchDrafts()
  return {
    ...account,
    ...branding,
    ...caches,
    ...drafts,
    look: look.look,
    cachedBranding: (): OrgBranding | null => caches.readBrandingCache(org.parseOrgBranding),
  }
}

const signInAs = async (claims: object | null): Promise<void> => {
  signedIn = claims
  for (const listener of listeners) listener()
  // Listeners are not awaited, so a few milliseconds let their asynchronous work finish.
  await new Promise((resolve) => setTimeout(resolve, 5))
}

test('whoever signs in next sees nothing of who was there before', async () => {
  const reload = vi.fn()
  const page = await openPage()
  page.watchAccount(reload)
  // Mira has to be on record as the last account before anything is written, or the change to
  // Jonas could not be told.
  await vi.waitFor(() => expect(localStorage.getItem('vekko.lastAccount')).toBe('mira'))
  page.setComposerDraft('new', 'my salary')
  page.writeSettingsCache({ greeting: 'Hi Mira' })
  page.watchBranding()
  await vi.waitFor(() => expect(page.look.get().greeting).toBe('Acme'))

  // Signing out and coming back as the same person must neither reload the page nor cost the
  // draft.
  await signInAs(null)
  await signInAs(MIRA)
  expect(reload).not.toHaveBeenCalled()
  expect(page.getComposerDraft('new')).toBe('my salary')

  await signInAs(JONAS)
  expect(reload).toHaveBeenCalledTimes(1)
  // An answer for the account before may still come while the page goes, and so does its last save.
  page.writeSettingsCache({ greeting: 'Hi Mira' })
  // Gives the page its last chance to save, which must not bring back what the change of account
  // removed.
  window.dispatchEvent(new Event('pagehide'))
  expect(Object.entries(localStorage).join()).not.toMatch(/salary|Hi Mira|Acme/)

  // The second load starts from localStorage alone, so this shows what Jonas would really find.
  const next = await openPage()
  expect(next.getComposerDraft('new')).toBe('')
  expect(next.readSettingsCache()).toEqual({})
  expect(next.cachedBranding()).toBeNull()
})

test('a page that was loaded for nobody goes when another one signs in on it', async () => {
  // No account id: the page was loaded before anyone signed in.
  const session = { accountId: null, legacyState: 'keep', organizationId: null }
  vi.stubGlobal('vekkotron', { ...window.vekkotron, accountSession: session })
  const reload = vi.fn()
  const first = await openPage()
  const stop = first.watchAccount(reload)
  await signInAs(MIRA)
  first.setComposerDraft('new', 'my salary')
  await signInAs(null)
  window.dispatchEvent(new Event('pagehide'))
  // From here a reload can only be asked for by the second page, since the first no longer
  // watches.
  stop()
  expect(reload).not.toHaveBeenCalled()

  const page = await openPage()
  expect(page.getComposerDraft('new')).toBe('my salary')
  // Changed without calling listeners: watchAccount has to notice by itself, when it starts, that
  // someone else is there.
  signedIn = JONAS
  page.watchAccount(reload)
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
  expect(Object.entries(localStorage).join()).not.toContain('salary')
})

test('a slow answer for an organisation never dresses the page of the next one', async () => {
  const page = await openPage()
  const { notifyOrganizationChange } = await import('../../../lib/organization/organizationChanges')
  const end = page.watchBranding()
  await vi.waitFor(() => expect(page.look.get().greeting).toBe('Acme'))

  let finish = (_answer: object) => {}
  answerBranding = () => new Promise((resolve) => (finish = resolve))
  const late = page.refreshBranding()
  // Lets the refresh begin and take the answer that is held open, before the next line swaps it
  // for Other's.
  await new Promise((resolve) => setTimeout(resolve, 5))
  answerBranding = async () => brandingOf('Other')
  notifyOrganizationChange('mira')
  // Checked without waiting: the old look and its cache must be gone at once, not only when the
  // new answer arrives.
  expect(page.look.get().greeting).toBeNull()
  expect(page.cachedBranding()).toBeNull()
  await vi.waitFor(() => expect(page.look.get().greeting).toBe('Other'))
  // The old answer comes last on purpose, after the new one has been applied, and must change
  // neither look nor cache.
  finish(brandingOf('Acme'))
  await late
  expect(page.look.get().greeting).toBe('Other')
  expect(page.cachedBranding()).toMatchObject({ orgName: 'Other' })
  end()
})

test('an organisation’s images are there before its server answers, and without it', async () => {
  const address = 'https://auth.verdile.example/icon.png'
  const data = 'data:image/png;base64,AAAA'
  // Stands in for the loader of images: data for any set of addresses, null when there are none.
  const load = vi.fn(async (images: object | null) => images && { iconUrl: data })
  vi.stubGlobal('vekkotron', { ...window.vekkotron, verdileBrandImages: load })
  answerBranding = async () => ({ ...brandingOf('Acme'), icon_url: address })
  const first = await openPage()
  first.watchBranding()
  await vi.waitFor(() => expect(first.orgBranding.get()?.iconUrl).toBe(data))

  // The server now gives no branding, so the second page must get the image from what the first
  // one left.
  answerBranding = async () => ({ reachable: false })
  const next = await openPage()
  next.watchBranding()
  await vi.waitFor(() => expect(next.orgBranding.get()?.iconUrl).toBe(data))
  // The remembered address was asked for again, with null for the two images that the branding did
  // not have.
  expect(load).toHaveBeenLastCalledWith({ iconUrl: address, logoUrl: null, logoDarkUrl: null })
})
