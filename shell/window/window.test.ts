/*
 * Drives real windows in a real browser, with a small local server that answers with the
 * authorization it was sent. The first three tests share one window and depend on their order: the
 * second kills its page and loads it again, and the third closes the window for good. The fourth
 * opens new windows from the same shell, and the last starts a browser of its own.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Protocol } from 'devtools-protocol'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SERVER_ALIAS } from '../../shared/app-origin'
import { findBrowser } from '../browser/find-browser.mjs'
import { openTestWindow, type TestWindow } from '../test-window'
import type { ApiRequest } from '../types'

const folder = mkdtempSync(join(tmpdir(), 'brisel-window-'))
let opened: TestWindow
let api: Server
let port: number

beforeAll(async () => {
  // The body shows what became of a request's headers on the way. Only /page answers with markup,
  // whose script makes the framed page send a request of its own.
  api = createServer((request, response) => {
    response.setHeader('content-type', 'text/html')
    response.end(
      request.url === '/page'
        ? '<script src=/script></script>'
        : (request.headers.authorization ?? 'nobody'),
    )
  })
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => api.listen(0, '127.0.0.1', resolve))
  port = (api.address() as AddressInfo).port
  opened = await openTestWindow({
    pages: { '/': '<title>App</title>', '/other': '<title>Other</title>' },
    source: 'window.count = bridge.values',
    values: () => 1,
    apiPort: port,
  })
  await opened.window.main.load('http://app.localhost/')
})
afterAll(async () => {
  await opened.end()
  api.close()
  rmSync(folder, { recursive: true, force: true })
})

test('Requests to the local server tell which view and frame asked', async () => {
  const { shell, window } = opened
  const seen: ApiRequest[] = []
  const off = shell.onApiRequest(
    () => port,
    async (request) => {
      seen.push(request)
      // The other headers are passed on as they came. The server's answer 'me' then proves that
      // the changed ones reached it.
      return {
        headers: new Headers({ ...Object.fromEntries(request.headers), authorization: 'me' }),
      }
    },
  )
  const url = `http://127.0.0.1:${port}/`
  // A failed fetch becomes the word 'refused', so that it can be compared like any answer.
  const fetched = `fetch('${url}').then((answer) => answer.text(), () => 'refused')`
  expect(await window.main.evaluate(fetched)).toBe('me')
  expect(seen.at(-1)).toMatchObject({ view: window.main, isMainFrame: true })

  const tab = await window.addView(
    { partition: shell.partition('tab', { persistent: false }) },
    { x: 0, y: 0, width: 300, height: 300 },
  )
  await tab.load('http://app.localhost/other')
  // The handler is asked for the tab as well and answers as before, yet the tab's page doesn't get
  // to read the result.
  expect(await tab.evaluate(fetched)).toBe('refused')
  expect(seen.at(-1)?.view).toBe(tab)

  // A file's preview, a frame in it and a page of the server. To be asked is no press, which opens windows.
  const inner = `<script>fetch('${url}inner')</script>`
  // The path itself carries the finding: a frame that was never pressed asks for /pressed-false.
  const pressed = `fetch('${url}pressed-' + navigator.userActivation.hasBeenActive)`
  // The catch lets the second request go out even if the first fails. It comes second so that it
  // tells the state after the handler was asked.
  const asking = `fetch('${url}preview').catch(() => 0).then(() => ${pressed})`
  // The inner markup has only single quotes, or it would end the srcdoc attribute early.
  const preview = `<script>${asking}</script><iframe srcdoc="${inner}"></iframe>`
  // JSON.stringify makes the markup a string literal within the script. Without allow-same-origin
  // the sandbox gives each frame an opaque origin.
  await window.main.evaluate(`for (const source of [
    { name: 'preview', srcdoc: ${JSON.stringify(preview)} }, { name: 'page', src: '${url}page' },
  ]) {
    const frame = Object.assign(document.createElement('iframe'), source)
    frame.sandbox = 'allow-scripts'
    document.body.append(frame)
  }`)
  const asked = (path: string) => seen.find(({ url: { pathname } }) => pathname === path)
  // The frames load in their own time, so this waits until each of the four paths has been seen.
  await expect
    .poll(() => ['/preview', '/inner', '/page', '/script'].map(asked))
    .not.toContain(undefined)
  for (const path of ['/preview', '/inner', '/script'])
    expect(asked(path)).toMatchObject({ view: window.main, isMainFrame: false })
  // A frame's document is requested on behalf of the page that holds it, so it counts as the main
  // frame's. The script that this document loads counts as the frame's.
  expect(asked('/page')).toMatchObject({ view: window.main, isMainFrame: true })
  await expect.poll(() => asked('/pressed-false')).toBeDefined()
  // The shell outlives this test, so the handler must not stay behind for the next ones.
  off()
})

test('A window tells its page’s language, and asks in place of a page that has died', async () => {
  const { window } = opened
  const heard: string[] = []
  window.onLanguage((tag) => heard.push(tag))
  await window.main.evaluate(`document.documentElement.lang = 'de'`)
  await expect.poll(() => heard).toEqual(['de'])
  // Listening starts before the crash, or the event could be missed.
  const gone = new Promise((resolve) => window.main.onGone(resolve))
  // A page that has crashed may never answer the command, so nothing waits for it here.
  window.main
    .protocol()
    .send('Page.crash')
    .catch(() => undefined)
  await gone
  // Awaiting this at once would hang: it is the load on the next line that ends the question, with
  // null for no choice.
  const asked = window.askInPlace({ title: 'Gone', text: '', choices: [{ id: 'a', label: 'A' }] })
  expect(await window.main.load('http://app.localhost/')).toEqual({ ok: true })
  expect(await asked).toBe(null)
})

test('The window closes only when all agree, and its own page never reloads', async () => {
  const { window } = opened
  let answer = false
  const asked: boolean[] = []
  window.onCloseRequest(() => {
    asked.push(answer)
    return answer
  })
  const closed = new Promise((resolve) => window.onClosed(resolve))
  await window.close()
  await expect.poll(() => asked).toEqual([false])
  // A reload would wipe this global, so finding it later proves that the page is still the same.
  await window.main.evaluate('stays = true')
  // The engine takes this for a reload of the page that holds the views.
  await window.main.protocol().send('Page.reload')
  // Nothing announces a reload that doesn't happen, so the test gives it time to show.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(await window.main.evaluate('stays')).toBe(true)
  answer = true
  await window.close()
  // The listener gets false for a close that was agreed to, and true after a crash, as the next
  // test expects.
  expect(await closed).toBe(false)
  expect(window.closed).toBe(true)
})

test('A window whose own page crashes closes, and another can take its place', async () => {
  // The count is 2 here and 1 in the shared window, so the check at the end also proves that the
  // new window's own startup ran.
  const open = async () => {
    const partition = opened.shell.partition('app', { persistent: true })
    const startup = { source: 'window.count = bridge.values', values: () => 2 }
    const main = { partition, startup }
    const window = await opened.shell.openWindow({ title: 'Test', background: '#000', main })
    await window.main.load('http://app.localhost/')
    return window
  }
  const window = await open()
  const closed = new Promise((resolve) => window.onClosed(resolve))
  const protocol = window.main.protocol()
  // The window's own page is a separate target. It is found by its type and attached to through
  // the session of the page within it.
  const { targetInfos } = await protocol.send<Protocol.Target.GetTargetsResponse>(
    'Target.getTargets',
    { filter: [{ type: 'app' }] },
  )
  const targetId = targetInfos[0]?.targetId
  const { sessionId } = await protocol.send<Protocol.Target.AttachToTargetResponse>(
    'Target.attachToTarget',
    { targetId },
  )
  // The command for the other target travels as JSON text and needs an id of its own.
  const message = JSON.stringify({ id: 1, method: 'Page.crash' })
  protocol.send('Target.sendMessageToTarget', { sessionId, message }).catch(() => undefined)
  expect(await closed).toBe(true)

  const { main } = await open()
  expect(await main.evaluate('count')).toBe(2)
  const askers: unknown[] = []
  // Only the new window's page may turn up here, and only once.
  opened.shell.onApiRequest(
    () => port,
    async ({ view, headers }) => {
      askers.push(view)
      return { headers }
    },
  )
  await main.evaluate(`fetch('http://${SERVER_ALIAS}/', { credentials: 'include' })`)
  expect(askers).toEqual([main])
})

test('A browser that can’t embed views shows the page alone', async () => {
  // The installed browser, with what embedding needs taken from its flags.
  const browser = join(folder, 'older-browser')
  // The list of flags is fixed when the loop starts, so each turn can drop the first argument and
  // put it back at the end unless it is the unwanted one. From a, --enable-features=x, b remain a
  // and b, in their order.
  const keep =
    'for flag do shift; case $flag in --enable-features=*) ;; *) set -- "$@" "$flag";; esac; done'
  // The mode makes the script executable, and exec puts the browser in the place of the shell's
  // process.
  writeFileSync(browser, `#!/bin/sh\n${keep}\nexec '${findBrowser()}' "$@"\n`, { mode: 0o755 })
  const older = await openTestWindow({
    pages: { '/': '<title>App</title>' },
    source: 'window.ask = () => bridge.request("ask")',
    values: () => null,
    browser,
  })
  const { main } = older.window
  main.handle('ask', () => 'answered')
  expect(await main.load('http://app.localhost/')).toEqual({ ok: true })
  expect(await main.evaluate('ask()')).toBe('answered')
  expect(older.shell.embedsViews).toBe(false)
  const askers: unknown[] = []
  // The handler cancels each request, so no server is needed on this port.
  older.shell.onApiRequest(
    () => 9,
    async ({ view }) => {
      askers.push(view)
      return 'cancel'
    },
  )
  for (const host of [SERVER_ALIAS, '127.0.0.1:26866'])
    await main.evaluate(`fetch('http://${host}/', { credentials: 'include' }).catch(() => 0)`)
  expect(askers).toEqual([main, main])
  // Browsers refuse port 9 by themselves. The load reports that as a result and doesn't throw.
  expect(await main.load('http://127.0.0.1:9/')).toMatchObject({ text: 'ERR_UNSAFE_PORT' })
  // The shared cleanup knows only the first browser, so this one is ended here.
  await older.end()
})
