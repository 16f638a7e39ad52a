/*
 * Measures the sidebar page with 50 tasks, then with 2,000 in the same view, and reports for each
 * action what the added tasks cost in frames of 16 ms: 5 ms against 2 ms gives about 0.19.
 */
import { type Measured, withPage } from './tools/page'

const FRAME_MS = 16

const WHAT = {
  open: 'opening a task',
  rename: 'renaming a task',
  stream: 'a frame of an answer',
  type: 'typing',
  search: 'opening the search',
} as const

type Times = Readonly<Record<keyof typeof WHAT, number>>

/** Two thousand tasks in the sidebar, beside fifty. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('sidebar-page', 'measure', async (view) => {
    const few: Times = await view.evaluate('measure(50)')
    const many: Times = await view.evaluate('measure(2000)')
    return (Object.keys(WHAT) as (keyof Times)[]).map((what) => ({
      name: `${WHAT[what]} among 2,000 tasks, beyond among 50, of a frame`,
      ratio: (many[what] - few[what]) / FRAME_MS,
      atMost: 0.25,
    }))
  })
