/*
 * Runs a real headless shell against one local HTTP server and checks who gets credentials,
 * cookies and downloads. Calls to the API address pass through the request hook, which records
 * them in `asked` and lets them go on to the server's real port. The server echoes what reached
 * it, so an answer shows what the shell added or kept back. The tests share the shell, its views
 * and `asked`, and tell requests apart by their paths.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { SERVER_ALIAS } from '../shared/app-origin'
import { startShell } from './index'
import { TAG_COOKIE } from './relay'
import type { ApiRequest, AppWindow, Download, Partition, Shell, View } from './types'

const folder = mkdtempSync(join(tmpdir(), 'brisel-services-'))
/**
 * The server doesn't listen here but on a port that the system picks; the shell carries requests
 * from one to the other.
 */
const apiPort = 26_867
const api = `http://127.0.0.1:${apiPort}`

/** Plays the local server for the app's page, and a site for the other view. */
const server = createServer((request, response) => {
  // The default of null keeps `authorization` in the JSON, as its first key. A missing cookie is
  // undefined and drops out.
  const { authorization = null, cookie, ...headers } = request.headers
  response.setHeader('set-cookie', 'visited=yes; Max-Age=9999')
  if (request.url?.startsWith('/page')) {
    response.setHeader('content-type', 'text/html')
    // `/page/of-server` answers with a page whose script asks for `/of-server`, so the page and
    // its call have different paths in `asked`.
    response.end(`<script>${callFrom(request.url.slice('/page'.length))}</script>`)
    return
  }
  response.setHeader('x-verdile-error-code', 'some_code')
  if (request.url === '/file')
    response.setHeader('content-disposition', 'attachment; filename="a.txt"')
  response.end(JSON.stringify({ authorization, names: Object.keys(headers), cookie }))
})

/** A call as the app's page makes it. */
const callFrom = (path: string) =>
  `fetch('http://${SERVER_ALIAS}${path}', { credentials: 'include' }).then(
    (answer) => answer.text(),
    (error) => error.message)`

