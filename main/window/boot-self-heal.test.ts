import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LoadFailure } from '../../shell/types'
import { armOtaBootSelfHeal } from './boot-self-heal'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function arm() {
  const log: string[] = []
  const loaded = new Set<(url: string) => void>()
  const failed = new Set<(failure: LoadFailure) => void>()
  let drawn = false
  const view = {
    onLoaded: (listener: (url: string) => void) => {
      loaded.add(listener)
      return () => void loaded.delete(listener)
    },
    onFailed: (listener: (failure: LoadFailure) => void) => {
      failed.add(listener)
      return () => void failed.delete(listener)
    },
    evaluate: async <T>() => drawn as T,
    load: async () => {
      log.push('bundled')
      return { ok: true } as const
    },
  }
  void armOtaBootSelfHeal(view, () => {
    log.push('rolled back')
    return Promise.reject(new Error('full disk'))
  })
  return {
    log,
    load: () => loaded.forEach((listener) => listener('')),
    draw: () => void (drawn = true),
    fail: (code: number, isMainFrame: boolean) =>
      failed.forEach((listener) => listener({ code, isMainFrame, text: '', url: '' })),
  }
}

const HEALED = ['rolled back', 'bundled']

test('subframes and aborted loads leave it armed', async () => {
  const { log, fail } = arm()
  fail(-3, true)
  fail(-105, false)
  await vi.advanceTimersByTimeAsync(0)
  expect(log).toEqual([])
  fail(-105, true)
  fail(-105, true)
  await vi.advanceTimersByTimeAsync(0)
  expect(log).toEqual(HEALED)
})

test('a page that loads and draws just in time is kept', async () => {
  const { log, load, draw } = arm()
  await vi.advanceTimersByTimeAsync(14_000)
  load()
  await vi.advanceTimersByTimeAsync(14_000)
  draw()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(log).toEqual([])
})

test.each([
  ['hangs', false],
  ['loads and stays empty', true],
])('a page that %s is replaced', async (_what, loads) => {
  const { log, load } = arm()
  if (loads) load()
  await vi.advanceTimersByTimeAsync(16_000)
  expect(log).toEqual(HEALED)
})
