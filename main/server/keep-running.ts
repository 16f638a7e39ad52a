import { diagnostic } from '../../shared/diagnostics'
import type { ServerStartFailureKind } from '../../shared/ipc-records'
import { outsideOfTurn } from './server-lifecycle'
import { startServer } from './server-process'
import { isServerRunning, server, setServerLossHook } from './server-state'

/** A server that lasted so long was well. */
const LASTS_MS = 60_000
/** At once, and the slower the less it helps. A program in the way goes some day, and a full disk too. */
const DELAYS_MS = [0, 500, 1000, 2000, 4000, 8000, 15_000, 30_000, 60_000, 300_000]

/** Another start would find the same. */
const LASTING_FAILURES: readonly (ServerStartFailureKind | null)[] = [
  'not-installed',
  'incompatible',
]

/** How often in a row it ended soon, or did not start. */
let falls = 0
let timer: NodeJS.Timeout | undefined

/** From now on a server that ends by itself, or does not start, is started again until it stays. */
export function keepServerRunning(delays: readonly number[] = DELAYS_MS): void {
  setServerLossHook((wasRunning) => {
    if (!wasRunning && LASTING_FAILURES.includes(server.lastErrorKind)) return
    const hasLasted = wasRunning && Date.now() - (server.lastStartAt ?? 0) > LASTS_MS
    if (hasLasted) falls = 0
    // What has just failed to start would fail at once again.
    else if (!wasRunning) falls = Math.max(falls, 1)
    const delay = delays[Math.min(falls, delays.length - 1)]
    falls += 1
    clearTimeout(timer)
    timer = outsideOfTurn(() => setTimeout(startAgain, delay)).unref()
  })
}

/** Unless somebody did, or it was stopped on purpose. */
function startAgain(): void {
  if (isServerRunning() || !server.isWanted) return
  diagnostic('main.server-process', 'INFO', 'server_ended_by_itself_starting_it_again')
  void startServer()
}
