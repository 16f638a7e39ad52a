import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'

const server = { running: true, starting: false, port: 1, startedAt: 1 }

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('vekkotron', { isDesktop: true, serverInfo: () => Promise.resolve(server) })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('follows a server that falls, starts and is back', async () => {
  // The page learns as it loads whether it runs on a desktop.
  vi.resetModules()
  const { isServerOnline, onServerBack } = await import('../store/server')
  const { serverActivity, watchServer } = await import('./local-server')
  onTestFinished(watchServer())
  const seen = async (now: Partial<typeof server>) => {
    Object.assign(server, now)
    await vi.advanceTimersByTimeAsync(5000)
    return [isServerOnline.get(), serverActivity.get()]
  }
  expect(await seen({})).toEqual([true, null])
  expect(await seen({ running: false })).toEqual([false, null])
  expect(await seen({ starting: true })).toEqual([false, 'starting'])
  expect(await seen({ running: true, starting: false })).toEqual([true, null])
  const back = vi.fn()
  onTestFinished(onServerBack(back))
  // Another has taken its place while nobody looked.
  expect(await seen({ startedAt: 2 })).toEqual([true, null])
  expect(back).toHaveBeenCalledTimes(1)
})

test.each([
  ['a silent', () => Promise.reject(new TypeError('fetch failed')), ['stop', 'start']],
  ['an answering', async () => Response.json({ status: 'ok' }), ['start']],
])('who starts %s server gets one that answers', async (_which, fetch, steps) => {
  vi.resetModules()
  const asked: string[] = []
  const step = (name: string) => async () => {
    asked.push(name)
    return { running: name === 'start' }
  }
  const serverInfo = async () => ({ ...server, running: true })
  const desktop = { isDesktop: true, serverInfo, serverStart: step('start') }
  vi.stubGlobal('vekkotron', { ...desktop, serverStop: step('stop') })
  vi.stubGlobal('fetch', fetch)
  const { handleServerStart } = await import('./local-server')
  await handleServerStart()
  expect(asked).toEqual(steps)
})
