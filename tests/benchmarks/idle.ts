import { rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { startApp } from '../journeys/tools/app'
import { setUp } from '../journeys/tools/set-up-home'
import type { Measured } from './tools/page'
import { workOfChildren } from './tools/processes'

/** By then the App takes it that nobody is there. */
const AWAY_MS = 22_000
const WATCH_MS = 10_000

/** How much of a processor core all processes of the App take. */
async function shareOfCore(): Promise<number> {
  const before = workOfChildren()
  await wait(WATCH_MS)
  return (workOfChildren() - before) / WATCH_MS
}

/** What the App costs while it stands open all day. */
export async function run(): Promise<readonly Measured[]> {
  const size = { width: 1200, height: 800 }
  const app = await startApp({ size, env: { BRISEL_AGENT_SPEED: '0.2' } })
  try {
    await setUp(app)
    await wait(AWAY_MS)
    const idle = await shareOfCore()
    await app.type('/scenario long')
    await app.press('Enter')
    await wait(5000)
    const working = await shareOfCore()
    return [
      // A caret that blinks is most of it.
      { name: 'an idle App, of a processor core', ratio: idle, atMost: 0.15 },
      // Drawn without a graphics card.
      { name: 'an App whose agent works, of the same', ratio: working, atMost: 0.3 },
    ]
  } finally {
    await app.quit()
    await rm(app.home, { recursive: true, force: true, maxRetries: 5 })
  }
}
