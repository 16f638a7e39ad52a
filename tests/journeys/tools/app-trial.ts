/*
 * Runs the built server as a process of its own and loads the page's state modules into the test,
 * so that both can be tried without a window. Between them stands a relay: a page opened on the
 * trial's port goes through it, while `ask` talks to the server directly. So a test can break the
 * page's connection and still see what the server does. Killing and restarting act on the process,
 * and the files and both ports stay the same. Both exported functions register their clean-up with
 * the running test and have to be called within one.
 */
import { File } from 'node:buffer'
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { onTestFinished, vi } from 'vitest'
import { isRecord, parseJson, type JsonRecord } from '../../../shared/json'
import type { Toast } from '../../../renderer/brisel/state/store/toasts'
import { freePort } from './app'

/**
 * This is the built program, so a change in the server's sources shows here only after a build.
 */
const PROGRAM = join(import.meta.dirname, '../../../dist/node/brisel-server.js')
const AUTH = 'b'.repeat(64)
const PROOF = 'c'.repeat(64)
/**
 * These have to agree with KEYS, which the server is given at its start: both use the same two
 * values.
 */
const HEADERS = { Authorization: `Bearer ${AUTH}`, 'X-Brisel-Window-Proof': PROOF }
const KEYS = { app_secret: 'a'.repeat(64), auth_token: AUTH, window_proof: PROOF }

/**
 * `port` is that of the relay and not the server's own, so `cutOff` is felt only by those who
 * connect there.
 */
export interface ServerTrial {
  readonly port: number
  /** What the server answers. A list comes as `list`. */
  readonly ask: (method: string, path: string, body?: object) => Promise<JsonRecord>
  /** Breaks every connection, and takes no new one for a while. The server works on. */
  readonly cutOff: (ms?: number) => Promise<void>
  /** Ends the server without a word. Nobody answers on its port. */
  readonly kill: () => Promise<void>
  /** Starts another one with the same files. */
  readonly restart: () => Promise<void>
}

/** The local server, behind a line that can be cut. It ends with the test. */
export async function startServer(speed = 50): Promise<ServerTrial> {
  const root = await mkdtemp(join(tmpdir(), 'brisel-trial-'))
  // Chosen once and used again at each restart, so the relay never needs a new target.
  const port = await freePort()
  // Holds both ends of each open connection, since closing the relay alone only refuses new ones
  // and leaves the old ones running.
  const sockets = new Set<Socket>()
  const line = createServer((near) => {
    const far = connect(port, '127.0.0.1')
    for (const [socket, other] of [
      [near, far],
      [far, near],
    ] as const) {
      sockets.add(socket)
      socket.pipe(other)
      // An error without a listener would end the whole test process. Passing it on also means
      // that, with the server killed, the page's connection breaks at once and does not hang.
      socket.on('error', () => other.destroy())
      socket.on('close', () => sockets.delete(socket))
    }
  })
  const listen = (at: number) =>
    new Promise<void>((resolve) => line.listen(at, '127.0.0.1', resolve))
  // Port 0 lets the system pick one. It is read once here, and `cutOff` listens on the same one
  // again, so the page needs no new address.
  await listen(0)
  const { port: linePort } = line.address() as AddressInfo
  const cutOff = async (ms = 0) => {
    // The order matters: the listener is there before the relay closes, and the sockets are
    // destroyed before the wait, because 'close' comes only when the last connection is gone.
    const closed = once(line, 'close')
    line.close()
    for (const socket of sockets) socket.destroy()
    await closed
    await wait(ms)
    await listen(linePort)
  }
  let server = await launch(port, root, speed)
  const kill = async () => {
    // A process that has ended sends no second 'exit', so waiting for one would hang. One that was
    // ended by a signal has a null exit code, hence the second check.
    if (server.exitCode !== null || server.signalCode !== null) return
    server.kill('SIGKILL')
    await once(server, 'exit')
  }
  onTestFinished(async () => {
    // The server goes first, so that it writes nothing more into the folder that is removed at the
    // end.
    await kill()
    line.close()
    for (const socket of sockets) socket.destroy()
    await rm(root, { recursive: true, force: true })
  })
  return {
    port: linePort,
    async ask(method, path, body) {
      // Uses the server's own port, so it is answered also while the line is cut.
      const answer = await fetch(`http://127.0.0.1:${port}/api/v1${path}`, {
        method,
        headers: { ...HEADERS, 'Content-Type': 'application/json' },
        ...(body && { body: JSON.stringify(body) }),
      })
      const value = parseJson(await answer.text())
      return isRecord(value) ? value : { list: value }
    },
    cutOff,
    kill,
    async restart() {
      // Needs `kill` before it, as two servers cannot listen on the same port. The variable is
      // replaced, so a later `kill` meets the new process.
      server = await launch(port, root, speed)
    },
  }
}