let shell: Shell
let window: AppWindow
let app: View
let tab: View
let site: string
let profile: Partition
const asked: ApiRequest[] = []

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  site = `http://127.0.0.1:${port}`
  const windowSize = { width: 800, height: 600 }
  const files = async () => ({ body: '<title>App</title>', type: 'text/html' })
  shell = await startShell({ userData: folder, headless: true, windowSize, apiPort, files })
  shell.onApiRequest(
    () => port,
    async (request) => {
      asked.push(request)
      // Only this one view gets the secret. Until `app` is assigned it is undefined, which a null
      // view doesn't equal, so early requests from elsewhere get none.
      if (request.view === app) request.headers.set('authorization', 'Bearer secret')
      return { headers: request.headers }
    },
  )
  window = await shell.openWindow({
    title: 'App',
    background: '#000',
    main: {
      partition: shell.partition('app', { persistent: true }),
      startup: { source: '', values: () => null },
    },
  })
  app = window.main
  await app.load('http://app.localhost/')
  profile = shell.partition('profile', { persistent: true })
  tab = await window.addView({ partition: profile }, { x: 0, y: 0, ...windowSize })
  // The answer leaves the `visited` cookie in `profile`, which the cookie test later expects to
  // find.
  await tab.load(`${site}/`)
})
afterAll(async () => {
  // The browser must end before its profile folder is removed. The shell is undefined here if it
  // failed to start.
  await shell?.quit()
  server.closeAllConnections()
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * The server sends no CORS headers, so a page of another origin can read the answer and its error
 * code only where the shell allows it. A failed call gives the error's message instead of
 * rejecting.
 */
const ask = (view: View, path: string, options = {}) =>
  view.evaluate<string>(`fetch('${api}${path}', ${JSON.stringify(options)}).then(
    async (answer) => answer.headers.get('x-verdile-error-code') + await answer.text(),
    (error) => error.message)`)

it("gives the app's page its credentials and the answers, and other views neither", async () => {
  const own = await ask(app, '/own', { method: 'PATCH', headers: { 'x-any': '1' }, body: '{}' })
  expect(own).toContain('some_code{"authorization":"Bearer secret"')
  expect(own).not.toContain('content-language')
  expect(await ask(tab, '/tab')).toBe('Failed to fetch')
  await app.evaluate(`new Promise((done) => {
    const frame = document.createElement('iframe')
    frame.src = '${api}/frame'
    frame.onload = done
    document.body.append(frame)
  })`)
  const seen = asked.map(({ view, url }) => [url.pathname, view?.id ?? null])
  expect(seen).toContainEqual(['/own', app.id])
  expect(seen).toContainEqual(['/frame', app.id])
  // Leaves open whether the tab's call reached the hook at all; it just must not count as the
  // app's.
  expect(seen.filter(([path, view]) => path === '/tab' && view === app.id)).toEqual([])
})

it("takes nobody else for the app's page at the name where that asks", async () => {
  // Frames are added without waiting for their scripts, so this polls until the request has come.
  // It takes the first with that path, so each stranger needs a path of its own.
  const asker = async (path: string) => {
    const find = () => asked.find(({ url }) => url.pathname === path)
    await expect.poll(find).toBeDefined()
    return find()?.view?.id ?? null
  }
  const frame = (options: object) =>
    app.evaluate(`document.body.append(
      Object.assign(document.createElement('iframe'), ${JSON.stringify(options)}))`)
  // At whatever port: the cookie must reach no program that listens there.
  for (const at of ['/first', `:${new URL(site).port}/first`]) {
    const own = await app.evaluate<string>(callFrom(at))
    expect(own).toContain('Bearer secret')
    expect(own).not.toContain(TAG_COOKIE)
  }

  const bounds = { x: 0, y: 0, width: 300, height: 300 }
  const twins = shell.partition('twins', { persistent: false })
  const twin = await window.addView({ partition: twins }, bounds)
  // The same address as the app's page, but in another partition: the address alone must not be
  // enough.
  await twin.load('http://app.localhost/')
  await twin.evaluate(callFrom('/twin'))
  // Without `allow-same-origin` the frame has an opaque origin, although the app's page supplies
  // its text.
  await frame({ sandbox: 'allow-scripts', srcdoc: `<script>${callFrom('/sandboxed')}</script>` })
  await frame({ src: `${api}/page/of-server` })
  await frame({ src: `http://${SERVER_ALIAS}/page/same-site` })
  const strangers = ['/twin', '/sandboxed', '/of-server', '/same-site']
  expect(await Promise.all(strangers.map(asker))).toEqual([null, null, null, null])

  const partition = shell.partition('app', { persistent: true })
  await expect(window.addView({ partition }, bounds)).rejects.toThrow('has its partition to itself')
})

it("knows the app's page again when its cookie was lost", async () => {
  await shell.partition('app', { persistent: true }).clear(['cookies'])
  expect(await app.evaluate(callFrom('/cleared'))).toContain('Bearer secret')
  await app.protocol().send('Network.clearBrowserCookies')
  // Cookies cleared through the protocol, not the partition, cost one failed call; the next one
  // works again. The order of these two calls matters.
  expect(await app.evaluate(callFrom('/lost'))).toBe('Failed to fetch')
  expect(await app.evaluate(callFrom('/found'))).toContain('Bearer secret')
})

it('keeps the cookies of a partition to itself, until they are cleared', async () => {
  const other = shell.partition('other', { persistent: false })
  expect(await profile.cookies()).toMatchObject([{ name: 'visited', value: 'yes' }])
  expect(await other.cookies()).toEqual([])
  expect(shell.partition('profile', { persistent: true })).toBe(profile)
  await tab.evaluate(`localStorage.setItem('a', 'b')`)
  // No request may come between this and the check below, as each answer of the server sets the
  // cookie anew.
  await profile.clear(['cookies', 'storage'])
  expect(await profile.cookies()).toEqual([])
  expect(await tab.evaluate(`localStorage.getItem('a')`)).toBeNull()
})

it('hands the downloads of a view to its partition', async () => {
  const target = join(folder, 'saved.txt')
  const begun = new Promise<Download>((resolve) => {
    profile.onDownload((download) => {
      download.saveTo(target)
      // Paused at once, so that the download can't finish before `onDone` has its listener.
      download.pause()
      resolve(download)
    })
  })
  // `void` makes the script answer undefined rather than the address. The server's
  // `content-disposition` header turns this navigation into a download.
  await tab.evaluate(`void (location.href = '/file')`)
  const download = await begun
  expect(download).toMatchObject({ suggestedName: 'a.txt', url: `${site}/file`, view: tab })
  const done = new Promise((resolve) => download.onDone(resolve))
  download.resume()
  expect(await done).toBe('completed')
  expect(readFileSync(target, 'utf8')).toContain('authorization')
})
