import { mkdtempSync, rmSync } from 'node:fs'
import { request, type IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { openTestWindow, type TestWindow } from '../../../shell/test-window'
import { startBridge } from '../bridge/server'
import { BrowserDownloads } from '../downloads/browser-downloads'
import { InAppBrowserHost } from '../host'
import { CLOSED, refusedDestination } from '../navigation-guards'
import { openProfiles } from '../profile'
import { BrowserRegistration } from '../registration'
import { createTabFactory } from '../tab-factory'

/** The whole browser in a window of its own, with the agent at its bridge. */
export interface TestBrowser {
  readonly home: string
  readonly host: InAppBrowserHost
  readonly trial: TestWindow
  /** Asks as the agent's program does: Node's own `fetch` says that it is a browser, and is refused. */
  readonly ask: <Answer>(route: string, body?: object) => Promise<Answer>
  readonly end: () => Promise<void>
}

export async function openTestBrowser(): Promise<TestBrowser> {
  const home = mkdtempSync(join(tmpdir(), 'brisel-browser-'))
  const bridge = await startBridge()
  const trial = await openTestWindow({
    pages: { '/': '<p>The app' },
    source: '',
    values: () => null,
    closed: { ...CLOSED, ports: [bridge.port] },
  })
  await trial.window.main.load('http://app.localhost/')
  let token = () => ''
  const host = new InAppBrowserHost({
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
    tabs: createTabFactory(
      () => [bridge.port],
      () => undefined,
    ),
    registration: new BrowserRegistration({ serverPort: () => null, authHeader: () => ({}) }),
    downloads: new BrowserDownloads(home, async () => {}),
  })
  host.attach(trial.window)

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
  return {
    home,
    host,
    trial,
    ask,
    async end() {
      await trial.end()
      await bridge.close()
      rmSync(home, { recursive: true })
    },
  }
}
