/*
 * Checks with a fake clock that requests under one key are held back for two minutes, and that
 * each key has its own wait.
 */
import { expect, test, vi } from 'vitest'
import { warmUp } from './warm-up'

test('asks for a browser once in a while for each task', () => {
  vi.useFakeTimers()
  const provision = vi.fn(async () => Promise.reject(new Error('busy')))
  const askFor = (key: string, afterMs: number) => {
    vi.advanceTimersByTime(afterMs)
    warmUp(key, provision)
    return provision.mock.calls.length
  }
  // The last request for `a` comes exactly 120000 ms after its first, which is already late enough
  // to ask again.
  expect([askFor('a', 0), askFor('a', 30_000), askFor('b', 0), askFor('a', 90_000)]).toEqual([
    1, 1, 2, 3,
  ])
  vi.useRealTimers()
})
