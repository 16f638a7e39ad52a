import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { createServer, request, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { PageAnswer } from '../../shared/browser/page'
import type { BrowserState } from '../../shared/ipc-records'
import type { View } from '../../shell/types'
import { openTestWindow, type TestWindow } from '../../shell/test-window'
import { connectPage } from '../system/ipc'
import { startBridge, type Bridge } from './bridge/server'
import { BrowserDownloads } from './downloads/browser-downloads'
import { InAppBrowserHost } from './host'
import { refusedDestination } from './navigation-guards'
import { openProfiles } from './profile'
import { BrowserRegistration } from './registration'
import { createTabFactory } from './tab-factory'

const SHOP = `<title>Shop</title><form action="/search"><input name="q" aria-label="Search"></form>
  <a href="/prices">Prices</a> <a href="/account">Account</a>
  <button onclick="setTimeout(() => { location = '/search?q=late' }, 100)">Later</button>`

let home: string
let site: Server
let shop: string
let bridge: Bridge
let host: InAppBrowserHost
let trial: TestWindow
let token: () => string
const states: BrowserState[] = []

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'brisel-browser-'))
  site = createServer(({ url = '', headers }, response) => {
    const { pathname, searchParams } = new URL(url, 'http://shop')
    if (pathname === '/prices') {
      const file = { 'content-disposition': 'attachment; filename="prices.csv"' }
      return response.writeHead(200, file).end('a,b')
    }
    if (pathname === '/account' && !headers.authorization)
      return response.writeHead(401, { 'www-authenticate': 'Basic realm="Shop"' }).end('Who?')
    const found = `<title>${pathname}</title><p>Found ${searchParams.get('q')}</p>`
    response
      .writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
      .end(pathname === '/' ? SHOP : found)
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  shop = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`

  bridge = await startBridge()
  trial = await openTestWindow({ pages: { '/': '<p>The app' }, source: '', values: () => null })
  await trial.window.main.load('http://app.localhost/')
  host = new InAppBrowserHost({
    bridge: {
      url: bridge.url,
      serve(services) {
        ;({ token } = services)
        bridge.serve(services)
      },
    },
    accounts: { signedIn: () => home, served: () => null },
    openProfile: openProfiles(trial.shell, home, () => [bridge.port]),
    refusedDestination,
    tabs: createTabFactory(() => [bridge.port]),
    registration: new BrowserRegistration({ serverPort: () => null, authHeader: () => ({}) }),
    downloads: new BrowserDownloads(home, async () => {}),
  })
  host.attach(trial.window)
  // What the app's page would hear.
  const hear: View['push'] = (_channel, state) => void states.push(state as BrowserState)
  connectPage({ handle: () => () => {}, push: vi.fn(hear) } as Partial<View> as View)
})
afterAll(async () => {
  await trial.end()
  await bridge.close()
  site.close()
  rmSync(home, { recursive: true })
})

/** Asks as the agent's program does: Node's own `fetch` says that it is a browser, and is refused. */
async function ask<Answer>(route: string, body?: object): Promise<Answer> {
  const [method, path] = route.split(' ')
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const headers = { authorization: `Bearer ${token()}` }
    const sent = request(`${bridge.url}${path}`, { method, headers }, resolve)
    sent.on('error', reject).end(body && JSON.stringify(body))
  })
  const data = await buffer(answer)
  const isPicture = answer.headers['content-type'] === 'image/jpeg'
  return (isPicture ? data : JSON.parse(data.toString())) as Answer
}
const act = (step: object) =>
  ask<{ page: PageAnswer }>('POST /sessions/s/action', { ...step, include_page: true })

test('the agent searches, saves and is let in, with the person’s help', async () => {
  await ask('POST /sessions', { session_id: 's', url: shop })
  const page = await ask<PageAnswer>('GET /sessions/s/page')
  expect(page).toMatchObject({
    title: 'Shop',
    elements: [{ id: 1, name: 'Search' }, { name: 'Prices' }, { name: 'Account' }, { id: 4 }],
  })
  const picture = await ask<Buffer>('GET /sessions/s/screenshot?annotate=true')
  expect([...picture.subarray(0, 2)]).toEqual([0xff, 0xd8])

  const found = await act({ action: 'type', element: 1, text: 'Größe 7', submit: true })
  expect(found).toMatchObject({ page: { title: '/search', text: 'Found Größe 7' } })
  await act({ action: 'back' })

  // Many a page asks its server before it goes on.
  expect(await act({ action: 'click', element: 4 })).toMatchObject({ page: { title: '/search' } })
  await act({ action: 'back' })

  await act({ action: 'click', element: 2 })
  await expect.poll(() => states.at(-1)?.downloads).toMatchObject([{ state: 'waiting' }])
  host.answerDownload('s', states.at(-1)?.downloads[0]?.id ?? '', true)
  await expect.poll(() => states.at(-1)?.downloads).toMatchObject([{ state: 'completed' }])
  expect(readdirSync(join(home, 'Brisel browser'))).toEqual(['prices.csv'])

  const entered = act({ action: 'click', element: 3 })
  await expect.poll(() => states.at(-1)?.login).not.toBeNull()
  const taken = await entered
  expect(taken).toMatchObject({ ok: true })
  expect(taken).not.toHaveProperty('page')
  expect(await act({ action: 'reload' })).toMatchObject({ error: 'human_in_control' })
  host.person.answerLogin('s', { username: 'ann', password: 'secret' })
  host.person.handBack('s')
  expect(await ask('GET /sessions/s/page')).toMatchObject({ title: '/account' })
})
