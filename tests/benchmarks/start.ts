/*
 * Compares a start of the whole app with a start of a bare browser page and the server, and
 * reports the ratios for the first picture, for readiness and for idle memory. One untimed start
 * sets up a home folder that all rounds then share. A round measures the floor and then the app,
 * and each of them ends what it started before the other begins. The ratios are formed within a
 * round and then reduced to one value.
 */
import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../shell/browser/find-browser.mjs'
import { freePort, startApp } from '../journeys/tools/app'
import { setUp } from '../journeys/tools/set-up-home'
import { memoryOfChildren } from './tools/processes'
import type { Measured } from './tools/page'
import { valueAt } from './tools/tasks'

const ROUNDS = 9
/** The welcome stays this long in any case, so that nobody sees it flash. */
const WELCOME_MS = 1600
const IDLE_MS = 1000

/**
 * Runs in the page and looks once a frame until the composer is truly visible, transparency
 * included. It answers with the wall clock, so that the time can be set against one taken in this
 * process.
 */
const COMPOSER_SEEN = `new Promise((resolve) => {
  const look = () => {
    const composer = document.querySelector('.composer-frame textarea, .composer-frame [contenteditable]')
    if (composer?.checkVisibility({ opacityProperty: true, visibilityProperty: true })) resolve(Date.now())
    else requestAnimationFrame(look)
  }
  look()
})`

/** Milliseconds until the first picture and until work can begin, and the megabytes when idle. */
interface Start {
  readonly painted: number
  readonly ready: number
  readonly memory: number
}

async function startOfApp(home: string): Promise<Start> {
  const startedAt = Date.now()
  const app = await startApp({ home })
  try {
    const readyAt = await app.evaluate<number>(COMPOSER_SEEN)
    // A paint entry counts from the page's own time origin; adding that origin gives a wall-clock
    // time like startedAt.
    const paintedAt = await app.evaluate<number>(
      `performance.timeOrigin + performance.getEntriesByType('paint')[0].startTime`,
    )
    await wait(IDLE_MS)
    // The welcome's fixed time is taken off readiness: a composer seen 4100 ms after the start
    // counts as 2500.
    return {
      painted: paintedAt - startedAt,
      ready: readyAt - startedAt - WELCOME_MS,
      memory: memoryOfChildren(),
    }
  } finally {
    await app.quit()
  }
}

/** What nobody can do without: a browser with a page, and the server, neither waiting for the other. */
async function startOfFloor(home: string): Promise<Start> {
  const startedAt = Date.now()
  const port = await freePort()
  // The program lies inside the home, so the home has to be set up before. Its data goes to a
  // folder of its own there, apart from the app's.
  const server = spawn(join(home, 'brisel/uv/bin/brisel-server'), {
    env: {
      ...process.env,
      BRISEL_HOME: join(home, 'bare'),
      BRISEL_APP_SECRET_STDIN: '2',
      BRISEL_SERVER_PORT: String(port),
    },
    stdio: ['pipe', 'ignore', 'inherit'],
  })
  const key = 'a'.repeat(64)
  server.stdin.end(`${JSON.stringify({ app_secret: key, auth_token: key, window_proof: key })}\n`)
  // Not awaited here, so that browser and server start side by side.
  const browser = chromium.launch({ executablePath: findBrowser() })
  const since = () => Date.now() - startedAt
  try {
    // Holds the milliseconds until the page was drawn and can be awaited again for the same
    // number. With the page at 400 and the server at 900, painted is 400 and ready about 900.
    const page = browser.then(showPage).then(since)
    await Promise.all([untilHealthy(port), page])
    const ready = since()
    // Started after ready is taken, so it weighs on the memory and not on the time.
    const node = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
    await wait(IDLE_MS)
    const memory = memoryOfChildren()
    node.kill()
    return { painted: await page, ready, memory }
  } finally {
    server.kill()
    await (await browser).close()
  }
}

async function showPage(browser: Awaited<ReturnType<typeof chromium.launch>>): Promise<void> {
  const page = await browser.newPage()
  await page.setContent('<textarea></textarea>')
  await page.evaluate('new Promise(requestAnimationFrame)')
}

/**
 * A refused connection counts as not healthy yet, so polling may begin before the server listens.
 */
async function untilHealthy(port: number): Promise<void> {
  const health = `http://127.0.0.1:${port}/api/v1/health`
  while (
    !(await fetch(health).then(
      ({ ok }) => ok,
      () => false,
    ))
  )
    await wait(20)
}

export async function run(): Promise<readonly Measured[]> {
  const home = await mkdtemp(join(tmpdir(), 'brisel-bench-'))
  try {
    const first = await startApp({ home })
    await setUp(first)
    await first.quit()
    const rounds: { readonly app: Start; readonly floor: Start }[] = []
    for (let round = 0; round < ROUNDS; round += 1)
      rounds.push({ floor: await startOfFloor(home), app: await startOfApp(home) })
    // The machine's own speed changes from round to round, and less within one.
    const ratio = (what: keyof Start) =>
      valueAt(
        0.5,
        rounds.map(({ app, floor }) => app[what] / floor[what]),
      )
    return [
      {
        name: 'a start to the first picture, to a bare window',
        ratio: ratio('painted'),
        atMost: 2,
      },
      {
        name: 'a start to a usable composer, to a bare browser and server',
        ratio: ratio('ready'),
        // What the rest is made of stands in docs/speed.md.
        atMost: 1.75,
      },
      { name: 'memory when idle, to a bare window and Node', ratio: ratio('memory'), atMost: 1.5 },
    ]
  } finally {
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  }
}