async function launch(port: number, home: string, speed: number): Promise<ChildProcess> {
  const server = spawn(process.execPath, [PROGRAM], {
    env: {
      ...process.env,
      BRISEL_APP_SECRET_STDIN: '2',
      BRISEL_SERVER_PORT: String(port),
      BRISEL_HOME: home,
      BRISEL_SERVER_OWNER: 'trial',
      BRISEL_AGENT_SPEED: String(speed),
    },
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  // The keys go in as one line of JSON, and the input is closed behind them.
  server.stdin.end(`${JSON.stringify(KEYS)}\n`)
  const failed = once(server, 'exit').then(() => Promise.reject(new Error('No server started.')))
  // It tells its port once it answers there.
  await Promise.race([once(server.stdout, 'data'), failed])
  return server
}

/** Loads the page's modules afresh, as a reload does. What the page keeps in its storage stays. */
export async function openPage(port: number) {
  // Without this the imports below would hand back the modules of the page before, with their
  // state. It is also why they are imported here and not at the top.
  vi.resetModules()
  vi.stubGlobal('vekkotron', { serverPort: port })
  vi.stubGlobal('location', { protocol: 'app:', origin: 'null' })
  // The requests are Node's own, which know no files and forms of an imitated page.
  vi.stubGlobal('File', File)
  // Parsing a small form body yields an object of Node's own FormData, whose constructor is taken
  // from it, whatever the global name stands for at that moment.
  vi.stubGlobal('FormData', (await new Response(new URLSearchParams()).formData()).constructor)
  // Taken before the stub replaces it, or the stub would call itself. A second page in the same
  // test wraps the first one's stub, which just sets the same headers again.
  const { fetch } = globalThis
  // The main process adds the keys to the page's requests.
  vi.stubGlobal('fetch', (url: string, request: RequestInit = {}) => {
    const headers = new Headers(request.headers)
    for (const [name, value] of Object.entries(HEADERS)) headers.set(name, value)
    return fetch(url, { ...request, headers })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const open = await import('../../../renderer/brisel/state/settle/open-conversation')
  const tasks = await import('../../../renderer/brisel/state/store/tasks')
  const { connectToasts } = await import('../../../renderer/brisel/state/store/toasts')
  const { watchUnsent } = await import('../../../renderer/brisel/state/settle/left-behind')
  const { watchComposer } = await import('../../../renderer/brisel/state/store/composer')
  const { watchQueue } = await import('../../../renderer/brisel/state/send/follow-up')
  const { watchDrafts } = await import('../../../renderer/lib/drafts/composer-drafts')
  // Each watcher returns the function that ends it, and `leave` calls them all.
  const ends = [watchUnsent, watchComposer, watchQueue, watchDrafts].map((watch) => watch())
  const told: Toast[] = []
  connectToasts({ add: (notice) => told.push(notice), close: () => undefined })
  return {
    ...open,
    ...tasks,
    ...(await import('../../../renderer/lib/drafts/composer-drafts')),
    ...(await import('../../../renderer/brisel/state/send/start-task')),
    ...(await import('../../../renderer/brisel/state/send/follow-up')),
    ...(await import('../../../renderer/brisel/state/settle/addons')),
    ...(await import('../../../renderer/brisel/state/voice/for-call')),
    ...(await import('../../../renderer/brisel/state/send/from-artifact')),
    ...(await import('../../../renderer/brisel/state/data/artifacts')),
    ...(await import('../../../renderer/brisel/state/settle/stop')),
    ...(await import('../../../renderer/brisel/state/settle/delete-task')),
    ...(await import('../../../renderer/brisel/state/settle/delete-turn')),
    ...(await import('../../../renderer/brisel/state/actions/tasks')),
    ...(await import('../../../renderer/brisel/state/dialogs')),
    ...(await import('../../../renderer/brisel/state/data/refresh')),
    ...(await import('../../../renderer/brisel/state/settle/in-flight')),
    ...(await import('../../../renderer/brisel/state/actions/server-notices')),
    ...(await import('../../../renderer/brisel/api/notices')),
    ...(await import('../../../renderer/brisel/api/schedules')),
    ...(await import('../../../renderer/brisel/state/store/selection')),
    ...(await import('../../../renderer/brisel/state/store/shown-conversation')),
    ...(await import('../../../renderer/brisel/state/store/composer')),
    ...(await import('../../../renderer/brisel/state/store/queue')),
    ...(await import('../../../renderer/brisel/state/store/work')),
    /** What the person was told. */
    told,
    /** The page goes, and nothing more happens by itself. */
    leave() {
      // The event goes out while the watchers are still on, so that what they do when a page goes
      // can still happen.
      window.dispatchEvent(new Event('pagehide'))
      for (const end of ends) end()
    },
    /** Opens a task as a click in the sidebar does. */
    async open(id: string) {
      // `open` here is the imported module and not this method. Without a task in the result, the
      // conversation is opened as unavailable, and the caller can tell why from the status.
      const { status, ...result } = await open.fetchConversationForRoute(id)
      const data = 'task' in result ? { id, ...result } : { id, unavailable: true as const }
      await open.openConversation(id, data)
      return status
    },
    /** The rows of the first task, in short. */
    rows: () => (tasks.tasks.get()[0]?.messages ?? []).map(({ role }) => role).join(' '),
    // Gives undefined when there is no task or it has no messages, whereas `only` below throws
    // without a task.
    last: () => tasks.tasks.get()[0]?.messages.at(-1),
    only: () => {
      const [task] = tasks.tasks.get()
      if (!task) throw new Error('There is no task')
      return task
    },
  }
}
