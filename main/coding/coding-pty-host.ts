/** The program that holds the terminal of one task, in a process of its own. */
import { spawnSync } from 'node:child_process'
import { accessSync, closeSync, constants, openSync, statSync } from 'node:fs'
import type { IPty } from '@lydell/node-pty'
import { followTerminal } from '../../shared/pseudo-terminal'
import type { FromPtyHost, PtyStart, ToPtyHost } from './pty-messages'

const GRACE_MS = 400

let terminal: IPty | undefined

const tell = (message: FromPtyHost, sent: () => void = () => {}): void => {
  process.send?.(message, undefined, undefined, sent)
}

const report =
  (where: string) =>
  (error: unknown): void => {
    const stack = error instanceof Error ? (error.stack ?? error.message) : String(error)
    tell({ type: 'error', where, reason: 'The terminal could not be started.', stack }, () =>
      process.exit(1),
    )
  }

async function start(wanted: PtyStart): Promise<void> {
  const { claudePath, args, cwd, cols, rows, env } = wanted
  // The package reports neither: a missing program "starts", and ends with code 1.
  accessSync(claudePath, constants.X_OK)
  if (!statSync(cwd).isDirectory()) throw new Error(`${cwd} is no folder.`)
  const { spawn } = await import('@lydell/node-pty')
  const tool = spawn(claudePath, [...args], { name: env['TERM'], cwd, cols, rows, env: { ...env } })
  terminal = tool
  let input = wanted.initialInput
  followTerminal(tool, {
    hold(name) {
      const held = openSync(name, constants.O_RDWR | constants.O_NOCTTY)
      return () => closeSync(held)
    },
    onOutput(data, done) {
      tell({ type: 'data', data }, done)
      if (input) tool.write(input)
      input = undefined
    },
    onExit: (exitCode) => tell({ type: 'exit', exitCode }, () => process.exit()),
  })
  tell({ type: 'started' })
}

/** The tool may save what it was at. */
function end(): void {
  terminal?.kill()
  setTimeout(() => process.exit(), terminal ? GRACE_MS : 0)
}

function hear(message: ToPtyHost): void {
  if (message.type === 'start') start(message).catch(report('start'))
  if (message.type === 'write') terminal?.write(message.data)
  if (message.type === 'resize') terminal?.resize(message.cols, message.rows)
  if (message.type === 'kill') end()
}

process.on('uncaughtException', report('host'))
process.on('SIGTERM', end)
// Some programs are deaf to the end of their terminal, and would go on for ever.
process.on('exit', () => {
  if (!terminal || process.platform === 'win32') return
  const { status } = spawnSync('pkill', ['-9', '-s', String(terminal.pid)], { stdio: 'ignore' })
  if (status === 0) return
  try {
    process.kill(-terminal.pid, 'SIGKILL')
  } catch {
    // All of them have ended.
  }
})
process.on('message', (message) => hear(message as ToPtyHost))
