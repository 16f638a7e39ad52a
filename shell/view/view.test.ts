/*
 * Runs views against a real window and a local site that echoes what it was asked. Most tests
 * share the window's main view, which gets empty rules and a fresh load before each, so one may
 * leave it crashed or hung. Those that need another partition or a pop-up add tabs. What the rules
 * and listeners hear is gathered in arrays, and polled where it comes some time after the call.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTestWindow, type TestWindow } from '../test-window'
import type { FrameInfo, LoadFailure, Navigation, View } from '../types'

const APP = 'http://app.localhost/'
/** Opens a window while its process ends, so that nobody can say whether a person asked for it. */
const LEAVING = `<script>location.href = 'about:blank'; open('/unasked')</script>`
const pages = {
  '/': '<title>One</title><a id=link href=/two>two</a>',
  '/two': '<title>Two</title>',
  // Runs apart from the page, as a preview of a file does, and tries to get away.
  '/frames': `<title>Frames</title><iframe name=preview sandbox="allow-scripts allow-top-navigation"
    srcdoc="<script>onmessage = ({ data }) => { eval(data) }</script>"></iframe>`,
}

let opened: TestWindow
let page: View
let site: Server
let siteUrl: string

beforeAll(async () => {
  site = createServer((request, response) => {
    const { authorization } = request.headers
    // With credentials `/locked` falls through to the plain answer, so a sign-in shows as a 200
    // with the header in its title.
    if (request.url === '/away') response.writeHead(302, { location: '/there' })
    else if (request.url === '/locked' && !authorization)
      response.writeHead(401, { 'www-authenticate': 'Basic realm="vault"' })
    else response.writeHead(200, { 'content-type': 'text/html' })
    const frame = { '/opened': '<iframe src=/inner></iframe>', '/leaving': LEAVING }[
      request.url ?? ''
    ]
    // The title carries what the server received: `/a` gives "/a", and a request with credentials
    // gives its `authorization` header.
    response.end(`<title>${authorization ?? request.url}</title>${frame ?? ''}`)
  }).listen(0, '127.0.0.1')
  opened = await openTestWindow({ pages, source: '', values: () => null })
  siteUrl = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  page = opened.window.main
})
afterAll(async () => {
  await opened.end()
  site.close()
})
beforeEach(async () => {
  page.setRules({})
  await page.load(APP)
})

const title = (view: View) => view.evaluate<string>('document.title')
const addTab = (partition = 'tab') =>
  opened.window.addView(
    { partition: opened.shell.partition(partition, { persistent: false }) },
    { x: 0, y: 0, width: 400, height: 300 },
  )

test('A load tells how it ended, with the number that browsers give a failure', async () => {
  const failures: LoadFailure[] = []
  const off = page.onFailed((failure) => failures.push(failure))
  // Nothing listens on this port any more, so the connection is refused at once.
  const url = `http://127.0.0.1:${await freePort()}/`
  const refused = { code: -102, text: 'ERR_CONNECTION_REFUSED', url, isMainFrame: true }
  expect(await page.load(url)).toEqual({ ok: false, ...refused })
  expect(failures).toEqual([refused])
  off()
  expect(await page.load(`${APP}two`)).toEqual({ ok: true })
  expect([page.url, await title(page)]).toEqual([`${APP}two`, 'Two'])
})

