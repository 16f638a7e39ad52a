/*
 * Exercises the bridge from both ends in one test window: page code goes in as strings through
 * `evaluate`, while handlers, pushes and dispatched input run on this side. Before each test '/'
 * is loaded anew, so page globals such as `heard` and `paths` don't carry over. `load`, `asked`
 * and `forbidden` live in this process and keep growing from test to test. What a push or an input
 * event brings about in the page is polled for, as nothing here waits for its listeners.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTestWindow, type TestWindow } from '../test-window'
import type { Json, View } from '../types'

/**
 * `bridge` is a parameter of the function that `installBridge` wraps around this text, so the page
 * gets only what `app` passes on. `early` is read while the script runs and so keeps the
 * document's state at that moment.
 */
const source = `
  const app = {
    early: document.readyState,
    account: bridge.values,
    ask: (...args) => bridge.request('ask', ...args),
    missing: () => bridge.request('missing'),
    onTick: (listener) => bridge.subscribe('tick', (...args) => listener(...args)),
    pathOf: (file) => bridge.pathForFile(file),
  }
  Object.defineProperty(window, 'app', { value: Object.freeze(app), enumerable: true })`

const attack = readFileSync(new URL('attack.html', import.meta.url), 'utf8')

let opened: TestWindow
let page: View
let load = 0
const asked: (readonly Json[])[] = []
let forbidden = 0

beforeAll(async () => {
  opened = await openTestWindow({
    pages: {
      '/': '<!doctype html><title>App</title><input type=file id=file multiple><div id=drop style="height:300px">',
      '/attack': attack,
    },
    source,
    // Counts up whenever values are asked for, so a page that got those of an earlier load would
    // show too low a number.
    values: () => ({ load: (load += 1) }),
  })
  page = opened.window.main
  page.handle('ask', (from, ...args) => {
    asked.push(args)
    if (args[0] === 'fail') throw new Error('No such thing')
    return args[0] === 'from' ? [from.isMain, from.url, from.view === page] : args[0]
  })
  // `app` has no function for this channel, so the count rises only if a page finds another way to
  // send requests.
  page.handle('forbidden', () => (forbidden += 1))
})
afterAll(() => opened.end())

beforeEach(() => page.load('http://app.localhost/'))

test('The bridge is there before the page, with fresh values at each load', async () => {
  const seen = () => page.evaluate('[app.early, app.account.load]')
  const first = load
  expect(await seen()).toEqual(['loading', first])
  // Listens before the reload is asked for, since the load could otherwise be over before anyone
  // waits for it.
  const reloaded = new Promise<unknown>((resolve) => page.onLoaded(resolve))
  await page.evaluate('void location.reload()')
  await reloaded
  expect(await seen()).toEqual(['loading', first + 1])
})

test('Requests carry data both ways, and failures with their message', async () => {
  expect(await page.evaluate(`app.ask({ a: [1, null, 'ü'] }, undefined)`)).toEqual({
    a: [1, null, 'ü'],
  })
  // Arguments travel as JSON text, where an `undefined` in a list turns into null.
  expect(asked.at(-1)).toEqual([{ a: [1, null, 'ü'] }, null])
  expect(await page.evaluate(`app.ask('from')`)).toEqual([true, 'http://app.localhost/', true])
  expect(await page.evaluate(`app.ask('fail').catch((error) => error.message)`)).toBe(
    'No such thing',
  )
  // Without a handler `answer` throws, and sends the message of that error back like any other
  // failure.
  expect(await page.evaluate(`app.missing().catch((error) => error.message)`)).toMatch(/missing/)
})

test('Each subscription ends by itself, also while others are called', async () => {
  // At push 1 the first listener ends itself in the middle of the round and the second throws, yet
  // the third still hears it. Push 2 then adds only 'b2'. The closing 0 gives `evaluate` a plain
  // number as its result.
  await page.evaluate(`
    heard = []
    stopFirst = app.onTick((n) => { heard.push('a' + n); stopFirst() })
    stopBad = app.onTick(() => { throw new Error('of the page') })
    app.onTick((n) => heard.push('b' + n)); 0`)
  page.push('tick', 1)
  page.push('tick', 2)
  await expect.poll(() => page.evaluate('heard')).toEqual(['a1', 'b1', 'b2'])
})

test('A hostile page finds nothing but the bridge', async () => {
  await page.load('http://app.localhost/attack')
  page.push('tick', 1)
  await expect.poll(() => page.evaluate('ticks')).toBe(1)
  expect(await page.evaluate('asked.then((all) => all.length)')).toBe(2)
  // The spies did see the page's own calls, so an empty bag means something.
  expect(await page.evaluate('calls')).toBeGreaterThan(0)
  expect(await page.evaluate('loot')).toEqual([])
  expect(await page.evaluate('strangers')).toEqual(['app'])
  expect(await page.evaluate('inChildFrame')).toEqual([])
  expect(forbidden).toBe(0)
})

test('The path of a chosen or dropped file is known while the page handles the event', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-files-'))
  const files = ['one.txt', 'two.txt'].map((name) => join(folder, name))
  for (const file of files) writeFileSync(file, 'text')
  // `pathOf` is called inside the listeners, so a path that became known only after the event
  // would be missing from the list. The drop is accepted only because `dragover` is prevented.
  await page.evaluate(`
    paths = []
    file.addEventListener('change', () => paths.push('change', ...[...file.files].map(app.pathOf)))
    drop.addEventListener('dragover', (event) => event.preventDefault())
    drop.addEventListener('drop', (event) => {
      event.preventDefault()
      paths.push('drop', ...[...event.dataTransfer.files].map(app.pathOf),
        ...[...event.dataTransfer.items].map((item) => item.webkitGetAsEntry().isDirectory))
    }); 0`)
  const session = page.protocol()
  const { root } = await session.send<{ root: { nodeId: number } }>('DOM.getDocument')
  const { nodeId } = await session.send<{ nodeId: number }>('DOM.querySelector', {
    nodeId: root.nodeId,
    selector: '#file',
  })
  await session.send('DOM.setFileInputFiles', { files, nodeId })
  // Each listener pushes its whole list in one call, so a poll finds all of it or nothing.
  // `splice(0)` also empties the list for the drop that follows.
  await expect.poll(() => page.evaluate('paths.splice(0)')).toEqual(['change', ...files])

  // One file and one folder, which is why `isDirectory` must answer false and then true.
  const data = { items: [], files: [files[0], folder], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'])
    await session.send('Input.dispatchDragEvent', { type, x: 100, y: 100, data })
  await expect
    .poll(() => page.evaluate('paths.splice(0)'))
    .toEqual(['drop', files[0], folder, false, true])
  // A file that a script has made lies nowhere on disk, so its path is empty.
  expect(await page.evaluate(`app.pathOf(new File(['x'], 'made.txt'))`)).toBe('')
  rmSync(folder, { recursive: true })
})
