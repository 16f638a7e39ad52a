import { isRecord } from '../../../shared/json'
import { RELEASE_FEED_URL } from '../../../shared/updates/release-feed'
import { MIN_MACOS_FOR_LATEST_SHELL } from '../../../shared/updates/shell-support'
import { isMac } from './origins'

interface ClientHints {
  readonly getHighEntropyValues?: (names: readonly string[]) => Promise<{
    readonly platformVersion?: string
  }>
}

/** The major version of macOS, or null where it is unknown. */
export async function readMacosMajor(): Promise<number | null> {
  // Other systems name their own version there: 10 is Windows 10.
  if (!isMac()) return null
  try {
    const { userAgentData } = navigator as { readonly userAgentData?: ClientHints }
    const values = await userAgentData?.getHighEntropyValues?.(['platformVersion'])
    const major = Number.parseInt(values?.platformVersion ?? '', 10)
    return major > 0 ? major : null
  } catch {
    return null
  }
}

/** On an older macOS the newest shell does not install, so nobody there is offered one. */
export async function shellUpdatesCapped(): Promise<boolean> {
  const major = await readMacosMajor()
  return major !== null && major < MIN_MACOS_FOR_LATEST_SHELL
}

let latestShell: Promise<string | null> | null = null

/** The newest shell's version by the release feed. Asked once, until an answer comes. */
export function fetchLatestShellVersion(fresh = false): Promise<string | null> {
  if (latestShell && !fresh) return latestShell
  const asked = askFeed()
  latestShell = asked
  void asked.then((version) => {
    if (version === null && latestShell === asked) latestShell = null
  })
  return asked
}

async function askFeed(): Promise<string | null> {
  try {
    const response = await fetch(RELEASE_FEED_URL, { cache: 'no-store' })
    const feed: unknown = response.ok ? await response.json() : null
    if (!isRecord(feed)) return null
    const nested = isRecord(feed['shell']) ? feed['shell']['version'] : null
    const version = feed['shellVersion'] ?? feed['shell_version'] ?? nested
    return typeof version === 'string' && version ? version : null
  } catch {
    return null
  }
}
