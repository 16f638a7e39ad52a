/*
 * Measures a long code task in two places: the folding of events into a timeline runs right here,
 * while opening, reviewing and terminal output run in a page through functions it has put on its
 * window. Each figure is the best of its rounds, divided by its limit or by a yardstick taken on
 * the same machine. The rounds run one after another, so no measurement disturbs the next.
 */
import { addEvents, EMPTY_LOG } from '../../renderer/brisel/code/session/live/event-log'
import { EMPTY_TIMELINE, foldTimeline } from '../../renderer/brisel/code/session/timeline/fold'
import { codeEvents } from './tools/code-events'
import { type Measured, withPage } from './tools/page'

const EVENTS = 20_000
const ROUNDS = 20
const NEW_EVENTS = 200

function timeOf(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}

/** The quickest round says what the work costs: the slower ones were disturbed. */
const quickest = (rounds: number, work: () => number): number =>
  Math.min(...Array.from({ length: rounds }, work))

/**
 * Parsing the same events as JSON is the yardstick, which keeps the figure from hanging on the
 * speed of the machine: 30 ms of folding beside 20 ms of parsing is 1.5.
 */
function foldAll(): number {
  const lines = codeEvents(EVENTS).map((event) => JSON.stringify(event))
  const events = codeEvents(EVENTS)
  const parsing = quickest(ROUNDS, () => timeOf(() => lines.forEach((line) => JSON.parse(line))))
  return (
    quickest(ROUNDS, () => timeOf(() => foldTimeline(EMPTY_TIMELINE, 'task', events))) / parsing
  )
}

/** What one event costs that comes while the most events are kept, in milliseconds. */
function followOne(): number {
  // Makes 20,200 events: the first 20,000 fill the log in advance, and the last 200 are the new
  // ones.
  const events = codeEvents(EVENTS + NEW_EVENTS)
  const kept = addEvents(EMPTY_LOG, events.slice(0, EVENTS))
  return quickest(ROUNDS, () => {
    // Each round goes back to the full log and folds it anew before the clock starts, so only the
    // new events are timed.
    let log = kept
    let timeline = foldTimeline(EMPTY_TIMELINE, 'task', log.events)
    const ms = timeOf(() => {
      // Events are added one at a time, each with a fold of its own, as a batch would hide the
      // cost of a single one. The last timeline is handed back in, so the fold can go on from it.
      for (const event of events.slice(EVENTS)) {
        log = addEvents(log, [event])
        timeline = foldTimeline(timeline, 'task', log.events)
      }
    })
    // One event is too quick to time well, so the whole run is shared out: 40 ms for 200 events is
    // 0.2 ms each.
    return ms / NEW_EVENTS
  })
}

/** What a code task of 20,000 events asks of the page. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('code-page', 'openPatch', async (view) => {
    const times = async (call: string, rounds: number): Promise<number> => {
      // Starts above any time, so the first round always replaces it unless that round is Infinity
      // itself.
      let least = Infinity
      for (let round = 0; round < rounds; round += 1) {
        least = Math.min(least, await view.evaluate<number>(call))
      }
      return least
    }
    // The entries are worked out from top to bottom, each awaited before the next. Times come in
    // milliseconds, and the divisor is what makes the limit: 700 ms of a second is 0.7.
    return [
      { name: 'folding 20,000 events, beside parsing them', ratio: foldAll(), atMost: 2 },
      { name: 'a new event, in milliseconds', ratio: followOne(), atMost: 1 },
      {
        name: 'opening a code task of 20,000 events, in seconds',
        ratio: (await times('openTask()', 5)) / 1000,
        atMost: 1,
      },
      {
        name: 'the first screen of a patch of 5,000 lines, of 50 ms',
        ratio: (await times('openPatch()', 10)) / 50,
        atMost: 1,
      },
      {
        name: 'the list of 300 changed files, of 100 ms',
        ratio: (await times('review().then(({ list }) => list)', 10)) / 100,
        atMost: 1,
      },
      {
        name: 'one of them opened, of 100 ms',
        ratio: (await times('review().then(({ file }) => file)', 10)) / 100,
        atMost: 1,
      },
      {
        name: '50 MB of terminal output, beside the widget alone',
        ratio: await times('printMuch(50)', 2),
        atMost: 2,
      },
      {
        name: 'the end of 9 MB of earlier output, in seconds',
        ratio: (await times('comeBack()', 5)) / 1000,
        atMost: 1,
      },
    ]
  })
