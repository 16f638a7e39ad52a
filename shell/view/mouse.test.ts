import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { openTestWindow } from '../test-window'

/**
 * The link fills the frame, so a press at 100, 100 hits it, and following it needs no script: a
 * sandboxed frame can still tell the server.
 */
const BUTTON = `<body style="margin:0"><a href="/pressed" style="position:fixed;inset:0">Delete</a>`
/** Another site's page, without a script of its own, as most that are hurt by this. */
const framed = (port: number, more: string) =>
  `<iframe id=frame src="http://localhost:${port}/button" ${more} style="position:fixed;inset:0"></iframe>`

test('a program’s press reaches the frames that it was meant for, and the person’s each', async () => {
  const pressed: string[] = []
  const site = createServer(({ url = '' }, response) => {
    if (url === '/pressed') pressed.push(url)
    response.writeHead(200, { 'content-type': 'text/html' }).end(BUTTON)
  }).listen(0, '127.0.0.1')
  const opened = await openTestWindow({ pages: { '/': 'App' }, source: '', values: () => null })
  onTestFinished(async () => {
    await opened.end()
    site.close()
  })
  const { port } = site.address() as AddressInfo
  const partition = opened.shell.partition('tab', { persistent: false })
  const tab = await opened.window.addView({ partition }, null)
  await tab.load(`http://127.0.0.1:${port}/`)
  // Goes into the same expression as the change that starts the load, so `onload` is set before it
  // can fire.
  const loaded = `new Promise((done) => { frame.onload = () => requestAnimationFrame(() => requestAnimationFrame(done)) })`
  const press = async (more: string, isMeant: boolean, then?: () => Promise<unknown>) => {
    pressed.length = 0
    await tab.evaluate(`document.body.innerHTML = ${JSON.stringify(framed(port, more))}; ${loaded}`)
    const input = await tab.openInput()
    const frame = await tab.frameOf('document.querySelector("iframe")')
    if (isMeant && frame) await input?.admit(frame.frameId)
    await then?.()
    const at = { x: 100, y: 100, button: 'left', clickCount: 1 }
    await input?.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...at })
    await input?.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...at })
    await input?.end()
    // Where no request is expected there is nothing to poll for, so each case waits this long
    // before it counts.
    await tab.evaluate('new Promise((done) => setTimeout(done, 200))')
    return [pressed.length, input?.wasRefused]
  }
  expect(await press('', true)).toEqual([1, false])
  expect(await press('', false)).toEqual([0, true])
  // The browser runs none of our scripts there by itself.
  expect(await press('sandbox', false)).toEqual([0, true])
  expect(await press('sandbox', true)).toEqual([1, false])
  // The clone keeps the place and comes later in the document, so it lies over the admitted frame
  // and takes the press.
  const cover = () =>
    tab.evaluate(`new Promise((done) => {
      const other = frame.cloneNode()
      other.onload = () => requestAnimationFrame(() => requestAnimationFrame(done))
      document.body.append(other)
    })`)
  expect(await press('sandbox', true, cover)).toEqual([0, true])
  // The element stays but its document is a new one, and the admission does not carry over.
  const again = () => tab.evaluate(`frame.src = frame.src + '?'; ${loaded}`)
  expect(await press('', true, again)).toEqual([0, true])
  // One that goes just then takes the answer to its press along.
  for (const ms of [0, 1, 2, 3, 4, 5]) {
    const leave = () =>
      tab.evaluate(`{ const { remove } = frame; setTimeout(remove.bind(frame), ${ms}) }`)
    expect(await press('', true, leave)).toEqual([0, false])
  }
  const elsewhere = () => tab.load(`http://localhost:${port}/`)
  expect(await press('', true, elsewhere)).toEqual([0, true])
  // Sent without `openInput`, this press counts as the person's. The tab still shows the button as
  // its own page from the step above, and `pressed` is still empty, so one entry is this press.
  const hands = tab.protocol()
  const at = { x: 100, y: 100, button: 'left', clickCount: 1 } as const
  await hands.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...at })
  await hands.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...at })
  await expect.poll(() => pressed).toHaveLength(1)
})
