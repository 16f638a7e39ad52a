import { rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { startApp, type JourneyApp } from '../journeys/tools/app'
import { setUp } from '../journeys/tools/set-up-home'
import { untilQuiet, workOf } from './tools/app-document'
import type { Measured } from './tools/page'
import { LONGEST_TASK_MS, longestAt95, valueAt, type Task } from './tools/tasks'

/** Until a picture is there, the browser waits for its next frame. */
const FRAME_MS = 16
const KEY_PAUSE_MS = 120

const FIELD = '.composer-frame textarea'
const PAINTED = 'new Promise((done) => requestAnimationFrame(() => setTimeout(done)))'
const IS_ANSWERING = `document.querySelector('[aria-label="Stop generation"]') !== null`
/** A finished answer leaves out what is off the screen. A growing one showed every line. */
const SHOW_ALL = `document.head.insertAdjacentHTML(
  'beforeend', '<style>* { content-visibility: visible !important }</style>')`

async function startTask(app: JourneyApp, message: string): Promise<void> {
  await app.press('Control+n')
  await app.see('Create slides')
  await app.see(`${FIELD}:focus`)
  await app.type(message)
  await app.press('Enter')
}

/** What a key waits for until its picture is there, in the time that the page's thread works. */
async function costOfKey(app: JourneyApp): Promise<number> {
  const before = await app.workedMs()
  await app.press('a')
  await app.evaluate(PAINTED)
  return (await app.workedMs()) - before
}

/** Nothing can look at the thread in the middle of a task: each look tells of one, or of several. */
async function watchTasks(app: JourneyApp): Promise<readonly Task[]> {
  const tasks: Task[] = []
  const end = Date.now() + KEY_PAUSE_MS
  let before = await app.workedMs()
  for (let at = Date.now(); at < end; at = Date.now()) {
    const now = await app.workedMs()
    tasks.push({ at, ms: now - before })
    before = now
  }
  return tasks
}

/** The finished answer in a page that has not shown it yet. */
async function costOfOpening(app: JourneyApp): Promise<number> {
  const open = async (title: string) => {
    await app.press('Control+n')
    await untilQuiet(app)
    await app.click(`[data-task-row][title="${title}"]`)
    await app.see('Week')
  }
  await app.reload()
  await app.see(FIELD)
  await app.evaluate(SHOW_ALL)
  await open('/scenario report again') // everything is loaded and warm
  return workOf(app, () => open('/scenario report'))
}

async function measure(app: JourneyApp): Promise<readonly Measured[]> {
  await setUp(app)
  await startTask(app, '/scenario hello')
  await app.see('Copy response')

  const streamed = await workOf(app, async () => {
    await startTask(app, '/scenario report')
    await app.see('Week')
    while (await app.evaluate<boolean>(IS_ANSWERING)) await wait(200)
  })
  await startTask(app, '/scenario report again')
  await app.see('Week')
  const keys: number[] = []
  const tasks: Task[] = []
  while (await app.evaluate<boolean>(IS_ANSWERING)) {
    keys.push(await costOfKey(app))
    tasks.push(...(await watchTasks(app)))
  }

  const openings = [await costOfOpening(app), await costOfOpening(app), await costOfOpening(app)]
  const once = valueAt(0.5, openings)
  return [
    {
      name: 'an answer as it streams in the App, beside opening it once',
      ratio: streamed / once,
      atMost: 3,
    },
    {
      name: 'a key to its picture meanwhile, of the time that a person feels',
      // The slowest keys waited for other programs. What the App lets them wait for is told below.
      ratio: (valueAt(0.5, keys) + FRAME_MS) / LONGEST_TASK_MS,
      atMost: 1,
    },
    {
      name: "the App's longest tasks meanwhile, of the same",
      ratio: longestAt95(tasks) / LONGEST_TASK_MS,
      atMost: 1,
    },
  ]
}

/** 3,000 lines with code and tables come in at 200 events a second, in the whole App. */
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
