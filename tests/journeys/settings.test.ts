// The page's client of the settings against the server that keeps them: what one writes the other reads.
import { expect, test, vi } from 'vitest'
import { startTestServer } from '../../local-server/testing'
import type * as SettingsApi from '../../renderer/brisel/api/settings'
import {
  SETTINGS_KEY_MAP,
  UNSENT_SETTINGS,
} from '../../renderer/brisel/lib/settings/settings-model'
import {
  SETTINGS,
  STORED_KEY,
  isUsuallyOn,
  settingKeys,
  type SettingKey,
} from '../../shared/settings'

/**
 * The last checks look for this text: it has to reach the key store of the stubbed bridge and may
 * stand in no body that was sent to the server.
 */
const HOSTED_KEY = 'hosted-key-that-stays-here'

/** A value of its kind, and not the usual one. */
function sampleFor(key: SettingKey): unknown {
  // The list of providers needs entries of a shape of its own, so it is answered before the table,
  // which goes by kind alone.
  if (key === 'providers_json') return [{ type: 'gemini', apiKey: 'secret', isDefault: false }]
  // A value equal to the default would come back even if its save had been lost.
  const samples = {
    flag: !isUsuallyOn(key),
    json: { planning: 'o3' },
    number: '800000',
    provider: 'openai-compatible',
    secret: `new ${key}`,
    text: `new ${key}`,
  }
  return samples[SETTINGS[key].kind]
}

test('every setting arrives as it was saved, and only once', async () => {
  const server = await startTestServer()
  const written: string[] = []
  const keyStore: string[] = []
  const realFetch = fetch
  vi.stubGlobal('fetch', (url: string, request: RequestInit = {}) => {
    // The body is a string already, so this quotes it a second time. The last expectation wraps
    // its text in the same way.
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
  // Loaded only after the stubs, so that whatever the module reads from the globals while loading
  // is there. The import at the top is of types alone.
  const api: typeof SettingsApi = await import('../../renderer/brisel/api/settings')
  await api.fetchSettings()

  const keys = settingKeys().filter((key) => !UNSENT_SETTINGS.has(SETTINGS_KEY_MAP[key]))
  const patch = Object.fromEntries(keys.map((key) => [SETTINGS_KEY_MAP[key], sampleFor(key)]))
  const { settings } = await api.updateSettings({ ...patch, quorlApiKey: HOSTED_KEY })
  for (const name of Object.keys(patch)) {
    if (name === 'quorlApiKey' || name === 'providers') continue
    // Secrets never come back as they were sent: the reader gets the same placeholder for each.
    const expected = name.endsWith('ApiKey') ? STORED_KEY : patch[name]
    // A soft check goes on after a failure, so one run names every setting that got lost.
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
