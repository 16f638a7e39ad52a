import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium, type CDPSession } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { findBrowser } from '../../../shell/browser/find-browser.mjs'
import { freePort } from './app'

/** A person at a site that is open beside the chat: the journey's own hands reach the app's page alone. */
export interface TabHands {
  readonly click: (selector: string) => Promise<void>
  readonly type: (text: string) => Promise<void>
}

/**
 * Lets a journey reach the sites that the app's browser shows.
 * @returns a program to start in the browser's place, and how to reach a site by a part of its address
 */
export async function reachTabs(folder: string): Promise<{
  readonly browser: string
  readonly handsOn: (address: string) => Promise<TabHands>
}> {
  const port = await freePort()
  const browser = join(folder, 'watched-browser')
  const program = `#!/bin/sh\nexec '${findBrowser()}' --remote-debugging-port=${port} "$@"\n`
  writeFileSync(browser, program, { mode: 0o755 })
  return {
    browser,
    async handsOn(address) {
      // By default it would take the browser's downloads for itself.
      const own = { noDefaults: true }
      const remote = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, own)
      onTestFinished(() => remote.close())
      const session = await remote.newBrowserCDPSession()
      const { targetInfos } = await session.send('Target.getTargets')
      const target = targetInfos.find(
        ({ type, url }) => type === 'webview' && url.includes(address),
      )
      if (!target) throw new Error(`No tab shows ${address}`)
      const { targetId } = target
      const { sessionId } = await session.send('Target.attachToTarget', { targetId })
      return handsBy(speakTo(session, sessionId))
    },
  }
}

type Send = (method: string, params: object) => Promise<{ readonly result?: { value?: unknown } }>

function speakTo(session: CDPSession, sessionId: string): Send {
  let last = 0
  const waiting = new Map<number, (answer: never) => void>()
  session.on('Target.receivedMessageFromTarget', ({ message }) => {
    const { id, result } = JSON.parse(message) as { id: number; result: never }
    waiting.get(id)?.(result)
  })
  return (method, params) =>
    new Promise((resolve) => {
      last += 1
      waiting.set(last, resolve)
      const message = JSON.stringify({ id: last, method, params })
      void session.send('Target.sendMessageToTarget', { sessionId, message })
    })
}

/** The page is laid out anew when the browser comes beside the chat. */
const RESTING_PLACE = `async (selector) => {
  let before = ''
  for (;;) {
    const { x, y, width, height } = document.querySelector(selector).getBoundingClientRect()
    const now = [x, y, width, height].join()
    if (now === before) return { x: x + width / 2, y: y + height / 2 }
    before = now
    await new Promise((done) => setTimeout(done, 500))
  }
}`

const handsBy = (send: Send): TabHands => ({
  async click(selector) {
    const { result } = await send('Runtime.evaluate', {
      returnByValue: true,
      awaitPromise: true,
      expression: `(${RESTING_PLACE})(${JSON.stringify(selector)})`,
    })
    const press = { ...(result?.value as object), button: 'left', clickCount: 1 }
    await send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press })
    await send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press })
  },
  async type(text) {
    await send('Input.insertText', { text })
  },
})
