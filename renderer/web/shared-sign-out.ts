/** Who signs out in one tab has signed out in all of them. */
import { readStored, removeStored, writeStored } from '../lib/storage'

const KEY = 'vekko.signOut'
/** The tab that signs out may be closed before it comes back. */
const LONGEST_WAY_MS = 5000

/** The session ends while this tab is away at the identity server. */
export function beginSharedSignOut(): void {
  writeStored(KEY, 'begun', 'sessionStorage')
  writeStored(KEY, `begun ${Date.now()}`)
}

/** Tells the others when this tab is back, and hears the same from them. */
export function watchSharedSignOut(onSignedOut: () => void): void {
  if (readStored(KEY, 'sessionStorage')) {
    sessionStorage.removeItem(KEY)
    writeStored(KEY, `ended ${Date.now()}`)
    removeStored(KEY)
  }
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== KEY || !newValue) return
    if (newValue.startsWith('ended')) onSignedOut()
    else setTimeout(onSignedOut, LONGEST_WAY_MS)
  })
}
