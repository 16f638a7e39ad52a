/*
 * Checks the retry delays and the planned timer under fake timers, so that hours pass at once and
 * no test waits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createSchedule, retryDelay } from './refresh-schedule'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('tries come quickly at first, then ever less often', () => {
  const delays = (random: number) =>
    [0, 4, 5, 6, 7, 50].map((attempt) => retryDelay(attempt, () => random) / 1000)
  expect(delays(0)).toEqual([10, 10, 20, 40, 60, 60])
  // Attempt 5 grows to 20 s plus floor(0.9995 × 2000) = 1999 ms; attempt 7 would be 80 s, but is
  // capped at 60 with its jitter.
  expect(delays(0.9995)).toEqual([10, 10, 21.999, 41.999, 60, 60])
})

test('what is far off does not happen at once', () => {
  const act = vi.fn()
  // Sixty days exceed what setTimeout can hold, about 24.8 days.
  createSchedule(act).plan(60 * 24 * 3_600_000)
  vi.advanceTimersByTime(3_600_000)
  expect(act).not.toHaveBeenCalled()
})

test('what is held keeps its time, and happens once all have let go', () => {
  const act = vi.fn()
  const schedule = createSchedule(act)
  schedule.plan(1000)
  const [first, second] = [schedule.hold(), schedule.hold()]
  vi.advanceTimersByTime(5000)
  first()
  // Letting go twice counts once; otherwise the second hold would be lost.
  first()
  vi.advanceTimersByTime(5000)
  expect(act).not.toHaveBeenCalled()
  second()
  vi.advanceTimersByTime(0)
  expect(act).toHaveBeenCalledOnce()
  schedule.plan(1000)
  schedule.clear()
  schedule.hold()()
  vi.advanceTimersByTime(5000)
  expect(act).toHaveBeenCalledOnce()
})
