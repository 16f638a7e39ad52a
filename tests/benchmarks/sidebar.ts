import { type Measured, withPage } from './tools/page'

const FRAME_MS = 16

type Times = Readonly<Record<'open' | 'rename' | 'stream', number>>

/** Two thousand tasks in the sidebar, beside fifty. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('sidebar-page', 'measure', async (view) => {
    const few: Times = await view.evaluate('measure(50)')
    const many: Times = await view.evaluate('measure(2000)')
    return (['open', 'rename', 'stream'] as const).map((what) => ({
      name: `${what} a task among 2,000, beyond among 50, of a frame`,
      ratio: (many[what] - few[what]) / FRAME_MS,
      atMost: 0.25,
    }))
  })
