import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startShell } from './index'
import type { ApiRequest, AppWindow, Download, Partition, Shell, View } from './types'

const folder = mkdtempSync(join(tmpdir(), 'brisel-services-'))
const apiPort = 26_867
const api = `http://127.0.0.1:${apiPort}`

/** Plays the local server for the app's page, and a site for the other view. */
const server = createServer((request, response) => {
  const { authorization = null, ...headers } = request.headers
  response.setHeader('set-cookie', 'visited=yes; Max-Age=9999')
  response.setHeader('x-verdile-error-code', 'some_code')
  if (request.url === '/file')
    response.setHeader('content-disposition', 'attachment; filename="a.txt"')
  response.end(JSON.stringify({ authorization, names: Object.keys(headers) }))
})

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
  await tab.load(`${site}/`)
})
afterAll(async () => {
  await shell?.quit()
  server.closeAllConnections()
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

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
  expect(seen.filter(([path, view]) => path === '/tab' && view === app.id)).toEqual([])
})

it('tells pages of one origin and frames apart on whatever connection they ask', async () => {
  const call = (path: string) => `fetch('${api}${path}')`
  const askAtOnce = (path: string) =>
    `Promise.allSettled(Array.from({ length: 8 }, () => ${call(path)}))`
  /** After so many calls a page on known connections does without marks. */
  const askInARow = (path: string) => `(async () => {
    for (let count = 0; count < 20; count += 1) await ${call(path)}.then((answer) => answer.text())
  })()`
  const askers = (path: string) => {
    const seen = asked.filter(({ url }) => url.pathname === path)
    return [...new Set(seen.map(({ view, isMainFrame }) => `${view?.id} ${isMainFrame}`))]
  }
  for (const partition of [profile, shell.partition('app', { persistent: true })]) {
    const startup = { source: '', values: () => null }
    const bounds = { x: 0, y: 0, width: 300, height: 300 }
    const twin = await window.addView({ partition, startup }, bounds)
    await twin.load('http://app.localhost/')
    const path = `/${twin.id}`
    await app.evaluate(askInARow('/own'))
    await twin.evaluate(askInARow(path))
    await Promise.all([app.evaluate(askAtOnce('/own')), twin.evaluate(askAtOnce(path))])
    expect([askers(path), askers('/own')]).toEqual([[`${twin.id} true`], [`${app.id} true`]])
    await window.removeView(twin)
  }
  await app.evaluate(askInARow('/own'))
  await app.evaluate(`{
    const frame = document.createElement('iframe')
    frame.sandbox = 'allow-scripts'
    frame.srcdoc = ${JSON.stringify(`<script>${askAtOnce('/framed')}</script>`)}
    document.body.append(frame)
  }`)
  await expect.poll(() => askers('/framed')).toEqual([`${app.id} false`])
})

it('keeps the cookies of a partition to itself, until they are cleared', async () => {
  const other = shell.partition('other', { persistent: false })
  expect(await profile.cookies()).toMatchObject([{ name: 'visited', value: 'yes' }])
  expect(await other.cookies()).toEqual([])
  expect(shell.partition('profile', { persistent: true })).toBe(profile)
  await tab.evaluate(`localStorage.setItem('a', 'b')`)
  await profile.clear(['cookies', 'storage'])
  expect(await profile.cookies()).toEqual([])
  expect(await tab.evaluate(`localStorage.getItem('a')`)).toBeNull()
})

it('hands the downloads of a view to its partition', async () => {
  const target = join(folder, 'saved.txt')
  const begun = new Promise<Download>((resolve) => {
    profile.onDownload((download) => {
      download.saveTo(target)
      download.pause()
      resolve(download)
    })
  })
  await tab.evaluate(`void (location.href = '/file')`)
  const download = await begun
  expect(download).toMatchObject({ suggestedName: 'a.txt', url: `${site}/file`, view: tab })
  const done = new Promise((resolve) => download.onDone(resolve))
  download.resume()
  expect(await done).toBe('completed')
  expect(readFileSync(target, 'utf8')).toContain('authorization')
})
