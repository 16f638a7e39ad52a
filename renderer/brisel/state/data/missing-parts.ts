/** An update may replace the app's files while it runs: parts that were not loaded yet are gone then. */
import { onEvent } from '../../../lib/page/on-event'
import { readStored, writeStored } from '../../../lib/storage'
import { host } from '../../../platform/host'

const RELOADED_AT = 'vekko.partsReloadedAt'
/** What is still missing after it was loaded anew won't come by the same way. */
const AGAIN_AFTER_MS = 60_000

/** Loads the page anew, once its files can be had. The person comes back to the same place. */
async function reloadPage(): Promise<void> {
  const last = Number(readStored(RELOADED_AT, 'sessionStorage'))
  if (Date.now() - last < AGAIN_AFTER_MS) return
  const isThere = await fetch('/', { cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  )
  if (!isThere || !writeStored(RELOADED_AT, String(Date.now()), 'sessionStorage')) return
  if (host.isWeb) location.reload()
  // A plain reload begins at home.
  else location.replace(`/?at=${Date.now()}${location.hash}`)
}

export const watchMissingParts = (): (() => void) =>
  onEvent(window, 'vite:preloadError', () => void reloadPage())
