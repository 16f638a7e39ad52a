import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  pickRoleModelLines,
  replayModelSettings,
  syncModelSettings,
  syncProviderSettings,
} from './sync-settings'

let status = 200
const stored: string[] = []
beforeEach(() => {
  stored.length = 0
  status = 200
  vi.stubGlobal('fetch', async (url: string, { body }: { body: string }) => {
    stored.push(`${url.split('/settings/')[1]}=${JSON.parse(body).value}`)
    return new Response(null, { status })
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const HOSTED = [
  'VEKKO_QUORL_API_KEY=k',
  'VEKKO_OPENAI_BASE_URL=',
  'VEKKO_TERMS_CONSENT=true',
  'odd',
]

test.each([
  [
    'the hosted gateway by its name',
    [...HOSTED, 'VEKKO_PLANNING_PROVIDER=openai-compatible'],
    ['quorl_api_key=k', 'openai_base_url=', 'planning_provider=quorl_cloud'],
  ],
  [
    'another endpoint as what it is, and the last of equal lines',
    ['VEKKO_PLANNING_PROVIDER=anthropic', 'VEKKO_PLANNING_PROVIDER=openai-compatible'],
    ['planning_provider=openai_compatible'],
  ],
  ['a value with its equals signs', ['VEKKO_OPENAI_API_KEY=a=b='], ['openai_api_key=a=b=']],
])('the server gets %s', async (_name, lines, expected) => {
  expect(await syncProviderSettings(lines)).toBe(true)
  expect(stored).toEqual(expected)
})

test('a failure keeps no other setting back', async () => {
  status = 500
  expect(await syncProviderSettings(['VEKKO_QUORL_URL=a', 'VEKKO_OPENAI_API_KEY=b'])).toBe(false)
  expect(stored).toHaveLength(2)
})

test('a model that the server refuses is no failure, one that does not arrive is', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const lines = ['VEKKO_PLANNING_MODEL=o3', 'VEKKO_IMAGE_MODEL=', 'VEKKO_CODING_PROVIDER=openai']
  status = 422
  expect(await syncModelSettings(lines)).toBe(true)
  expect(stored).toEqual(['planning_model=o3'])
  expect(warn.mock.lastCall?.[0]).toContain('"setting_key":"planning_model"')
  status = 500
  expect(await syncModelSettings(lines)).toBe(false)
  expect(pickRoleModelLines(lines)).toEqual(['VEKKO_PLANNING_MODEL=o3'])
})

test('models are sent again, each time after a longer wait', async () => {
  vi.useFakeTimers()
  status = 503
  const startedAt = Date.now()
  const result = replayModelSettings(['VEKKO_CODING_MODEL=o3'])
  await vi.runAllTimersAsync()
  expect(await result).toBe(false)
  expect(stored).toHaveLength(3)
  expect(Date.now() - startedAt).toBe(1500)
})
