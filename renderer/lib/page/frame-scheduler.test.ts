import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFrameScheduler, nextPaint } from './frame-scheduler'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('draws once for many requests, and rests as long as a drawing took', () => {
  const render = vi.fn(() => vi.advanceTimersByTime(30))
  const frames = createFrameScheduler(render)
  for (let event = 0; event < 50; event += 1) frames.request()
  vi.advanceTimersByTime(16)
  expect(render).toHaveBeenCalledTimes(1)
  frames.request()
  vi.advanceTimersByTime(29)
  expect(render).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(17)
  expect(render).toHaveBeenCalledTimes(2)
})

test('draws the rest at once when asked, and nothing twice', () => {
  const render = vi.fn()
  const frames = createFrameScheduler(render)
  frames.flushPending()
  expect(render).not.toHaveBeenCalled()
  frames.request()
  frames.flushPending()
  vi.advanceTimersByTime(1000)
  expect(render).toHaveBeenCalledTimes(1)
})

test('goes on in a window that draws no frames', async () => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const render = vi.fn()
  createFrameScheduler(render).request()
  const painted = nextPaint()
  await vi.advanceTimersByTimeAsync(250)
  expect(render).toHaveBeenCalledTimes(1)
  await painted
})
