import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { IPC } from '../../shared/ipc-channels'
import type { AppWindow, FrameRef, Json, Off, Partition, View } from '../../shell/types'
import { connectPage } from '../system/ipc'
import type { BridgeDependencies } from './bridge/server'
import { BrowserStore } from './browser-store'
import { BrowserDownloads } from './downloads/browser-downloads'
import { InAppBrowserHost } from './host'
import { answerPane } from './pane-requests'
import { BrowserRegistration, type BridgeAddress } from './registration'
import { fakeTabs } from './testing/fake-tabs'

type Handler = (from: FrameRef, ...args: readonly Json[]) => unknown

let home: string
let host: InAppBrowserHost
let end: Off
let tabs: ReturnType<typeof fakeTabs>['tabs']
let served: { accountRoot: string; storeRoot: string } | null
let signedIn: string
let bridge: BridgeDependencies
const told: (BridgeAddress | null)[] = []
const cleared: string[] = []
const pushed: string[] = []
const handlers = new Map<string, Handler>()
let navigated: (to: { readonly url: string; readonly sameDocument: boolean }) => void

const page = {
  handle(channel: string, handler: Handler) {
    handlers.set(channel, handler)
    return () => {}
  },
  push: (channel: string) => void pushed.push(channel),
  onNavigated(listener: typeof navigated) {
    navigated = listener
    return () => {}
  },
  onGone: () => () => {},
} as Partial<View> as View
const appWindow = { main: page, zoom: async () => 1.5 } as Partial<AppWindow> as AppWindow
const request = (channel: string, ...args: readonly Json[]) =>
  handlers.get(channel)?.({ isMain: true } as FrameRef, ...args)

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'brisel-browser-'))
  signedIn = join(home, 'ann')
  served = null
  for (const list of [told, cleared, pushed]) list.length = 0
  const fake = fakeTabs()
  tabs = fake.tabs
  const profiles = new Map<string, Partition>()
  const registration = new BrowserRegistration({ serverPort: () => null, authHeader: () => ({}) })
  vi.spyOn(registration, 'push').mockImplementation(async (address) => {
    told.push(address)
    return true
  })
  host = new InAppBrowserHost({
    bridge: { url: 'http://127.0.0.1:1', serve: (given) => void (bridge = given) },
    accounts: { signedIn: () => signedIn, served: () => served },
    openProfile(root) {
      const profile = profiles.get(root) ?? {
        name: root,
        close: () => {},
        onDownload: () => () => {},
        clear: async () => void cleared.push(root),
        cookies: async () => [
          cookie('.shop.test', -1),
          cookie('www.shop.test', 4e9),
          cookie('old.test', 1),
          cookie('myshop.test', -1),
        ],
      }
      profiles.set(root, profile)
      return profile
    },
    refusedDestination: () => null,
    tabs: () => fake.factory,
    registration,
    downloads: new BrowserDownloads(home, async () => {}),
  })
  const ends = [host.attach(appWindow), answerPane(host, appWindow)]
  end = () => ends.forEach((one) => one())
  connectPage(page)
})
afterEach(() => {
  end()
  rmSync(home, { recursive: true })
})

const cookie = (domain: string, expires: number) => ({
  name: 'a',
  value: 'b',
  path: '/',
  secure: true,
  httpOnly: true,
  domain,
  expires,
})

test('the server hears of the browser while the page shows it', async () => {
  await host.serverStarted()
  expect(told).toEqual([])
  await request(IPC.BROWSER_READY)
  expect(told).toEqual([{ url: 'http://127.0.0.1:1', token: bridge.token() }])
  expect(pushed).toEqual([IPC.BROWSER_REGISTERED])
  navigated({ url: '#a', sameDocument: true })
  expect(told).toHaveLength(1)
  navigated({ url: 'b', sameDocument: false })
  expect(told.at(-1)).toBeNull()
})

test('another account’s agent gets neither the pages nor the key', async () => {
  const key = bridge.token()
  bridge.agent.open('s', null)
  served = { accountRoot: signedIn, storeRoot: 'one' }
  await host.serverStarted()
  expect(tabs[0]?.log).not.toContain('close')
  signedIn = join(home, 'ben')
  await host.serverStarted()
  served = null
  await host.serverStarted()
  expect(bridge.token()).toBe(key)
  served = { accountRoot: signedIn, storeRoot: 'one' }
  await host.serverStarted()
  expect(tabs[0]?.log).toContain('close')
  expect(bridge.token()).not.toBe(key)
})

test('pages from before the first word of the server are closed if it serves somebody else', async () => {
  bridge.agent.open('s', null)
  served = { accountRoot: join(home, 'ben'), storeRoot: 'one' }
  const key = bridge.token()
  await host.serverStarted()
  expect(tabs[0]?.log).toContain('close')
  expect(bridge.token()).toBe(key)
})

test('signs out of all sites, for both accounts while the server is behind', async () => {
  served = { accountRoot: join(home, 'ben'), storeRoot: 'one' }
  await host.serverStarted()
  bridge.store().noteSite('shop.test', '')
  expect(await bridge.agent.sites('s', bridge.store().sites())).toMatchObject([
    { cookies_present: true, cookies_expire_at: '2096-10-02T07:06:40.000Z' },
  ])
  expect(await request(IPC.BROWSER_CLEAR_DATA)).toEqual({ ok: true })
  expect(cleared).toEqual([served.accountRoot, signedIn])
  expect(BrowserStore.forAccountRoot(served.accountRoot).sites()).toEqual([])
})

test('the pane’s wishes hold in their order, in the window’s own measure', async () => {
  bridge.agent.open('s', null)
  const bounds = { x: 0, y: 0, width: 400.4, height: 200.6 }
  const shown = request(IPC.BROWSER_SHOW, 's', bounds)
  await request(IPC.BROWSER_HIDE)
  expect(await shown).toEqual({ exists: true, drawn: true })
  expect(tabs[0]?.log).toEqual(['park 900', 'show 601', 'park 601'])
})

test.each<[string, string, readonly Json[]]>([
  ['bad session id', IPC.BROWSER_SHOW, ['a b', {}]],
  ['bad bounds', IPC.BROWSER_SET_BOUNDS, [{ x: -1, y: 0, width: 1, height: 1 }]],
  ['bad navigation', IPC.BROWSER_NAVIGATE, ['s', 'close']],
  ['bad url', IPC.BROWSER_OPEN, ['s', 'file:///etc/passwd']],
  ['bad tab id', IPC.BROWSER_ACTIVATE_TAB, ['s', 't12345']],
  ['bad answer', IPC.BROWSER_ANSWER_LOGIN, ['s', {}]],
  ['bad answer', IPC.BROWSER_ANSWER_DOWNLOAD, ['s', '0123456789ab', 'yes']],
])('answers "%s"', async (message, channel, args) => {
  await expect((async () => request(channel, ...args))()).rejects.toThrow(message)
})

test('a frame within the page is refused', () => {
  const fromFrame = () => handlers.get(IPC.BROWSER_HIDE)?.({ isMain: false } as FrameRef)
  expect(fromFrame).toThrow('refused')
})
