import { fork } from 'node:child_process'
import { createListeners } from './listeners'
import type { Off } from './types'

/** A script in a process of its own, so that a native module that crashes takes only that down. */
export interface UtilityProcess {
  /** Ignored when the process has ended. */
  post(message: object): void
  kill(): void
  onMessage(listener: (message: unknown) => void): Off
  onExit(listener: (code: number | null) => void): Off
}

/** Loaded before the script: whatever the script still holds, it ends when the app does. */
const endWithApp = `data:text/javascript,${encodeURIComponent(
  "process.on('disconnect', () => process.exit())",
)}`

/** The script hears messages by `process.on('message')` and answers by `process.send`. */
export function startUtilityProcess(script: string): UtilityProcess {
  const child = fork(script, [], {
    execArgv: ['--import', endWithApp],
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  })
  const messages = createListeners<[unknown]>()
  const exits = createListeners<[number | null]>()
  let hasEnded = false
  const end = (code: number | null) => {
    if (hasEnded) return
    hasEnded = true
    exits.emit(code)
  }
  child.on('message', (message) => messages.emit(message))
  child.on('exit', end)
  // A process that could not be started, or a message that came too late.
  child.on('error', () => {
    if (child.pid === undefined) end(null)
  })
  return {
    post(message) {
      if (child.connected) child.send(message, () => {})
    },
    kill: () => void child.kill(),
    onMessage: (listener) => messages.add(listener),
    onExit: (listener) => exits.add(listener),
  }
}
