import { spawn } from 'node:child_process'
import { startable } from '../../../node/programs'
import { endWithApp, killTree } from '../../../node/process-tree'
import { getEnvPath } from '../uv-paths'

/** How often a cancel is asked for while something runs. */
export const ABORT_POLL_MS = 300

export interface CommandResult {
  readonly code: number
  readonly stdout: string
  readonly stderr: string
}

export interface CommandOptions {
  readonly env?: Readonly<Record<string, string>>
  readonly onOutput: (text: string) => void
  /** With the number of the process that leads all others of the command. */
  readonly onStart?: (pid: number) => void
  readonly shouldAbort: () => boolean
}

/** Runs one command of an install, shows what it prints as it comes, and ends it on a cancel. */
export function runCommand(
  file: string,
  args: readonly string[],
  { env, onOutput, onStart, shouldAbort }: CommandOptions,
): Promise<CommandResult> {
  return new Promise((resolve) => {
    const program = startable(file, args)
    const child = spawn(program.file, program.args, {
      ...program.options,
      env: {
        ...process.env,
        PATH: getEnvPath(),
        PYTHONUTF8: '1',
        PYTHONIOENCODING: 'utf-8',
        ...env,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
      // So that a cancel also reaches what the command started.
      detached: process.platform !== 'win32',
      windowsHide: true,
    })
    // An install that outlived the app would replace files under the next one's feet.
    endWithApp(child)
    if (child.pid !== undefined) onStart?.(child.pid)
    const captured = { stdout: '', stderr: '' }
    for (const stream of ['stdout', 'stderr'] as const) {
      child[stream].setEncoding('utf8')
      child[stream].on('data', (text: string) => {
        captured[stream] += text
        onOutput(text)
      })
    }
    let cancelled = false
    const watch = setInterval(() => {
      if (!shouldAbort()) return
      if (!cancelled) captured.stderr += 'Installation cancelled by user.'
      cancelled = true
      void killTree(child, 'SIGTERM')
    }, ABORT_POLL_MS)
    const finish = (code: number) => {
      clearInterval(watch)
      resolve({ code, ...captured })
    }
    child.on('error', ({ message }) => {
      if (child.pid !== undefined) return
      onOutput(`Error: ${message}\n`)
      captured.stderr = message
      finish(1)
    })
    child.on('close', (code) => finish(code ?? 1))
  })
}
