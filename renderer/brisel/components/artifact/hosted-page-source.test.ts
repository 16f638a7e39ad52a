/*
 * Checks where a hosted page comes from: a draft link that needs no token, or the page's own text
 * with its assets put inline. A stubbed fetch answers by the end of the requested path and records
 * what was asked, so a test can also prove that nothing was requested. The flag for draft links is
 * shared state, which the tests switch on themselves and which is switched off after each one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { DRAFT_LINK_ORIGINS } from '../../../../shared/web-page/policy'
import { isDraftLinksEnabled, setDraftLinksEnabled } from '../../lib/feature-flags'
import { hostedPageSource, linkLastsMs, pageBeside } from './hosted-page-source'

const artifact = {
  id: '0f8fad5b-d9cb-469f-a165-70867728950e',
  draftUrl: '/api/v1/artifacts/drafts/local/shop/index.html',
}

/** What the server answers, by the end of what is asked for. */
function answer(answers: Readonly<Record<string, () => Response>>) {
  const asked: string[] = []
  vi.stubGlobal('fetch', (input: string | URL | Request) => {
    const { pathname } = new URL(
      input instanceof Request ? input.url : String(input),
      location.href,
    )
    asked.push(pathname.split('/').at(-1) ?? '')
    // The first matching ending wins, and whatever has no match gets a 404, so a test lists only
    // the requests that should succeed.
    const found = Object.entries(answers).find(([end]) => pathname.endsWith(end))
    return Promise.resolve(found?.[1]() ?? new Response('', { status: 404 }))
  })
  return asked
}

const page = () =>
  new Response('<head><link rel="stylesheet" href="look.css"></head><p>Bread', {
    headers: { 'Content-Type': 'text/html; charset=utf-8' },
  })
const link = (url: string) => () => Response.json({ url })

afterEach(() => {
  vi.unstubAllGlobals()
  setDraftLinksEnabled(false)
})

test('a frame gets a link that works without a token', async () => {
  setDraftLinksEnabled(true)
  answer({ '/link': link(`${DRAFT_LINK_ORIGINS[0]}/_t/abc/index.html`) })
  expect(await hostedPageSource(artifact, { version: '3' })).toMatchObject({
    url: `${DRAFT_LINK_ORIGINS[0]}/_t/abc/index.html?v=3`,
  })
})

test('a link lasts as long as the server says, but for half an hour at most', () => {
  const now = 1_000_000_000_000
  // The limits are in seconds, the clock in milliseconds. 60 s ahead gives 1 minute; one in the
  // past, one 7200 s ahead and null, which counts as 0, all give the full 30.
  const minutes = [now / 1000 + 60, now / 1000 - 60, now / 1000 + 7200, null].map(
    (at) => linkLastsMs(at, now) / 60_000,
  )
  expect(minutes).toEqual([1, 30, 30, 30])
})

test.each([
  ['elsewhere', link('https://evil.example/_t/abc')],
  ['nowhere', () => new Response('', { status: 404 })],
])('where links lead %s, the page itself goes into the frame', async (_, answered) => {
  setDraftLinksEnabled(true)
  answer({
    '/link': answered,
    '/index.html': page,
    '/look.css': () => new Response('p{}'),
    '/health/': () => Response.json({ draft_links: false }),
  })
  const { document } = await hostedPageSource(artifact, { version: '3' })
  expect(document).toMatch(/<head><meta http-equiv="Content-Security-Policy" content="frame-src/)
  expect(document).toContain('<style>p{}</style>')
  // A link to an unknown origin turns the flag off by itself. After the 404 it takes the health
  // answer, which says that there are no draft links.
  expect(isDraftLinksEnabled()).toBe(false)
})

test('one page that is gone does not end the links of a server that has them', async () => {
  setDraftLinksEnabled(true)
  // Both the link and the page get a 404 here. Since the health answer still reports links, the
  // error is passed on and the flag stays.
  answer({ '/health/': () => Response.json({ draft_links: true }) })
  await expect(hostedPageSource(artifact, { version: '3' })).rejects.toThrow()
  expect(isDraftLinksEnabled()).toBe(true)
})

test('a page leads to what lies beside it, and takes the person’s token nowhere else', async () => {
  const asked = answer({ '.html': page })
  const folder = new URL('/api/v1/artifacts/drafts/local/', location.href).href
  const shown = `${folder}shop/index.html?v=3`
  const { url, document } = await pageBeside(shown, `${folder}shop/menu.html#rye`)
  // The version is carried over from the page shown, and the fragment #rye is dropped.
  expect([url, document]).toEqual([`${folder}shop/menu.html?v=3`, expect.stringContaining('Bread')])
  // Emptied so that the last check sees only requests made for the two refused addresses, which
  // lie outside the folder of the page shown.
  asked.length = 0
  for (const other of [`${folder}other/index.html`, 'https://evil.example/shop/menu.html'])
    await expect(pageBeside(shown, other)).rejects.toThrow()
  expect(asked).toEqual([])
})

test('a refusal is told in words', async () => {
  answer({ '/index.html': () => new Response('', { status: 403 }) })
  await expect(hostedPageSource(artifact, { version: '3' })).rejects.toThrow(
    'You do not have access',
  )
})
