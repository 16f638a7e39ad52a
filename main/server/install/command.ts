import { type ChildProcess, spawn } from 'node:child_process'
import { killTree } from '../launch/process-tree'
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
  readonly shouldAbort: () => boolean
}

/** Ends with the app: an install that outlived it would replace files under the next one's feet. */
const running = new Set<ChildProcess>()
process.on('exit', () => {
  for (const child of running) void killTree(child, 'SIGKILL')
})

/** Runs one command of an install, shows what it prints as it comes, and ends it on a cancel. */
export function runCommand(
  file: string,
  args: readonly string[],
  { env, onOutput, shouldAbort }: CommandOptions,
): Promise<CommandResult> {
  return new Promise((resolve) => {
    const child = spawn(file, args, {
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
    running.add(child)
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
      running.delete(child)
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
