import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createQuit, type QuitWork } from './quit-drain'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp(given: Partial<QuitWork> = {}) {
  const log: string[] = []
  const did = (what: string) => async () => void log.push(what)
  const work: QuitWork = {
    stopWork: () => log.push('timers'),
    savePage: did('page'),
    updateMaintenanceIdle: did('maintenance'),
    stopServer: did('stop'),
    isServerStarting: () => false,
    forceReapServer: did('reap'),
    ...given,
  }
  return { log, quit: createQuit(work, did('end')) }
}

// The third request comes after the end and still gets the same promise, so no step runs twice.
test('a second request joins the first', async () => {
  const { log, quit } = setUp()
  await Promise.all([quit(), quit()])
  await quit()
  expect(log).toEqual(['timers', 'page', 'maintenance', 'stop', 'end'])
})

test('a server that cannot stop in time is reaped before the end', async () => {
  const { log, quit } = setUp({ stopServer: () => new Promise(() => {}) })
  const ended = quit()
  // The grace for a start counts towards the stop's ceiling: the reap falls between 11,400 and
  // 11,600 ms, not another 1500 ms later.
  await vi.advanceTimersByTimeAsync(11_400)
  expect(log).toEqual(['timers', 'page', 'maintenance'])
  await vi.advanceTimersByTimeAsync(200)
  await ended
  expect(log).toEqual(['timers', 'page', 'maintenance', 'reap', 'end'])
})

test('a start under way is not waited for', async () => {
  const { log, quit } = setUp({
    stopServer: () => new Promise(() => {}),
    isServerStarting: () => true,
  })
  const ended = quit()
  // With a start under way, the stop gets only its 1500 ms of grace before the reap.
  await vi.advanceTimersByTimeAsync(1600)
  await ended
  expect(log).toEqual(['timers', 'page', 'maintenance', 'reap', 'end'])
})

// The end follows whether the drain succeeds or fails.
test('a failing stop does not keep the app open', async () => {
  const { log, quit } = setUp({ stopServer: () => Promise.reject(new Error('gone')) })
  await quit()
  expect(log.at(-1)).toBe('end')
})
