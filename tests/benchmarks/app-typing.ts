import { rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { startApp, type JourneyApp } from '../journeys/tools/app'
import { openHome } from '../journeys/tools/picture'
import type { Measured } from './tools/page'

/** What a person feels. */
const LIMIT_MS = 50
const FRAME_MS = 16
const KEYS = 80
const KEY_PAUSE_MS = 120

const FIELD = '.composer-frame textarea'

/** Notes how long each key takes to its picture, by the page's own clock. */
const WATCH_KEYS = `
  window.keys = []
  new PerformanceObserver((list) => {
    for (const { name, duration } of list.getEntries()) if (name === 'keydown') keys.push(duration)
  }).observe({ type: 'event', durationThreshold: 16 })`

/** The value that so large a part of all is below. Those that are missing were too small to be told. */
const valueAt = (part: number, values: readonly number[], count = values.length): number =>
  values.toSorted((a, b) => b - a)[Math.floor(count * (1 - part))] ?? 0

async function typeKeys(app: JourneyApp): Promise<number> {
  await app.click(FIELD)
  await app.evaluate('void (keys.length = 0)')
  for (let key = 0; key < KEYS; key += 1) {
    await app.press(key % 6 === 5 ? 'Space' : 'a')
    await wait(KEY_PAUSE_MS)
  }
  // A clock on the wall counts what other programs do as well: the slowest keys are theirs.
  return valueAt(0.5, await app.evaluate<readonly number[]>('keys'), KEYS)
}

/** The work of the page's thread in one go: nothing can look at it in the middle of a task. */
async function watchWork(app: JourneyApp, isOver: () => boolean): Promise<number> {
  const stretches: number[] = []
  let before = await app.workedMs()
  while (!isOver()) {
    const now = await app.workedMs()
    stretches.push(now - before)
    before = now
  }
  return valueAt(0.95, stretches)
}

async function measure(app: JourneyApp): Promise<readonly Measured[]> {
  await openHome(app)
  await app.click(FIELD)
  await app.type('/scenario hello')
  await app.press('Enter')
  await app.see('Copy response')
  await app.evaluate(WATCH_KEYS)
  const atRest = await typeKeys(app)
  await app.evaluate(`document.querySelector('${FIELD}').select()`)
  await app.type('/scenario report')
  await app.press('Enter')
  await app.see('Week 2')
  let isTyped = false
  const work = watchWork(app, () => isTyped)
  const whileAnswering = await typeKeys(app)
  isTyped = true
  return [
    {
      name: 'a key to its picture while an answer streams, beyond one at rest and a frame',
      ratio: (whileAnswering - atRest + FRAME_MS) / LIMIT_MS,
      atMost: 1,
    },
    { name: "the App's longest tasks meanwhile", ratio: (await work) / LIMIT_MS, atMost: 1 },
  ]
}

/** Typing in the whole App while 3,000 lines with code and tables come in at 200 events a second. */
export async function run(): Promise<readonly Measured[]> {
  const size = { width: 1200, height: 800 }
  const app = await startApp({ size, env: { BRISEL_AGENT_SPEED: '1' } })
  try {
    return await measure(app)
  } finally {
    await app.quit()
    await rm(app.home, { recursive: true, force: true, maxRetries: 5 })
  }
}
