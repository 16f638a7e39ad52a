// The page's client of the settings against the server that keeps them: what one writes the other reads.
import { expect, test, vi } from 'vitest'
import { startTestServer } from '../../local-server/testing'
import type * as SettingsApi from '../../renderer/brisel/api/settings'
import {
  SETTINGS_KEY_MAP,
  STORED_KEY,
  UNSENT_SETTINGS,
} from '../../renderer/brisel/lib/settings/settings-model'

const HOSTED_KEY = 'hosted-key-that-stays-here'

/** A value for each kind of setting that differs from every default. */
function sampleFor(name: string): unknown {
  if (name === 'providers') return [{ type: 'gemini', apiKey: 'secret', isDefault: false }]
  if (name === 'modelOverrides') return { planning: 'o3' }
  if (name.endsWith('Provider')) return 'openai-compatible'
  if (name.startsWith('max')) return name === 'maxTurnTokens' ? '800000' : '20'
  if (name === 'limitsEnabled' || name === 'showFigureSources') return false
  return name === 'showDots' ? true : `new ${name}`
}

test('every setting arrives as it was saved, and only once', async () => {
  const server = await startTestServer()
  const written: string[] = []
  const keyStore: string[] = []
  const realFetch = fetch
  vi.stubGlobal('fetch', (url: string, request: RequestInit = {}) => {
    if (request.method === 'PUT') written.push(JSON.stringify(request.body))
    // As the main process does for the page.
    const headers = new Headers(request.headers)
    headers.set('Authorization', `Bearer ${'b'.repeat(64)}`)
    return realFetch(url, { ...request, headers })
  })
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('location', { protocol: 'app:', origin: 'null' })
  vi.stubGlobal('vekkotron', {
    serverPort: Number(new URL(server.origin).port),
    verdileSetUserKey: async (key: string) => {
      keyStore.push(key)
      return { ok: true }
    },
  })
  const api: typeof SettingsApi = await import('../../renderer/brisel/api/settings')
  await api.fetchSettings()

  const names = Object.values(SETTINGS_KEY_MAP).filter((name) => !UNSENT_SETTINGS.has(name))
  const patch = Object.fromEntries(names.map((name) => [name, sampleFor(name)]))
  const { settings } = await api.updateSettings({ ...patch, quorlApiKey: HOSTED_KEY })
  for (const name of names) {
    if (name === 'quorlApiKey' || name === 'providers') continue
    const expected = name.endsWith('ApiKey') ? STORED_KEY : patch[name]
    expect.soft(settings?.[name], name).toEqual(expected)
  }
  expect(settings?.providers).toContainEqual(
    expect.objectContaining({ type: 'gemini', apiKey: STORED_KEY }),
  )
  expect(keyStore).toEqual([HOSTED_KEY])
  expect(written.join()).not.toContain(HOSTED_KEY)

  // Whether the agent asks is the one setting that every save repeats.
  written.length = 0
  await api.updateSettings({ ...settings, browserApproveSteps: true })
  expect(written).toEqual([JSON.stringify('{"values":{"browser_approve_steps":"true"}}')])
  vi.unstubAllGlobals()
})
