// @vitest-environment jsdom
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import '../../renderer/lib/i18n/english'
import { writeTogether } from './tools/document-writers'

/** `BRISEL_RUNS=10000` takes some minutes. */
const RUNS = Number(process.env['BRISEL_RUNS'] ?? 150)
/**
 * To repeat one failing seed, set this to its number and BRISEL_RUNS to 1.
 */
const FIRST = Number(process.env['BRISEL_FIRST_RUN'] ?? 1)

beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())

test(`two writers and an agent end with the same document, and nothing typed is lost`, async () => {
  const faults: string[] = []
  for (let seed = FIRST; seed < FIRST + RUNS; seed += 1) {
    const run = writeTogether(seed)
    // The run is not awaited first: under fake timers, whatever it waits for on the clock comes
    // only as this call moves time on by two minutes.
    await vi.advanceTimersByTimeAsync(120_000)
    const { lost, isSame } = await run
    if (lost.length > 0 || !isSame)
      faults.push(`${seed}: ${isSame ? '' : 'differs '}${lost.join()}`)
  }
  expect(faults).toEqual([])
}, 3_600_000)
