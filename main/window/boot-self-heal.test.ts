import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LoadFailure } from '../../shell/types'
import { armOtaBootSelfHeal } from './boot-self-heal'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function arm() {
  const log: string[] = []
  const loaded = new Set<(url: string) => void>()
  const failed = new Set<(failure: LoadFailure) => void>()
  const view = {
    onLoaded: (listener: (url: string) => void) => {
      loaded.add(listener)
      return () => void loaded.delete(listener)
    },
    onFailed: (listener: (failure: LoadFailure) => void) => {
      failed.add(listener)
      return () => void failed.delete(listener)
    },
  }
  armOtaBootSelfHeal(
    view,
    () => {
      log.push('rolled back')
      return Promise.reject(new Error('full disk'))
    },
    () => log.push('bundled'),
  )
  const fail = (code: number, isMainFrame: boolean) =>
    failed.forEach((listener) => listener({ code, isMainFrame, text: '', url: '' }))
  return { log, load: () => loaded.forEach((listener) => listener('')), fail }
}

const HEALED = ['rolled back', 'bundled']

test('subframes and aborted loads leave it armed', () => {
  const { log, fail } = arm()
  fail(-3, true)
  fail(-105, false)
  expect(log).toEqual([])
  fail(-105, true)
  fail(-105, true)
  expect(log).toEqual(HEALED)
})

test('a page that loads just in time is kept', () => {
  const { log, load } = arm()
  vi.advanceTimersByTime(14_000)
  load()
  vi.advanceTimersByTime(10_000)
  expect(log).toEqual([])
})

test('a page that hangs is replaced', () => {
  const { log } = arm()
  vi.advanceTimersByTime(15_000)
  expect(log).toEqual(HEALED)
})