test('The rules see where a page wants to go and who asked; refused, it stays', async () => {
  const asked: Navigation[] = []
  const frames: FrameInfo[] = []
  const off = page.onFrame((frame) => frames.push(frame))
  // The rule denies throughout this test, and `asked` grows by one with each navigation put to it.
  // The loads that the test itself starts are not put to it, so the indexes below follow the
  // pages' own attempts.
  page.setRules({
    navigate: (navigation) => {
      asked.push(navigation)
      return 'deny'
    },
  })
  await page.evaluate('link.click()')
  await expect.poll(() => asked.length).toBe(1)
  expect(asked[0]).toMatchObject({ url: `${APP}two`, isMainFrame: true })
  expect(await title(page)).toBe('One')

  expect(await page.load(`${APP}frames`)).toEqual({ ok: true })
  await expect.poll(() => frames.length).toBe(1)
  const preview = { frameId: frames[0]?.frameId, name: 'preview' }
  // Sandboxed without `allow-same-origin`, the frame has an opaque origin: the page cannot reach
  // into it, and no target origin but `*` would match.
  const tellPreview = (text: string) =>
    page.evaluate(`frames[0].postMessage(${JSON.stringify(text)}, '*')`)
  await tellPreview(`location.href = '${APP}two'`)
  await expect.poll(() => asked.length).toBe(2)
  expect(asked[1]).toMatchObject({
    isMainFrame: false,
    frame: { ...preview, url: 'about:srcdoc' },
    initiatorFrameId: preview.frameId,
  })
  // Here the frame that asks is not the one that would go: `isMainFrame` speaks of the
  // destination, `initiatorFrameId` of the asker.
  await tellPreview(`top.location.href = '${APP}two'`)
  await expect.poll(() => asked.length).toBe(3)
  expect(asked[2]).toMatchObject({ isMainFrame: true, initiatorFrameId: preview.frameId })
  expect(await title(page)).toBe('Frames')

  // The app's own loads pass, but not where a server sends them elsewhere.
  expect(await page.load(`${siteUrl}/away`)).toMatchObject({ ok: false, code: -3 })
  // The redirect is the fourth question. No frame began this load, hence null, and the refusal
  // ends it with -3, the browser's number for an aborted load.
  expect(asked[3]).toMatchObject({ url: `${siteUrl}/there`, initiatorFrameId: null })
  off()
})

test('What a page has done aside gets done', async () => {
  const work = `new Promise((done) => {
    const aside = new Worker(URL.createObjectURL(new Blob(['postMessage(6 * 7)'])))
    aside.onmessage = ({ data }) => done(data)
  })`
  expect(await page.evaluate(work)).toBe(42)
})

test('Dialogs, sign-in and permissions are answered by the rules', async () => {
  page.setRules({
    // Both come back from one expression: the prompt is accepted with 'a' + 'b', so 'ab', and the
    // confirm is declined, so false.
    dialog: async ({ kind, message, defaultText }) => ({
      accept: kind !== 'confirm',
      text: `${message}${defaultText}`,
    }),
    // The realm serves as user name, so the title below proves that the rule was told it: "vault"
    // and "key" reach the server as `vault:key` in base64.
    login: ({ realm }) => ({ username: realm, password: 'key' }),
    permission: (name) => name === 'notifications',
  })
  expect(await page.evaluate(`[prompt('a', 'b'), confirm('c')]`)).toEqual(['ab', false])
  expect(await page.evaluate('Notification.permission')).toBe('granted')
  await page.load(`${siteUrl}/locked`)
  expect(await title(page)).toBe(`Basic ${btoa('vault:key')}`)
})

