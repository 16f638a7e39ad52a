/** The agent's server, as the desktop starts and stops it. */
import { SERVER_START_CAP_MS } from '../../../../shared/server-status'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { isServerOnline } from '../store/server'

const GIVE_UP_AFTER_MS = SERVER_START_CAP_MS + 60_000
const WHILE_STARTING_MS = 600
const OTHERWISE_MS = 1000

/** What is being done with the server right now. */
export const serverActivity = createStore<'starting' | 'stopping' | null>(null)

/** What the desktop did not manage shows in its diagnostics. */
async function toggle(kind: 'starting' | 'stopping'): Promise<void> {
  serverActivity.set(kind)
  try {
    const { running } = await (kind === 'starting' ? host.serverStart() : host.serverStop())
    isServerOnline.set(running)
  } catch {
    // The state stays as it was last known.
  } finally {
    serverActivity.set(null)
  }
}

export const handleServerStart = (): Promise<void> => toggle('starting')
export const handleServerStop = (): Promise<void> => toggle('stopping')

/** Follows the server's start until it runs, or for as long as a start may take. */
export function watchServerStart(): () => void {
  if (host.isWeb) {
    isServerOnline.set(true)
    return () => undefined
  }
  const startedAt = Date.now()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  const lookAgain = (delay: number) => {
    if (!isOver) timer = setTimeout(() => void look(), delay)
  }
  const look = async () => {
    const info = await host.serverInfo().catch(() => null)
    if (isOver) return
    if (info) {
      isServerOnline.set(info.running)
      serverActivity.set(info.starting ? 'starting' : null)
    }
    if (info?.running) return
    if (info?.starting) lookAgain(WHILE_STARTING_MS)
    else if (Date.now() - startedAt < GIVE_UP_AFTER_MS) {
      lookAgain(info ? OTHERWISE_MS : WHILE_STARTING_MS)
    }
  }
  void look()
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
