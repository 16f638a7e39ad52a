/*
 * Compares a long task with a plain page inside one browser page, by calling functions which that
 * page puts on window. Opening is timed in turns with the plain page, then the way up is searched
 * for blank screens, then answers are drawn in a short and a long task.
 */
import type { Page } from 'playwright-core'
import { type Measured, withPage } from './tools/page'

const ROUNDS = 5
const FRAME_MS = 16

/**
 * Sorts a copy. Of five values it takes the third, of none it gives 0.
 */
const median = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0

async function compare(view: Page): Promise<number> {
  const ours: number[] = []
  const plain: number[] = []
  // Runs six times, as the first round is dropped below.
  for (let round = 0; round <= ROUNDS; round += 1) {
    ours.push(await view.evaluate('openTask()'))
    plain.push(await view.evaluate('openPlain()'))
  }
  // The first round loads and warms up.
  return median(ours.slice(1)) / median(plain.slice(1))
}

/** What it takes to open a task of 500 exchanges, beside a page that just holds them. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('task-page', 'scrollUp', async (view) => {
    const ratio = await compare(view)
    const { blanks, screens } = await view.evaluate<{ blanks: number; screens: number }>(
      'scrollUp()',
    )
    const busy = (exchanges: number) => view.evaluate<number>(`answerIn(${exchanges})`)
    // Its result is dropped: it only warms up.
    await busy(2)
    // Awaited in order, short task first. With 2 ms and 6 ms, the difference of 4 is 0.25 of a
    // frame.
    const answering = [await busy(2), await busy(500)] as const
    return [
      { name: 'a long task, to its newest screen, beside a plain page', ratio, atMost: 2 },
      {
        name: `blank screens among ${screens} on the way to its beginning`,
        ratio: blanks,
        atMost: 0,
      },
      {
        name: 'drawing an answer in a long task, beyond in a short one, of a frame',
        ratio: (answering[1] - answering[0]) / FRAME_MS,
        atMost: 0.25,
      },
    ]
  })
