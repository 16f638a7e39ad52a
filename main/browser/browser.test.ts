/*
 * Drives a test browser against a small site on this machine, as the agent through the bridge's
 * routes and as the person through browser.host. Both tests share the browser and the site but use
 * sessions of their own, "s" and "t". What the app's page would be told is gathered in states, and
 * the tests poll its last entry, since downloads and logins show up there in their own time. The
 * steps within a test build on one another and can't be reordered.
 */
import { readdirSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { PageAnswer } from '../../shared/browser/page'
import type { BrowserState } from '../../shared/ipc-records'
import type { View } from '../../shell/types'
import { connectPage } from '../system/ipc'
import { openTestBrowser, type TestBrowser } from './testing/test-browser'

/**
 * The agent addresses elements by number, in the order of the page: 1 is the search field, 2
 * Prices, 3 Account, 4 Later and 5 Beside. Moving one here changes the numbers used below.
 */
const SHOP = `<title>Shop</title><form action="/search"><input name="q" aria-label="Search"></form>
  <a href="/prices">Prices</a> <a href="/account">Account</a>
  <button onclick="setTimeout(() => { location = '/search?q=late' }, 100)">Later</button>
  <a href="/search?q=new" target="_blank">Beside</a>`

/**
 * Each button opens a dialog that holds up the page's script until it is answered: 1 greets, 2
 * orders.
 */
const ASKS = `<title>Asks</title><button onclick="alert('Welcome')">Greet</button>
  <button onclick="confirm('Sure?')">Order</button>`

let browser: TestBrowser
let site: Server
let shop: string
const states: BrowserState[] = []

beforeAll(async () => {
  site = createServer(({ url = '', headers }, response) => {
    const { pathname, searchParams } = new URL(url, 'http://shop')
    if (pathname === '/prices') {
      const file = { 'content-disposition': 'attachment; filename="prices.csv"' }
      // The attachment header makes the browser save the answer instead of showing it.
      return response.writeHead(200, file).end('a,b')
    }
    // Any Authorization header is let in, so the test shows that a login was sent, not that its
    // password is right.
    if (pathname === '/account' && !headers.authorization)
      return response.writeHead(401, { 'www-authenticate': 'Basic realm="Shop"' }).end('Who?')
    if (pathname === '/asks') return response.setHeader('content-type', 'text/html').end(ASKS)
    // The title tells which path was reached and the text what was searched: "/search?q=late"
    // gives "/search" and "Found late".
    const found = `<title>${pathname}</title><p>Found ${searchParams.get('q')}</p>`
    response
      .writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
      .end(pathname === '/' ? SHOP : found)
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  shop = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`

  browser = await openTestBrowser()
  // What the app's page would hear.
  const hear: View['push'] = (_channel, state) => void states.push(state as BrowserState)
  // Only the two members that connectPage is given here exist on this view, hence the cast.
  connectPage({ handle: () => () => {}, push: vi.fn(hear) } as Partial<View> as View)
})
afterAll(async () => {
  await browser.end()
  site.close()
})

const ask = <Answer>(route: string, body?: object) => browser.ask<Answer>(route, body)
/**
 * The answer carries the page as it is after the step, so one call both acts and shows the result.
 */
const act = (step: object) =>
  ask<{ page: PageAnswer }>('POST /sessions/s/action', { ...step, include_page: true })

test('the agent searches, saves and is let in, with the person’s help', async () => {
  await ask('POST /sessions', { session_id: 's', url: shop })
  const page = await ask<PageAnswer>('GET /sessions/s/page')
  expect(page).toMatchObject({
    title: 'Shop',
    elements: [
      { id: 1, name: 'Search' },
      { name: 'Prices' },
      { name: 'Account' },
      { id: 4 },
      { id: 5 },
    ],
  })
  const picture = await ask<Buffer>('GET /sessions/s/screenshot?annotate=true')
  // A JPEG begins with these two bytes.
  expect([...picture.subarray(0, 2)]).toEqual([0xff, 0xd8])

  // The umlaut, the "ß" and the space must survive the form's encoding and the site's decoding.
  const found = await act({ action: 'type', element: 1, text: 'Größe 7', submit: true })
  expect(found).toMatchObject({ page: { title: '/search', text: 'Found Größe 7' } })
  // Going back to the shop makes its element numbers hold again for the next click.
  await act({ action: 'back' })

  // Many a page asks its server before it goes on.
  expect(await act({ action: 'click', element: 4 })).toMatchObject({ page: { title: '/search' } })
  await act({ action: 'back' })

  // What it opens is there with its answer.
  await act({ action: 'click', element: 5 })
  // The tab that the link opened is listed second, and the agent's own stays the active one.
  expect(await ask('GET /sessions/s/tabs')).toMatchObject({
    tabs: [{ active: true }, { url: expect.stringMatching(/new$/) }],
  })

  const saving = await act({ action: 'click', element: 2 })
  expect(saving).toMatchObject({ note: expect.stringContaining('saves "prices.csv"') })
  // The file is held back until the person agrees. The answer needs the download's id, which only
  // the pushed state tells.
  await expect.poll(() => states.at(-1)?.downloads).toMatchObject([{ state: 'waiting' }])
  browser.host.answerDownload('s', states.at(-1)?.downloads[0]?.id ?? '', true)
  await expect.poll(() => states.at(-1)?.downloads).toMatchObject([{ state: 'completed' }])
  expect(readdirSync(join(browser.home, 'Brisel browser'))).toEqual(['prices.csv'])

  // Not awaited yet, so that the login question can be seen while the click may still be under
  // way.
  const entered = act({ action: 'click', element: 3 })
  await expect.poll(() => states.at(-1)?.login).not.toBeNull()
  const taken = await entered
  expect(taken).toMatchObject({ ok: true })
  // With the question open, the click succeeds but brings no page, and the agent's next step is
  // refused until the person hands back.
  expect(taken).not.toHaveProperty('page')
  expect(await act({ action: 'reload' })).toMatchObject({ error: 'human_in_control' })
  // Answering the login doesn't return control; handBack does, and then the agent can read the
  // page behind the login.
  browser.host.person.answerLogin('s', { username: 'ann', password: 'secret' })
  browser.host.person.handBack('s')
  expect(await ask('GET /sessions/s/page')).toMatchObject({ title: '/account' })
})

test('a page that was left for a file goes on asking', async () => {
  const press = (element: number) =>
    ask('POST /sessions/t/action', { action: 'click', element, include_page: true })
  await ask('POST /sessions', { session_id: 't', url: `${shop}asks` })
  await ask('GET /sessions/t/page')
  expect(await press(1)).toMatchObject({ message: expect.stringContaining('Welcome') })
  // The address yields a file, so the page with the buttons stays, and its second dialog must
  // still reach the agent.
  await browser.host.person.open('t', `${shop}prices`)
  expect(await press(2)).toMatchObject({ message: expect.stringContaining('Sure?') })
})
