import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { asRecord, parseJson } from '../shared/json'
import { APP_PID_VARIABLE, HANDOFF_PROTOCOL, STDIN_FLAG } from '../shared/server-launch'
import type { LaunchHandOff } from '../shared/server-launch'

/** What the program was started with. */
export interface Launch extends LaunchHandOff {
  /** Where everything is kept that must outlive the server. */
  readonly root: string
  /** The account's folder, which holds the settings file that the app writes. */
  readonly home: string
  readonly port: number
  readonly owner: string
}

export interface ServerLaunch extends Omit<Launch, 'port'> {
  /** The version that the server goes by. */
  readonly release: string
  /** It offers only what it really does: no accounts to connect, no scenes, no voice. */
  readonly withoutPractice?: boolean
  /** The hosted service, for a server that it runs itself. */
  readonly hostedOrigin?: string
  /** Where all services of a trial answer that people connect. */
  readonly servicesOrigin?: string
}

export type LaunchResult =
  | { readonly ok: true; readonly launch: Launch }
  | { readonly ok: false; readonly reason: string }

type Environment = Readonly<Record<string, string | undefined>>

const DEFAULT_PORT = 26866
const SECRET = /^[0-9a-f]{64}$/

/** The one line on standard input carries the secrets; the environment never does. */
export function readLaunch(env: Environment, line: string | null): LaunchResult {
  if (env[STDIN_FLAG] !== String(HANDOFF_PROTOCOL)) {
    return { ok: false, reason: `the app must hand over its keys (${STDIN_FLAG} is missing)` }
  }
  if (line === null) return { ok: false, reason: 'no hand-off line came on standard input' }
  const handed = asRecord(parseJson(line))
  const { app_secret: appSecret, auth_token: authToken, window_proof: windowProof } = handed
  if (!isSecret(appSecret) || !isSecret(authToken) || !isSecret(windowProof)) {
    return { ok: false, reason: 'the hand-off line is malformed' }
  }
  const port = Number(env.BRISEL_SERVER_PORT ?? env.BRISEL_LISTEN_PORT ?? DEFAULT_PORT)
  if (!Number.isInteger(port) || port < 0 || port > 65_535) {
    return { ok: false, reason: 'the port is no port number' }
  }
  const owner = env.BRISEL_SERVER_OWNER ?? ''
  return {
    ok: true,
    launch: {
      root: storeRoot(env),
      home: accountHome(env),
      port,
      owner,
      appSecret,
      authToken,
      windowProof,
    },
  }
}

const isSecret = (value: unknown): value is string =>
  typeof value === 'string' && SECRET.test(value)

/** An organisation's stores lie beside its database; an account's are its home. */
function storeRoot(env: Environment) {
  const database = env.DATABASE_URI?.replace(/^sqlite:\/\/\//, '')
  return database ? dirname(database) : accountHome(env)
}

const accountHome = (env: Environment) => env.BRISEL_HOME ?? join(homedir(), '.brisel')

const LOOK_FOR_APP_MS = 2000

/**
 * Tells when the app that started this program is gone. It may have gone through a launcher, which ends
 * while the app lives, so that the parent process says nothing.
 */
export function onAppGone(env: Environment, gone: () => void): void {
  const pid = Number(env[APP_PID_VARIABLE])
  if (!(pid > 0)) return
  const timer = setInterval(() => {
    if (isAlive(pid)) return
    clearInterval(timer)
    gone()
  }, LOOK_FOR_APP_MS)
}

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    // Another person's process can't be asked, but it is there.
    return error instanceof Error && 'code' in error && error.code === 'EPERM'
  }
}

/** The first line of a stream, or null when it ends or stays silent too long. */
export function readFirstLine(
  input: NodeJS.ReadableStream,
  timeoutMs: number,
): Promise<string | null> {
  return new Promise((resolve) => {
    let text = ''
    const finish = (line: string | null) => {
      clearTimeout(timer)
      input.removeListener('data', onData)
      resolve(line)
    }
    const onData = (chunk: Buffer | string) => {
      text += chunk.toString()
      const end = text.indexOf('\n')
      if (end !== -1) finish(text.slice(0, end))
    }
    const timer = setTimeout(() => finish(null), timeoutMs)
    input.on('data', onData)
    input.once('end', () => finish(text === '' ? null : text))
    input.once('error', () => finish(null))
  })
}
