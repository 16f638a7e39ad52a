/*
 * Lets a fake page die at chosen moments under fake timers, and checks whether `reviveDeadPage`
 * loads it again by itself or asks the person first. `open` catches the listener given to
 * `onGone`, and `dieAfter` calls it once the time has moved on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { View } from '../../shell/types'
import { reviveDeadPage } from './page-life'

const PLACE = 'http://app.localhost/#/c/1'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/** A page that can only die, and a person who answers like this. */
function open(choice: string | null) {
  let die: Parameters<View['onGone']>[0] = () => {}
  const load = vi.fn<View['load']>(async () => ({ ok: true }))
  const askInPlace = vi.fn(async () => choice)
  const onGone: View['onGone'] = (listener) => {
    die = listener
    return () => {}
  }
  reviveDeadPage({ main: { url: PLACE, load, onGone }, askInPlace })
  const dieAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    die({ reason: 'crashed', exitCode: 5 })
    // Moves no time, but lets the pending promises run, so that the answer and the load it leads
    // to have happened.
    await vi.advanceTimersByTimeAsync(0)
  }
  return { load, askInPlace, dieAfter }
}

test('a page that dies now and then is loaded again where it was', async () => {
  const { load, askInPlace, dieAfter } = open(null)
  // Deaths at 1, 2, 62 and 63 seconds: any three in a row span 61 seconds, just over the limit of
  // 60.
  for (const ms of [1000, 1000, 60_000, 1000]) await dieAfter(ms)
  expect(load.mock.calls).toEqual([[PLACE], [PLACE], [PLACE], [PLACE]])
  expect(askInPlace).not.toHaveBeenCalled()
})

test.each([
  ['again', [[PLACE]]],
  ['home', [['http://app.localhost/']]],
  // It was loaded by other means meanwhile, such as the menu.
  [null, []],
])('one that dies at once each time waits for the person: %s', async (choice, loads) => {
  const { load, askInPlace, dieAfter } = open(choice)
  await dieAfter(1000)
  await dieAfter(1000)
  // The first two deaths loaded the page unasked. Only what follows the answer is compared.
  load.mockClear()
  await dieAfter(1000)
  expect(askInPlace).toHaveBeenCalledOnce()
  expect(load.mock.calls).toEqual(loads)
})
