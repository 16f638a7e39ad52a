import { expect, onTestFinished, test, vi } from 'vitest'
import { tryApi } from '../../api/testing'
import { setLiveAppsEnabled } from '../../lib/feature-flags'
import { connectToasts } from '../store/toasts'

const trial = tryApi()

test('apps that are back are told of once, and only to somebody who looks', async () => {
  const acknowledged: string[] = []
  trial.answer(({ method, path }, response) => {
    if (method === 'POST') acknowledged.push(path)
    const notice = { id: 'n1', message: 'Your apps are back' }
    response.end(JSON.stringify({ scope: 'org', waiting: false, notice }))
  })
  const { watchLiveAppNotices } = await import('./live-app-notices')
  const told: unknown[] = []
  connectToasts({ add: ({ title }) => told.push(title), close: () => told.push('closed') })
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  setLiveAppsEnabled(true)
  const end = watchLiveAppNotices()
  onTestFinished(() => {
    end()
    setLiveAppsEnabled(false)
    visibility.mockRestore()
  })
  window.dispatchEvent(new Event('focus'))
  expect(told).toEqual([])
  visibility.mockReturnValue('visible')
  for (const _ of [1, 2]) {
    document.dispatchEvent(new Event('visibilitychange'))
    window.dispatchEvent(new Event('focus'))
    await vi.waitFor(() => expect(acknowledged).toHaveLength(1))
  }
  expect(told).toEqual(['Your apps are back'])
  expect(acknowledged[0]).toMatch(/availability\/n1\/ack$/)
})
