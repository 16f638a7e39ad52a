/** Signing out. One run at a time, whichever screen asked for it. */
import { sharedTranslator } from '../../../lib/i18n'
import { createStore, useStore } from '../../../lib/store'
import { resetAnalytics } from '../../lib/analytics'
import { host } from '../../../platform/host'

const LOCKED_FOR_MS = 8000
const RELOAD_AFTER_MS = 2500

interface Logout {
  readonly settling: boolean
  /** Only for a while: what takes longer goes on without the person. */
  readonly locked: boolean
  readonly error: string
}
const IDLE: Logout = { settling: false, locked: false, error: '' }
const state = createStore(IDLE)

let running: Promise<void> | null = null

export function startLogout(): Promise<void> {
  running ??= run().finally(() => {
    running = null
  })
  return running
}

async function run(): Promise<void> {
  state.set({ settling: true, locked: true, error: '' })
  const unlock = setTimeout(() => state.set({ ...state.get(), locked: false }), LOCKED_FOR_MS)
  const isDone = await host.logout().then(
    () => true,
    () => false,
  )
  clearTimeout(unlock)
  const failed = host.isWeb && !isDone
  state.set({ ...IDLE, error: failed ? sharedTranslator('shell')('logout.failed') : '' })
  if (isDone) resetAnalytics()
  // The new page shows what the desktop came to, also after a failure.
  if (host.isDesktop) setTimeout(() => window.location.reload(), isDone ? RELOAD_AFTER_MS : 0)
}

export function useLogout() {
  const { settling, locked, error } = useStore(state)
  const isSlow = settling && !locked
  return {
    loggingOut: settling,
    locked,
    waitNote: error || (isSlow ? sharedTranslator('shell')('logout.waitNote') : ''),
    logout: startLogout,
  }
}
