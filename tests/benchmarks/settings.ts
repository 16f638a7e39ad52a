/*
 * Runs measure() in the settings page and turns its times into two results: opening as a multiple
 * of the bare dialog, and a key as the extra time in frames of 16 ms, where 7 ms against 3 ms
 * gives 0.25.
 */
import { type Measured, withPage } from './tools/page'

const FRAME_MS = 16

interface Pair {
  readonly settings: number
  readonly bare: number
}

/** The settings beside a dialog that holds a single field. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('settings-page', 'measure', async (view) => {
    const { opening, key } = await view.evaluate<{ opening: Pair; key: Pair }>('measure()')
    return [
      {
        name: 'opening the settings, beside a bare dialog',
        ratio: opening.settings / opening.bare,
        atMost: 1.5,
      },
      {
        name: 'a key in a field of the settings, beyond in a bare dialog, of a frame',
        ratio: (key.settings - key.bare) / FRAME_MS,
        atMost: 0.25,
      },
    ]
  })
