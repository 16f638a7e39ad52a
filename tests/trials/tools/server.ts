/*
 * Runs the built server as a child process on a home folder and talks to it over HTTP.
 * `openServer` starts it once before it returns; afterwards `cut` and `start` can take turns, and
 * `ask` reaches whichever process runs at that time. The port and the keys stay the same across
 * restarts.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { isRecord, type JsonRecord } from '../../../shared/json'
import { freePort, killWithAll } from '../../journeys/tools/app'

const PROGRAM = join(import.meta.dirname, '../../../dist/node/brisel-server.js')
const KEYS = {
  app_secret: 'a'.repeat(64),
  auth_token: 'b'.repeat(64),
  window_proof: 'c'.repeat(64),
}

/** The built server with its files, which can be ended with all that it started. */
export async function openServer(home: string, options: readonly string[] = []) {
  const port = await freePort()
  let server: ChildProcess
  async function start() {
    server = spawn(process.execPath, [...options, PROGRAM], {
      env: {
        ...process.env,
        BRISEL_APP_SECRET_STDIN: '2',
        BRISEL_SERVER_PORT: String(port),
        BRISEL_HOME: home,
        BRISEL_SERVER_OWNER: 'trial',
        BRISEL_AGENT_SPEED: '1000',
      },
      stdio: ['pipe', 'pipe', 'inherit'],
    })
    server.stdin?.end(`${JSON.stringify(KEYS)}\n`)
    // The first output counts as started; an exit before it rejects. A later exit rejects `failed`
    // too, but the race has already taken that promise up, so nothing is reported as unhandled.
    const failed = once(server, 'exit').then(() => Promise.reject(new Error('No server started.')))
    if (server.stdout) await Promise.race([once(server.stdout, 'data'), failed])
  }
  async function cut() {
    // A process ended by a signal has no exit code, so both are asked. Waiting for a second `exit`
    // would never end.
    if (server.exitCode !== null || server.signalCode !== null) return
    const ended = once(server, 'exit')
    killWithAll(server.pid ?? 0)
    await ended
  }
  await start()
  return {
    start,
    cut,
    /** What the server answers, with the status. A list comes as `list`. */
    ask: async (method: string, path: string, body?: object): Promise<JsonRecord> => {
      const response = await fetch(`http://127.0.0.1:${port}/api/v1${path}`, {
        method,
        headers: {
          Authorization: `Bearer ${KEYS.auth_token}`,
          'X-Brisel-Window-Proof': KEYS.window_proof,
          'Content-Type': 'application/json',
        },
        ...(body && { body: JSON.stringify(body) }),
      })
      const text = await response.text()
      const isJson = response.headers.get('content-type')?.includes('json')
      const answer: unknown = text === '' || !isJson ? {} : JSON.parse(text)
      // `http` comes last and wins over a field of that name in the answer. An empty 204 gives `{
      // http: 204 }`.
      return { ...(isRecord(answer) ? answer : { list: answer }), http: response.status }
    },
  }
}
