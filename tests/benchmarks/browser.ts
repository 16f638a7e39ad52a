/*
 * Measures what it costs when an agent opens, clicks in and reads web pages, with a local site as
 * the target. Opening is timed by the clock beside a bare view that does the same without the
 * agent's interface. The other figures are differences between two readings of a meter that only
 * grows, such as the work of a page's thread. Each figure is the smallest of several rounds, as
 * disturbances only add to it.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { PageAnswer } from '../../shared/browser/page'
import type { View } from '../../shell/types'
import { pageWorldSource } from '../../main/browser/page-script'
import { openTestBrowser } from '../../main/browser/testing/test-browser'
import type { Measured } from './tools/page'

const ROUNDS = 7
/**
 * The source of the script that reads a page. The bare view runs it directly, as the counterpart
 * to include_page in the agent's step.
 */
const READ = pageWorldSource({ kind: 'snapshot', maxText: 3000, maxElements: 300 })

const pageOf = (links: number) =>
  `<title>Page</title>${Array.from({ length: links }, (_, at) => `<p>Bread number ${at} <a href="#${at}">Look at it</a>`).join('')}`

async function quickest(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return Math.min(...times)
}

/**
 * Answers with a running total in milliseconds, so only the difference between two readings means
 * something.
 */
type Meter = () => Promise<number>

/**
 * Unlike quickest, this leaves out the time spent waiting: a meter at 200 before and 260 after
 * gives 60, however long the work took by the clock.
 */
async function least(meter: Meter, work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const before = await meter()
    await work()
    times.push((await meter()) - before)
  }
  return Math.min(...times)
}

/** For how long a page's own thread has worked. */
async function threadOf(view: View): Promise<Meter> {
  const session = view.protocol()
  // With thread ticks, the durations count the time the thread really ran, not the time that
  // passed meanwhile.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    const { metrics } = (await session.send('Performance.getMetrics')) as {
      metrics: readonly { name: string; value: number }[]
    }
    // The metric comes in seconds, so 0.25 becomes 250 ms.
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
  }
}

/** For how long the bridge has worked, and all else in this process. */
function ownWork(): number {
  // Node gives both in microseconds: 3000 and 1000 make 4 ms.
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}

/** What the agent's way into a page costs, to the page alone. */
export async function run(): Promise<readonly Measured[]> {
  const site = createServer((request, response) => {
    response.setHeader('content-type', 'text/html')
    response.end(pageOf(request.url === '/large' ? 5000 : 200))
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  const { ask, trial, end } = await openTestBrowser()
  try {
    const partition = trial.shell.partition('bare', { persistent: false })
    // Has to be added before addView is replaced below, or it would be taken for the agent's tab.
    const bare = await trial.window.addView({ partition }, null)
    bare.park({ width: 900, height: 800 })
    // Keeps the real method, bound to its window. The replacement calls it, and would call itself
    // without this copy.
    const addView = trial.window.addView.bind(trial.window)
    const opens = new Promise<View>((resolve) => {
      trial.window.addView = async (...asked) => {
        const view = await addView(...asked)
        // Only the first view settles the promise. Tabs added later pass through here without any
        // effect on it.
        resolve(view)
        return view
      }
    })
    await ask('POST /sessions', { session_id: 's' })
    const tab = await opens
    const step = { action: 'navigate', url, include_page: true }
    const opened = await quickest(() => ask<PageAnswer>('POST /sessions/s/action', step))
    const floor = await quickest(async () => {
      await bare.load(url)
      await bare.evaluate(READ, 'isolated')
    })
    const inTab = await threadOf(tab)
    // A click costs the tab's thread as well as this process, so both meters are added up.
    const clicked = await least(
      async () => (await inTab()) + ownWork(),
      () => ask('POST /sessions/s/action', { action: 'click', element: 1 }),
    )
    await bare.load(`${url}/large`)
    const read = await least(await threadOf(bare), () => bare.evaluate(READ, 'isolated'))

    const inApp = await threadOf(trial.window.main)
    // The App's page does some work even when nothing happens. This second of rest is taken off
    // the one with ten tabs: 3.5 ms after 2 ms counts as 1.5.
    const before = await least(inApp, pause)
    for (let tab = 0; tab < 10; tab += 1) await ask('POST /sessions/s/tabs', { url })
    const beside = await least(inApp, pause)
    return [
      { name: 'a page opened by the agent, to a bare tab', ratio: opened / floor, atMost: 1.3 },
      {
        name: 'the work of a click, in 60 ms',
        ratio: clicked / 60,
        atMost: 1,
      },
      { name: 'a read of 5,000 links, in tenths of a second', ratio: read / 100, atMost: 1 },
      { name: 'ten tabs beside the app’s page, in ms a second', ratio: beside - before, atMost: 2 },
    ]
  } finally {
    await end()
    site.closeAllConnections()
    site.close()
  }
}

/**
 * Exactly one second, which is why the difference can be read as milliseconds a second.
 */
const pause = () => new Promise((resolve) => setTimeout(resolve, 1000))
