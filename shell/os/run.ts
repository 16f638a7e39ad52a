import { execFile, spawn } from 'node:child_process'
import { homedir } from 'node:os'
import { personsEnvironmentIn } from '../../shared/persons-environment'
import type { Off } from '../types'

export interface Ran {
  readonly code: number
  readonly output: string
  readonly errors: string
}

export const personsEnvironment = (): NodeJS.ProcessEnv => personsEnvironmentIn(process.env)

export function personsHome(): string {
  const { HOME, USERPROFILE } = personsEnvironment()
  return (process.platform === 'win32' ? USERPROFILE : HOME) || homedir()
}

/**
 * For programs that are started by their name. Windows looks for those in the folder that they are to run in, which
 * a stranger may have filled, and then on PATH. Other systems know no such folder, and change nothing.
 */
export const awayFromStrangers = { cwd: process.env.SystemRoot } as const

/** Runs a program to its end, with no shell that would read its arguments. Null: it isn't there. */
export function run(
  [command = '', ...args]: readonly string[],
  env: Readonly<Record<string, string>> = {},
): Promise<Ran | null> {
  return new Promise((resolve) => {
    const options = {
      ...awayFromStrangers,
      env: { ...personsEnvironment(), ...env },
      maxBuffer: 64 * 1024 * 1024,
    }
    execFile(command, args, options, (error, output, errors) => {
      if (error?.code === 'ENOENT') resolve(null)
      else resolve({ code: error ? Number(error.code) || 1 : 0, output, errors })
    })
  })
}

/** Runs a PowerShell script. Values reach it through its environment, so no text can become code. */
export const runPowerShell = (script: string, values: Readonly<Record<string, string>> = {}) =>
  run(['powershell.exe', ...powerShellArguments(script)], values)

export const powerShellArguments = (script: string): readonly string[] => [
  '-NoProfile',
  '-NonInteractive',
  '-STA',
  '-Command',
  script,
]

/**
 * Starts a program that lives until its input closes: when the answer is called, and also when this
 * process dies without a word.
 */
export function holdOpen(
  [command = '', ...args]: readonly string[],
  onLine: (line: string) => void = () => {},
  onEnd: () => void = () => {},
): Off {
  const child = spawn(command, args, {
    ...awayFromStrangers,
    stdio: ['pipe', 'pipe', 'ignore'],
    env: { ...process.env, BRISEL_PARENT: String(process.pid) },
    windowsHide: true,
  })
  // A machine that lacks the program does without it.
  child.on('error', onEnd)
  child.on('exit', onEnd)
  child.stdin.on('error', () => {})
  let rest = ''
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    const lines = (rest + text).split(/\r?\n/)
    rest = lines.pop() ?? ''
    lines.forEach(onLine)
  })
  child.unref()
  for (const stream of [child.stdin, child.stdout])
    if ('unref' in stream && typeof stream.unref === 'function') stream.unref()
  return () => {
    child.stdin.end()
  }
}

/** The same for a program that does not read its input and would outlive us. */
export const keepRunning = (command: readonly string[], onLine: (line: string) => void): Off =>
  process.platform === 'win32'
    ? holdOpen(command, onLine)
    : holdOpen(['/bin/sh', '-c', '"$@" & read -r end; kill $!', 'sh', ...command], onLine)
