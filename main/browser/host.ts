import { randomBytes } from 'node:crypto'
import { IPC } from '../../shared/ipc-channels'
import { diagnostic } from '../../shared/diagnostics'
import type { BrowserState } from '../../shared/ipc-records'
import type { AppWindow, Off, Partition, View } from '../../shell/types'
import { push } from '../system/ipc'
import { AccountProfiles } from './account-profiles'
import type { Bridge } from './bridge/server'
import { BrowserStore } from './browser-store'
import type { BrowserDownloads } from './downloads/browser-downloads'
import type { BridgeAddress, BrowserRegistration } from './registration'
import { AgentBrowser } from './sessions/agent-browser'
import { LiveSessions } from './sessions/live-sessions'
import { PersonBrowser } from './sessions/person-browser'
import type { TabContext, TabFactory, TabHooks } from './tab-types'

const SWEEP_MS = 60_000

/** Whose data the app and its server work with. Each is asked when it is needed. */
export interface Accounts {
  /** The data root of whoever is signed in. */
  readonly signedIn: () => string
  /** What the running or starting server serves, or null without one. */
  readonly served: () => { readonly accountRoot: string | null; readonly storeRoot: string } | null
}
export interface HostDependencies {
  readonly bridge: Pick<Bridge, 'url' | 'serve'>
  readonly accounts: Accounts
  readonly openProfile: (accountRoot: string) => Partition
  readonly refusedDestination: (url: string) => string | null
  readonly tabs: (context: TabContext) => TabFactory
  readonly registration: BrowserRegistration
  readonly downloads: BrowserDownloads
}

const newKey = (): string => randomBytes(32).toString('base64url')

/**
 * The browser of the app: its windows come and go, the account changes, the server starts anew. It follows
 * the account whose data the server serves, since that one's agent drives it.
 */
export class InAppBrowserHost {
  readonly person: PersonBrowser
  readonly #live: LiveSessions
  readonly #profiles: AccountProfiles
  readonly #dependencies: HostDependencies
  readonly #owners = new WeakMap<View, TabHooks>()
  #key = newKey()
  #window: AppWindow | null = null
  /** The page has said that it shows the browser. */
  #isPageReady = false
  /** What the server served when it was last looked at. */
  #identity: string | null = null
  #accountInUse: string | null = null

  constructor(dependencies: HostDependencies) {
    this.#dependencies = dependencies
    const { bridge, downloads, openProfile, refusedDestination, tabs } = dependencies
    this.#profiles = new AccountProfiles(openProfile, (root, download) =>
      downloads.begin(root, download, download.view ? this.#owners.get(download.view) : undefined),
    )
    const factory = tabs({
      window: () => this.#window,
      profile: () => this.#profiles.of(this.#root()),
      register: (view, hooks) => void this.#owners.set(view, hooks),
    })
    const emit = (state: BrowserState) => this.#tellState(state)
    this.#live = new LiveSessions({ factory, emit, refusedDestination })
    this.person = new PersonBrowser(this.#live)
    bridge.serve({
      token: () => this.#key,
      agent: new AgentBrowser(this.#live, (site) => this.#profiles.cookiesFor(this.#root(), site)),
      store: () => BrowserStore.forAccountRoot(this.#root()),
    })
    let sweptAt = Date.now()
    setInterval(() => {
      const lateMs = Date.now() - sweptAt - SWEEP_MS
      sweptAt = Date.now()
      this.#live.sweepIdle(Math.max(0, lateMs))
    }, SWEEP_MS).unref()
  }

  /** Offers the browser for as long as the window lives. */
  attach(window: AppWindow): Off {
    this.#window = window
    this.#isPageReady = false
    this.#live.setAvailable(true)
    const ends = [
      window.main.onNavigated(({ sameDocument }) => {
        if (!sameDocument) this.#pageLeft()
      }),
      window.main.onGone(() => this.#pageLeft()),
    ]
    return () => {
      for (const end of ends) end()
      this.#window = null
      this.#live.setAvailable(false)
      this.#pageLeft()
    }
  }

  /** A page that loads anew shows nothing of the browser until it says so. */
  #pageLeft(): void {
    this.person.hide()
    if (!this.#isPageReady) return
    this.#isPageReady = false
    void this.#dependencies.registration.push(null)
  }

  async pageIsReady(): Promise<void> {
    this.#isPageReady = true
    await this.serverStarted()
  }

  /** After each start of the local server, which knows nothing of the browser. */
  async serverStarted(): Promise<void> {
    this.#followAccount()
    const address = this.#address()
    if (!address) return
    if (await this.#dependencies.registration.push(address)) push(IPC.BROWSER_REGISTERED)
  }

  #address(): BridgeAddress | null {
    const { url } = this.#dependencies.bridge
    return this.#window && this.#isPageReady ? { url, token: this.#key } : null
  }

  /** The account that the browser works for. */
  #root(): string {
    return this.#accountInUse ?? this.#dependencies.accounts.signedIn()
  }

  /** A server that only stopped is no change, nor is a log-in that it has not followed yet. */
  #followAccount(): void {
    const { served, signedIn } = this.#dependencies.accounts
    const now = served()
    if (!now) return
    const account = now.accountRoot ?? signedIn()
    const identity = `${account}\0${now.storeRoot}`
    if (identity === this.#identity) return
    const isFirst = this.#identity === null
    const hasMoved = !isFirst || account !== this.#root()
    this.#identity = identity
    // Pages of one account are not for the other's agent.
    if (hasMoved) this.#live.closeAll()
    this.#accountInUse = account
    if (!isFirst) this.#key = newKey()
  }

  answerDownload(sessionId: string, id: string, isWanted: boolean): void {
    this.#dependencies.downloads.answer(sessionId, id, isWanted)
  }

  /** Signs out of all sites, also for an account that the server has not followed yet. */
  async clearData(): Promise<{ readonly ok: boolean }> {
    this.#live.closeAll()
    try {
      const roots = new Set([this.#root(), this.#dependencies.accounts.signedIn()])
      for (const root of roots) await this.#profiles.clear(root)
      return { ok: true }
    } catch (error) {
      const event = 'browser_host_could_not_clear_the_browser_data'
      diagnostic('main.browser-host', 'WARNING', event, error)
      return { ok: false }
    }
  }

  #tellState(state: BrowserState): void {
    if (!state.open) this.#dependencies.downloads.dropWaiting(state.sessionId)
    push(IPC.BROWSER_STATE, state)
  }
}
