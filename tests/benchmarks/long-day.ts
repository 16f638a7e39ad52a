import { rm } from 'node:fs/promises'
import { type JourneyApp, startApp } from '../journeys/tools/app'
import { setUp } from '../journeys/tools/set-up-home'
import type { Measured } from './tools/page'
import { memoryOfChildren } from './tools/processes'

/** By then the window has read all of its parts, and holds as much as it may of what was open. */
const MORNING = 80
const EVENING = 140

async function work(app: JourneyApp, from: number, to: number): Promise<number> {
  for (let task = from; task < to; task += 1) {
    await app.press('Control+n')
    await app.see('[placeholder^="Hi"]')
    await app.type(`/scenario report ${task}`)
    await app.press('Enter')
    await app.see('Copy response')
  }
  return app.heldBytes()
}

const COLOURS = 100
/** Somebody tries out a colour for their theme. The browser prepares a window's frame for each that it hears of. */
const DRAG_COLOUR = `(async () => {
  for (let red = 0; red < ${COLOURS}; red += 1) {
    document.body.style.backgroundColor = 'rgb(' + red + ', 20, 40)'
    await new Promise(requestAnimationFrame)
  }
})()`

/** Whether a window that stays open takes ever more memory. */
export async function run(): Promise<readonly Measured[]> {
  const app = await startApp({ env: { BRISEL_AGENT_SPEED: '400' } })
  try {
    await setUp(app)
    const morning = await work(app, 0, MORNING)
    const evening = await work(app, MORNING, EVENING)
    const before = memoryOfChildren()
    await app.evaluate(DRAG_COLOUR)
    const dragged = memoryOfChildren() - before
    return [
      {
        name: `memory after ${EVENING} long answers, of that after ${MORNING}`,
        ratio: evening / morning,
        atMost: 1.1,
      },
      { name: 'megabytes for each colour tried out', ratio: dragged / COLOURS, atMost: 0.6 },
    ]
  } finally {
    await app.quit()
    await rm(app.home, { recursive: true, force: true, maxRetries: 5 })
  }
}
