import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../shell/find-browser'
import { freePort, startApp } from '../journeys/tools/app'
import { openHome } from '../journeys/tools/picture'
import type { Measured } from './tools/page'

const ROUNDS = 5
/** The welcome stays this long in any case, so that nobody sees it flash. */
const WELCOME_MS = 1600

const COMPOSER_SEEN = `new Promise((resolve) => {
  const look = () => {
    const composer = document.querySelector('.composer-frame textarea, .composer-frame [contenteditable]')
    if (composer?.getBoundingClientRect().width) resolve(Date.now())
    else requestAnimationFrame(look)
  }
  look()
})`

async function timeOfApp(home: string): Promise<number> {
  const startedAt = Date.now()
  const app = await startApp({ home })
  try {
    return (await app.evaluate<number>(COMPOSER_SEEN)) - startedAt - WELCOME_MS
  } finally {
    await app.quit()
  }
}

/** What nobody can do without: a browser with a page, and the server, neither waiting for the other. */
async function timeOfFloor(home: string): Promise<number> {
  const startedAt = Date.now()
  const port = await freePort()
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
  const browser = chromium.launch({ executablePath: findBrowser() })
  try {
    await Promise.all([untilHealthy(port), browser.then(showPage)])
    return Date.now() - startedAt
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
    await openHome(first)
    await first.quit()
    const rounds: (readonly [number, number])[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      rounds.push([await timeOfFloor(home), await timeOfApp(home)])
    }
    const quickest = (which: 0 | 1) => Math.min(...rounds.map((times) => times[which]))
    return [
      {
        name: 'a start to a usable composer, to a bare browser and server',
        ratio: quickest(1) / quickest(0),
        atMost: 1.5,
      },
    ]
  } finally {
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  }
}
