/*
 * Runs the settings store against a server that answers in memory, and checks what survives a new
 * window, a failing server and a damaged copy. The module is imported inside each test, because
 * resetting the modules before an import gives fresh stores, while localStorage keeps its copy as
 * it would between windows.
 */
import { expect, test, vi } from 'vitest'
import { tryApi } from '../../api/testing'
import { roleRow } from '../../lib/settings/role-rows'

const server = tryApi()

const MODELS = {
  recommendedModels: { anthropic: ['large', 'small'] },
  recommendedPair: { anthropic: ['large', 'small', 'small'] },
}

/** The server's settings, which a test changes as somebody elsewhere does. */
function serve(saved: Readonly<Record<string, string>>, knowsModels = true) {
  // Returned live, so what a DELETE removes here is also gone for the test that holds the map.
  const now = new Map(Object.entries(saved))
  server.answer(({ method, path }, response) => {
    // For a path that ends in `/settings/planning_model` this is `planning_model`; any other path
    // gives an empty key, which deletes nothing.
    const key = /\/settings\/(\w+_\w+)$/.exec(path)?.[1] ?? ''
    if (method === 'DELETE') now.delete(key)
    const rows = [...now].map(([name, value]) => ({ key: name, value, is_set: true }))
    const isAboutModels = path.includes('recommended-models')
    response.writeHead(isAboutModels && !knowsModels ? 503 : 200)
    response.end(JSON.stringify(isAboutModels ? MODELS : rows))
  })
  return now
}

test('a window begins with the settings as they were, and ends with those that the server has', async () => {
  const saved = serve({
    anthropic_api_key: '***',
    planning_provider: 'anthropic',
    planning_model: 'own-model',
    greeting: 'The ovens are warm',
  })
  const first = await import('./settings')
  await first.reloadSettings()
  expect(roleRow(first.settings.get(), 'planning').model).toBe('own-model')

  vi.resetModules()
  const again = await import('./settings')
  const { settings, settingsLoaded, reloadSettings, saveSettings } = again
  // Until it is known who is there, the copy may be somebody else's.
  expect(settings.get().greeting).not.toBe('The ovens are warm')
  again.recallSettings()
  expect(settings.get().greeting).toBe('The ovens are warm')
  server.answerJson({ detail: 'Starting' }, 503)
  await reloadSettings()
  // An offline answer changes only `configReady` and `configError`, so the recalled greeting stays
  // and nothing counts as loaded.
  expect(settings.get()).toMatchObject({ greeting: 'The ovens are warm', configReady: false })
  expect(settingsLoaded.get()).toBe(false)

  // A saved setting that the server no longer lists must vanish, though the recalled copy still
  // had it.
  serve(Object.fromEntries([...saved].filter(([key]) => key !== 'greeting')))
  await reloadSettings()
  expect(settingsLoaded.get()).toBe(true)
  expect(settings.get().greeting).not.toBe('The ovens are warm')
  // Null clears the person's own choice, so the role falls back from `own-model` to the
  // recommended `large`.
  await saveSettings({ planningModel: null, defaultModel: null })
  expect(roleRow(settings.get(), 'planning').model).toBe('large')
})

test('one failed request leaves the known models', async () => {
  const { settings, reloadSettings } = await import('./settings')
  const saved = { anthropic_api_key: '***', planning_provider: 'anthropic' }
  // The order matters: the first round fills the store, and the second, with a 503 for the models
  // alone, must not empty it.
  for (const knowsModels of [true, false]) {
    serve(saved, knowsModels)
    await reloadSettings()
    expect(settings.get().recommendedModels).toMatchObject(MODELS.recommendedModels)
  }
})

test('a damaged copy of the settings is no reason not to begin', async () => {
  // `providers` should be a list and `recommendedModels` a record. Both are of the wrong kind and
  // give way to the standards, while the greeting is kept.
  const cached = { greeting: 'Moin', providers: 'none', recommendedModels: [] }
  localStorage.setItem('vekko.settingsCache', JSON.stringify(cached))
  vi.resetModules()
  const { settings, recallSettings } = await import('./settings')
  recallSettings()
  expect(settings.get()).toMatchObject({ greeting: 'Moin', providers: [], recommendedModels: {} })
})
