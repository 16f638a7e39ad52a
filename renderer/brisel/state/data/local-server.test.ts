import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'

const server = { running: true, starting: false, lastStopIntentional: false }
const serverStart = vi.fn(() => {
  server.running = true
  return Promise.resolve({ running: true, port: 1 })
})

beforeEach(() => {
  vi.useFakeTimers()
  serverStart.mockClear()
  Object.assign(server, { running: true, lastStopIntentional: false })
  vi.stubGlobal('vekkotron', {
    isDesktop: true,
    serverInfo: () => Promise.resolve({ ...server, port: 1 }),
    serverDiagnostics: () => Promise.resolve(server),
    serverStart,
  })
})
/** The page learns as it loads whether it runs on a desktop. */
async function load() {
  vi.resetModules()
  const { isServerOnline } = await import('../store/server')
  const { watchServer } = await import('./local-server')
  onTestFinished(watchServer())
  return isServerOnline
}

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a server that ended by itself comes back, unless it cannot stay', async () => {
  const isServerOnline = await load()
  await vi.advanceTimersByTimeAsync(5000)
  expect(isServerOnline.get()).toBe(true)
  server.running = false
  await vi.advanceTimersByTimeAsync(5000)
  expect(serverStart).toHaveBeenCalledTimes(1)
  expect(isServerOnline.get()).toBe(true)
  server.running = false
  await vi.advanceTimersByTimeAsync(20_000)
  expect(serverStart).toHaveBeenCalledTimes(1)
  expect(isServerOnline.get()).toBe(false)
})

test('a server that people stopped stays off', async () => {
  await load()
  await vi.advanceTimersByTimeAsync(5000)
  Object.assign(server, { running: false, lastStopIntentional: true })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(serverStart).not.toHaveBeenCalled()
})
