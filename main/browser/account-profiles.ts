import type { Cookie, Download, Partition } from '../../shell/types'
import { BrowserStore } from './browser-store'
import { BrowserDownloads } from './downloads/browser-downloads'
import type { CookieStatus } from './sessions/agent-browser'

/** The browser's storage of each account: its log-ins, cookies and caches. */
export class AccountProfiles {
  readonly #open: (root: string) => Partition
  readonly #onDownload: (root: string, download: Download) => void
  readonly #followed = new WeakSet<Partition>()

  constructor(
    open: (root: string) => Partition,
    onDownload: (root: string, download: Download) => void,
  ) {
    this.#open = open
    this.#onDownload = onDownload
  }

  /** @param root the account's data root */
  of(root: string): Partition {
    const profile = this.#open(root)
    if (this.#followed.has(profile)) return profile
    this.#followed.add(profile)
    profile.onDownload((download) => this.#onDownload(root, download))
    void BrowserDownloads.clearStaging(root)
    return profile
  }

  async cookiesFor(root: string, site: string): Promise<CookieStatus> {
    const cookies = await this.of(root).cookies()
    const live = cookies.filter((cookie) => isLive(cookie) && isAt(cookie, site))
    const latest = Math.max(...live.map(({ expires }) => expires))
    return {
      present: live.length > 0,
      expiresAt: latest > 0 ? new Date(latest * 1000).toISOString() : null,
    }
  }

  /** Signs out of all sites. Tabs that the agent saved stay. */
  async clear(root: string): Promise<void> {
    await this.of(root).clear(['cookies', 'cache', 'storage'])
    BrowserStore.forAccountRoot(root).forgetSites()
  }
}

/** A cookie of the session alone has no end: browsers write a number below zero. */
const isLive = ({ expires }: Cookie): boolean => expires < 0 || expires * 1000 > Date.now()

const isAt = ({ domain }: Cookie, site: string): boolean => {
  const host = domain.replace(/^\./, '')
  return host === site || host.endsWith(`.${site}`)
}
