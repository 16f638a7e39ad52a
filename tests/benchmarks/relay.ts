import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chromium } from 'playwright-core'
import type { Page } from 'playwright-core'
import { findBrowser } from '../../shell/find-browser'
import { startRelay } from '../../shell/relay'

const eventGapMs = 20

/** In a process of its own, as the local server is, so that it does not share the relay's time. */
const server = `
  const { createServer } = require('node:http')
  const server = createServer((request, response) => {
    if (request.url === '/events') {
      response.writeHead(200, { 'content-type': 'text/event-stream' })
      const timer = setInterval(() => response.write('data: ' + Date.now() + '\\n\\n'), ${eventGapMs})
      return response.on('close', () => clearInterval(timer))
    }
    request.on('end', () => response.end('{"ok":true}')).resume()
  })
  server.listen(0, '127.0.0.1', () => console.log(server.address().port))`

/** What pages pay for reaching the local server through the relay rather than directly. */
export async function run(): Promise<
  readonly { readonly name: string; readonly ratio: number; readonly atMost: number }[]
> {
  const child = spawn(process.execPath, ['-e', server], { stdio: ['ignore', 'pipe', 'inherit'] })
  const port = Number(String((await once(child.stdout, 'data')).at(0)))
  const relay = await startRelay({
    target: () => port,
    appOrigin: 'http://app.localhost',
    whoAsked: () => null,
    hook: async ({ headers }) => ({ headers }),
  })
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: [`--host-resolver-rules=MAP relayed.localhost:80 127.0.0.1:${relay.port}`],
    chromiumSandbox: process.getuid?.() !== 0,
  })
  try {
    const direct = await browser.newPage()
    await direct.goto(`http://127.0.0.1:${port}/`)
    const relayed = await browser.newPage()
    await relayed.goto('http://relayed.localhost/')
    const compare = async (measure: (page: Page) => Promise<number>) => {
      const rounds: { direct: number; relayed: number }[] = []
      for (let round = 0; round < 5; round += 1)
        rounds.push({ direct: await measure(direct), relayed: await measure(relayed) })
      return median(rounds.map((each) => each.relayed)) / median(rounds.map((each) => each.direct))
    }
    return [
      { name: 'a small request through the relay', ratio: await compare(ask), atMost: 1.5 },
      { name: 'an upload of 50 MB through the relay', ratio: await compare(upload), atMost: 1.3 },
      {
        name: 'the delay of an event, of the time between two',
        ratio: (await eventDelay(relayed)) / eventGapMs,
        atMost: 0.5,
      },
    ]
  } finally {
    await browser.close()
    await relay.close()
    child.kill()
  }
}

const median = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN

const ask = (page: Page) =>
  page.evaluate<number>(`(async () => {
    const start = performance.now()
    for (let count = 0; count < 200; count++) await (await fetch('/small')).text()
    return performance.now() - start
  })()`)

const upload = (page: Page) =>
  page.evaluate<number>(`(async () => {
    const body = new Uint8Array(50e6)
    const start = performance.now()
    await (await fetch('/upload', { method: 'POST', body })).text()
    return performance.now() - start
  })()`)

const eventDelay = (page: Page) =>
  page.evaluate<number>(`new Promise((resolve) => {
    const delays = []
    const events = new EventSource('/events')
    events.onmessage = ({ data }) => {
      delays.push(Date.now() - Number(data))
      if (delays.length < 50) return
      events.close()
      resolve(delays.sort((a, b) => a - b)[45])
    }
  })`)
