/** The agent's server, as the desktop starts and stops it. */
import { SERVER_START_CAP_MS } from '../../../../shared/server-status'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { fetchHealth } from '../../api/core'
import { isServerOnline } from '../store/server'

/** A start may take so long. */
const SOON_MS = SERVER_START_CAP_MS + 60_000
const WHILE_STARTING_MS = 600
const OTHERWISE_MS = 1000
const AT_REST_MS = 5000
/** One that takes longer counts as silent when a start is asked for. */
const ANSWERS_WITHIN_MS = 3000

/** What is being done with the server right now. */
export const serverActivity = createStore<'starting' | 'stopping' | null>(null)

/** Only its person replaces a silent server: it may be busy with their work. */
async function start() {
  const { running } = await host.serverInfo()
  const isSilent =
    running && (await fetchHealth({ timeoutMs: ANSWERS_WITHIN_MS })).status === 'offline'
  if (isSilent) await host.serverStop()
  return host.serverStart()
}

/** What the desktop did not manage shows in its diagnostics. */
async function toggle(kind: 'starting' | 'stopping'): Promise<void> {
  serverActivity.set(kind)
  try {
    const { running } = await (kind === 'starting' ? start() : host.serverStop())
    isServerOnline.set(running)
  } catch {
    // The state stays as it was last known.
  } finally {
    serverActivity.set(null)
  }
}

export const handleServerStart = (): Promise<void> => toggle('starting')
export const handleServerStop = (): Promise<void> => toggle('stopping')

/** Follows the server: closely while it starts, or should, and otherwise now and then. */
export function watchServer(): () => void {
  if (host.isWeb) {
    isServerOnline.set(true)
    return () => undefined
  }
  let lastSeenAt = Date.now()
  let wasRunning = false
  let startedAt: number | null | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  const lookAgain = (delay: number) => {
    if (!isOver) timer = setTimeout(() => void look(), delay)
  }
  const look = async () => {
    const info = await host.serverInfo().catch(() => null)
    if (isOver) return
    if (serverActivity.get() === 'stopping') {
      lookAgain(OTHERWISE_MS)
      return
    }
    // One that fell and is back already was away all the same: what was asked of it got no answer.
    const hasFallen = wasRunning && info !== null && info.startedAt !== startedAt
    const isRunning = info !== null && info.running && !hasFallen
    if (info) {
      startedAt = info.startedAt
      // One that runs may still not answer, which others find out.
      if (!isRunning || !wasRunning) isServerOnline.set(isRunning)
      serverActivity.set(info.starting ? 'starting' : null)
      wasRunning = isRunning
    }
    if (isRunning) lastSeenAt = Date.now()
    // It may be started again at any time.
    const isExpected = !isRunning && Date.now() - lastSeenAt < SOON_MS
    if (hasFallen) lookAgain(0)
    else if (info?.starting) lookAgain(WHILE_STARTING_MS)
    else lookAgain(isExpected ? OTHERWISE_MS : AT_REST_MS)
  }
  void look()
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
