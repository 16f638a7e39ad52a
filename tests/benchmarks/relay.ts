/*
 * Starts a small HTTP server in a child process and a headless shell, opens one page in two views,
 * and compares what the page pays under the alias host with what it pays at the server's own port.
 * Requests and uploads are timed inside the pages in alternating turns and become ratios of app to
 * direct. The event delay is measured through the alias alone and set against the gap between two
 * events. The server has to be listening before its port can be handed to the shell, and both
 * views have to be loaded before anything is timed.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SERVER_ALIAS } from '../../shared/app-origin'
import { startShell } from '../../shell'
import type { View } from '../../shell/types'

const apiPort = 26_868
/**
 * Written into the server's source as its interval and used again as the divisor of the event
 * delay, so a limit of 0.5 allows 10 ms.
 */
const eventGapMs = 20

/** In a process of its own, as the local server is, so that it does not share the relay's time. */
const server = `
  const { createServer } = require('node:http')
  const server = createServer((request, response) => {
    response.setHeader('access-control-allow-origin', 'http://app.localhost')
    response.setHeader('access-control-allow-credentials', 'true')
    if (request.url === '/events') {
      response.writeHead(200, { 'content-type': 'text/event-stream' })
      const timer = setInterval(() => response.write('data: ' + Date.now() + '\\n\\n'), ${eventGapMs})
      return response.on('close', () => clearInterval(timer))
    }
    request.on('end', () => response.end('{"ok":true}')).resume()
  })
  server.listen(0, '127.0.0.1', () => console.log(server.address().port))`

/** What the app's page pays for reaching the local server as it does, rather than directly. */
export async function run(): Promise<
  readonly { readonly name: string; readonly ratio: number; readonly atMost: number }[]
> {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-bench-'))
  const child = spawn(process.execPath, ['-e', server], { stdio: ['ignore', 'pipe', 'inherit'] })
  // The server prints its port once it listens, so the first output both tells that it is ready
  // and carries the number. Number() ignores the line break after it.
  const port = Number(String((await once(child.stdout, 'data')).at(0)))
  const windowSize = { width: 800, height: 600 }
  const files = async () => ({ body: '<title>App</title>', type: 'text/html' })
  const shell = await startShell({ userData: folder, headless: true, windowSize, apiPort, files })
  shell.onApiRequest(
    () => port,
    async ({ headers }) => ({ headers }),
  )
  try {
    const partition = shell.partition('app', { persistent: false })
    const startup = { source: '', values: () => null }
    const look = { title: 'Benchmark', background: '#000' }
    const window = await shell.openWindow({ ...look, main: { partition, startup } })
    const app = { view: window.main, api: `http://${SERVER_ALIAS}` }
    // The same page, which asks the server at its own port.
    const apart = shell.partition('direct', { persistent: false })
    const other = await window.addView({ partition: apart, startup }, { x: 0, y: 0, ...windowSize })
    const direct = { view: other, api: `http://127.0.0.1:${port}` }
    await app.view.load('http://app.localhost/')
    await direct.view.load('http://app.localhost/')

    // In many short turns, so that both meet the same moments of a busy machine.
    const compare = async (
      turns: number,
      measure: (page: Caller) => Promise<readonly number[]>,
    ) => {
      // Times are pooled over the turns: 25 turns of 40 small requests give 1000 a side, 9 turns
      // of one upload give 9, of which quick() takes index 2, the third quickest.
      const times = { direct: [] as number[], app: [] as number[] }
      for (let turn = 0; turn < turns; turn += 1) {
        times.direct.push(...(await measure(direct)))
        times.app.push(...(await measure(app)))
      }
      return quick(times.app) / quick(times.direct)
    }
    return [
      { name: 'a small request through the relay', ratio: await compare(25, ask), atMost: 1.5 },
      {
        name: 'an upload of 50 MB through the relay',
        ratio: await compare(9, upload),
        atMost: 1.3,
      },
      {
        name: 'the delay of an event, of the time between two',
        ratio: (await eventDelay(app)) / eventGapMs,
        atMost: 0.5,
      },
    ]
  } finally {
    // The shell goes first, as the folder removed below holds its user data.
    await shell.quit()
    child.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

interface Caller {
  readonly view: View
  readonly api: string
}

/** What one takes where nothing else got in its way: the first quarter is as quick or quicker. */
const quick = (times: readonly number[]) =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 4)] ?? Number.NaN

/**
 * The request is source text placed inside the loop, so it is evaluated anew in each pass. Reading
 * the body to its end before the next pass keeps the requests one after another.
 */
const timesOf = ({ view }: Caller, count: number, request: string) =>
  view.evaluate<readonly number[]>(`(async () => {
    const times = []
    for (let count = 0; count < ${count}; count++) {
      const start = performance.now()
      await (await ${request}).text()
      times.push(performance.now() - start)
    }
    return times
  })()`)

const ask = (page: Caller) =>
  timesOf(page, 40, `fetch('${page.api}/small', { credentials: 'include' })`)

/**
 * The array is made inside the timed expression, on both sides alike, so its cost is part of both
 * times.
 */
const upload = (page: Caller) =>
  timesOf(
    page,
    1,
    `fetch('${page.api}/upload', {
      method: 'POST',
      credentials: 'include',
      body: new Uint8Array(50e6),
    })`,
  )

/**
 * The server sends its clock's time and the page subtracts it from its own, which works because
 * both run on one machine. Of 50 sorted delays it takes index 45, so four are at least as long.
 */
const eventDelay = ({ view, api }: Caller) =>
  view.evaluate<number>(`new Promise((resolve) => {
    const delays = []
    const events = new EventSource('${api}/events', { withCredentials: true })
    events.onmessage = ({ data }) => {
      delays.push(Date.now() - Number(data))
      if (delays.length < 50) return
      events.close()
      resolve(delays.sort((a, b) => a - b)[45])
    }
  })`)
