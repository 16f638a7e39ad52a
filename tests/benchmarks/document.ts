import { type Measured, withPage } from './tools/page'

const FRAME_MS = 16

interface Costs {
  readonly open: number
  readonly plainOpen: number
  readonly keys: readonly number[]
  readonly plainKeys: readonly number[]
  readonly tick: number
}

const at95 = (times: readonly number[]): number =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? 0

/** A document of a thousand blocks, beside a bare page with the same markup. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('document-page', 'measure', async (view) => {
    const few: Costs = await view.evaluate('measure(10)')
    const many: Costs = await view.evaluate('measure(1000)')
    return [
      {
        name: 'a key in a document of 1,000 blocks, of a frame',
        ratio: at95(many.keys) / FRAME_MS,
        atMost: 1,
      },
      {
        name: 'a key there, beside one in a bare editable element',
        ratio: at95(many.keys) / at95(many.plainKeys),
        atMost: 2,
      },
      {
        name: 'opening it, beside a plain page with the same markup',
        ratio: many.open / many.plainOpen,
        atMost: 2,
      },
      {
        name: 'a change in it, beside one among 10 blocks',
        ratio: many.tick / few.tick,
        atMost: 1.5,
      },
    ]
  })