test('A refused pop-up gives the app’s page no window; an adopted one keeps its opener', async () => {
  const wanted: [string, boolean][] = []
  page.setRules({
    popup: (...asked) => {
      wanted.push(asked)
      return 'deny'
    },
  })
  expect(await page.evaluate(`open('${siteUrl}/out', '_blank')`)).toBeNull()
  const expression = `void open('${siteUrl}/pressed')`
  // Sent over the protocol because `evaluate` passes no `userGesture`. That flag alone makes the
  // second entry true, where the first is false.
  await page.protocol().send('Runtime.evaluate', { expression, userGesture: true })
  await expect
    .poll(() => wanted)
    .toEqual([
      [`${siteUrl}/out`, false],
      [`${siteUrl}/pressed`, true],
    ])
  // Emptied in place, since the rule goes on pushing into this same array.
  wanted.length = 0
  await page.evaluate(`document.body.innerHTML = '<iframe src="${siteUrl}/leaving"></iframe>'`)
  // The frame's address leaves nothing to ask about the click, and what is not known counts as not
  // asked for by a person.
  await expect.poll(() => wanted).toEqual([[`${siteUrl}/unasked`, false]])

  const tab = await addTab()
  tab.setRules({ popup: () => 'adopt' })
  await tab.load(`${siteUrl}/opener`)
  // Listens before the page opens anything, or the adoption could pass unheard.
  const adopted = new Promise<View>((resolve) => tab.onAdopted(resolve))
  await tab.evaluate(`void open('/opened')`)
  const popup = await adopted
  // Opener and pop-up share an origin, so the title can be read through `opener`; it would be
  // undefined had the link between them been cut.
  await expect.poll(() => popup.evaluate('opener?.document.title')).toBe('/opener')
  // Its frame was there before the view.
  const inner = () => popup.evaluate('frames[0]?.document.title')
  await expect.poll(inner).toBe('/inner')
  popup.setRules({ navigate: () => 'allow' })
  // The frame is older than the view, yet its next document must still be let go on, or the title
  // would stay '/inner'.
  await popup.evaluate(`frames[0].location.href = '/moved'`)
  await expect.poll(inner).toBe('/moved')
  await opened.window.removeView(popup)
  await opened.window.removeView(tab)
})

test('A crashed page says so, and the next load or reload revives it', async () => {
  const crash = async () => {
    const gone = new Promise<{ reason: string }>((resolve) => page.onGone(resolve))
    // Not awaited, as the process that should answer is the one that dies; a rejection is
    // swallowed so that it does not fail the run.
    page
      .protocol()
      .send('Page.crash')
      .catch(() => undefined)
    expect(await gone).toMatchObject({ reason: 'crashed' })
    expect(page.gone).toBe(true)
  }
  await crash()
  expect(await page.load(APP)).toEqual({ ok: true })
  expect([page.gone, await title(page)]).toEqual([false, 'One'])
  await crash()
  // The address that `onLoaded` gives shows that the reload brought back the page that crashed,
  // not an empty one.
  const loaded = new Promise((resolve) => page.onLoaded(resolve))
  await page.reload()
  expect(await loaded).toBe(APP)
  expect([page.gone, await title(page)]).toEqual([false, 'One'])
})

test('A page whose script never ends can be left', async () => {
  // The loop never yields a result, so this is not awaited. Leaving the page may reject it, which
  // the catch takes.
  page.evaluate('for (;;);').catch(() => undefined)
  expect(await page.load(APP)).toEqual({ ok: true })
  expect(await title(page)).toBe('One')
})

test('A parked or covered view can be read, and partitions share nothing', async () => {
  const [one, other] = await Promise.all([addTab('one'), addTab('other')])
  // Both tabs load from the same origin, so a cookie set in one would show in the other if they
  // shared storage.
  await Promise.all([one.load(`${siteUrl}/a`), other.load(`${siteUrl}/b`)])
  await one.evaluate(`document.cookie = 'only=here'`)
  one.park()
  // Taken while parked: the first two bytes, ffd8, are how every JPEG begins, so a picture did
  // come.
  const jpeg = await one.capture({ jpeg: 50 })
  expect(jpeg.subarray(0, 2).toString('hex')).toBe('ffd8')
  expect(await one.evaluate('document.visibilityState')).toBe('visible')
  expect(await other.evaluate('document.cookie')).toBe('')
  // Asked through the partition and not the view, so the cookie is shown to be kept under the name
  // 'one'.
  const cookies = await opened.shell.partition('one', { persistent: false }).cookies()
  expect(cookies.map(({ name }) => name)).toEqual(['only'])
})

/**
 * Port 0 lets the system choose a free one. The server is closed before the number is returned, so
 * callers get a port where nobody answers.
 */
async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  return port
}
