/*
 * Runs a tool's terminal in a separate utility process and tracks that run from preparation to
 * end. Creating a run starts it at once: it prepares the launch data, opens the host, posts the
 * start message and waits for an answer. Messages from the host then move one shared state on and
 * hand output to the caller, and the returned functions read that state. The end is reported at
 * most once.
 */
import { diagnostic } from '../../shared/diagnostics'
import type { Outcome } from '../../shared/ipc-records'
import type { UtilityProcess } from '../../shell/utility'
import type { FromPtyHost, PtyStart, ToPtyHost } from './pty-messages'

const START_TIMEOUT_MS = 15_000
/** Longer than its host gives the tool to end. */
const END_PATIENCE_MS = 3000
/**
 * Output younger than this counts as work: 4,999 ms after the last data the tool is at work, at
 * 5,000 ms it is not.
 */
const QUIET_AFTER_MS = 5000

/** One run of the tool, from the wish to its end. */
export interface TerminalRun {
  /**
   * Failures arrive here as ok false with a reason, not as a rejection, so a caller can simply
   * await it.
   */
  readonly started: Promise<Outcome>
  readonly isRunning: () => boolean
  /** The tool runs as long as it is open, and mostly waits. Whatever it does shows. */
  readonly isAtWork: () => boolean
  readonly hasFailed: () => boolean
  readonly post: (message: ToPtyHost) => void
  readonly end: () => Promise<void>
}

interface TerminalRunSetting {
  /** Answers what to start, or why that cannot be. */
  readonly prepare: () => Promise<PtyStart | string>
  readonly openHost: () => UtilityProcess
  readonly onData: (data: string) => void
  /** Null when nobody knows how it ended. */
  readonly onEnd: (exitCode: number | null) => void
}

export function createTerminalRun(setting: TerminalRunSetting): TerminalRun {
  let host: UtilityProcess | undefined
  let state: 'starting' | 'running' | 'failed' | 'ended' = 'starting'
  let hostEnded = Promise.resolve()
  // Minus infinity makes the time since the last output infinite, so a run that has printed
  // nothing isn't at work.
  let wroteAt = -Infinity
  const isOver = (): boolean => state === 'ended'

  const finish = (exitCode: number | null): void => {
    if (isOver()) return
    state = 'ended'
    setting.onEnd(exitCode)
  }

  function open(wanted: PtyStart): Promise<Outcome> {
    const opened = setting.openHost()
    host = opened
    return new Promise((resolve) => {
      const settle = (outcome: Outcome): void => {
        clearTimeout(limit)
        resolve(outcome)
      }
      const fail = (reason: string): void => {
        // An error that comes once the run is up leaves the state alone, and settling a second
        // time changes nothing.
        if (state === 'starting') state = 'failed'
        settle({ ok: false, reason })
      }
      const limit = setTimeout(
        () => fail('Timed out starting the coding terminal.'),
        START_TIMEOUT_MS,
      )
      opened.onMessage((given) => {
        const message = given as FromPtyHost
        if (isOver()) return
        if (message.type === 'data') {
          wroteAt = performance.now()
          setting.onData(message.data)
        }
        if (message.type === 'exit') finish(message.exitCode)
        if (message.type === 'started') {
          state = 'running'
          settle({ ok: true })
        }
        if (message.type === 'error') {
          diagnostic('main.coding-terminal', 'ERROR', 'coding_terminal_host_process_error', message)
          fail(message.reason)
        }
      })
      hostEnded = new Promise((tell) => {
        opened.onExit(() => {
          tell()
          // Settles the start if the host dies before answering; the end is then told with null,
          // unless an exit code came first.
          fail('Coding terminal process exited unexpectedly.')
          finish(null)
        })
      })
      opened.post({ type: 'start', ...wanted } satisfies ToPtyHost)
    })
  }

  async function start(): Promise<Outcome> {
    const wanted = await setting.prepare()
    // The run can be ended while it is still being prepared; without this check a host would open
    // for a closed run.
    if (isOver()) return { ok: false, reason: 'The terminal was closed.' }
    if (typeof wanted !== 'string') return open(wanted)
    finish(null)
    return { ok: false, reason: wanted }
  }
  const started = start().catch((error: unknown): Outcome => {
    finish(null)
    return { ok: false, reason: error instanceof Error ? error.message : String(error) }
  })

  return {
    started,
    isRunning: () => state === 'running',
    isAtWork: () => state === 'running' && performance.now() - wroteAt < QUIET_AFTER_MS,
    hasFailed: () => state === 'failed',
    post(message) {
      if (state === 'running') host?.post(message)
    },
    async end() {
      // Set before the kill, so that finish() returns early and onEnd isn't called for an end that
      // the caller asked for.
      state = 'ended'
      host?.kill()
      // What prepares it may be at work in the task's folder.
      const patience = new Promise((resolve) => setTimeout(resolve, END_PATIENCE_MS).unref())
      await Promise.race([host ? hostEnded : started, patience])
    },
  }
}
