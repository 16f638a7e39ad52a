import { diagnostic } from '../../shared/diagnostics'

export const QUIT_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const

/** The first signal asks for an orderly quit. Repeats are swallowed, or they would cut it short. */
export function installQuitSignalHandlers(
  quit: () => void,
  process: Pick<NodeJS.EventEmitter, 'on'> = globalThis.process,
): void {
  let asked = false
  for (const signal of QUIT_SIGNALS) {
    process.on(signal, () => {
      if (asked) return
      asked = true
      diagnostic('main.quit-signals', 'INFO', 'quit_signal_received', { exit_signal: signal })
      quit()
    })
  }
}
