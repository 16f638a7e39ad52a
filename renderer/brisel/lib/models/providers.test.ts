/*
 * Checks how the server's settings rows become the page's settings and its list of providers. The
 * first test sends raw rows through providerStatusFromSettings, which builds the list with
 * providerCatalog as its last step. The group after it calls providerCatalog directly, with
 * settings that already carry the page's names, so each rule of the list can be tried alone.
 */
import { describe, expect, test } from 'vitest'
import { providerCatalog, providerStatusFromSettings } from './providers'

test('the server’s rows become the page’s settings', () => {
  // The rows include a key that every plain object inherits and a null: neither may make the
  // reading throw.
  const settings = providerStatusFromSettings([
    { key: 'planning_provider', value: 'openai_compatible' },
    { key: 'planning_model', value: 'o3' },
    { key: 'anthropic_api_key', value: 'sk-secret', is_set: true, is_sensitive: true },
    { key: 'providers_json', value: '[{"type":"gemini","apiKey":"secret"}, 5]', is_set: true },
    { key: 'image_model', value: 'i', is_set: false },
    { key: 'max_tool_rounds', value: '80', default: 250, is_set: true },
    { key: 'auto_pin', value: 'False' },
    { key: 'constructor', value: 'x' },
    null,
  ])
  expect(settings).toMatchObject({
    planningProvider: 'openai-compatible',
    defaultModel: 'o3',
    anthropicApiKey: '***',
    maxToolRounds: '80',
    budgetDefaults: { maxToolRounds: '250' },
    autoPin: false,
  })
  // The image model has a value but is_set is false, so it must be missing altogether. The
  // recommended models must be missing too, not present as an empty list.
  for (const unsaid of ['imageModel', 'recommendedModels'])
    expect(settings).not.toHaveProperty(unsaid)
  // Gemini comes from the stored list, whose stray 5 is dropped; openai-compatible is added
  // because it plans, and anthropic because its key is stored.
  expect(settings.providers).toMatchObject([
    { type: 'gemini', apiKey: '***', isDefault: false },
    { type: 'openai-compatible', apiKey: '', isDefault: true },
    { type: 'anthropic', apiKey: '***' },
  ])
  // The whole result is searched, since a key could also survive deep inside an entry of the list.
  expect(JSON.stringify(settings)).not.toContain('secret')
  expect(providerStatusFromSettings(null).providers).toEqual([])
})

describe('the list of providers', () => {
  const KEY = '***'
  // Puts each entry on one line, such as "openai-compatible (localhost:1234) default", so order,
  // key and default are compared together.
  const list = (settings: object) =>
    providerCatalog({ ...settings }).map(
      ({ type, apiKey, isDefault, name }) =>
        `${type}${name ? ` (${name})` : ''}${apiKey}${isDefault ? ' default' : ''}`,
    )

  test.each([
    ['is empty at first', {}, []],
    [
      'knows the hosted gateway without an address',
      { planningProvider: 'openai-compatible', quorlApiKey: KEY, openaiApiKey: KEY },
      ['quorl-cloud*** default'],
    ],
    [
      'and another endpoint by its host',
      {
        planningProvider: 'openai-compatible',
        quorlApiKey: KEY,
        openaiBaseUrl: 'localhost:1234/v1',
      },
      ['openai-compatible (localhost:1234) default', 'quorl-cloud***'],
    ],
    [
      'lists a key that no role uses',
      { planningProvider: 'anthropic', openaiApiKey: KEY },
      ['anthropic default', 'openai***'],
    ],
    [
      'makes the first one the default',
      { providers: [{ type: 'gemini' }, { type: 'openai' }] },
      ['gemini default', 'openai'],
    ],
    [
      'has one default, the one that plans',
      { planningProvider: 'openai', providers: [{ type: 'gemini', isDefault: true }] },
      ['gemini', 'openai default'],
    ],
    [
      'takes no other provider’s key for one that was removed',
      { planningProvider: 'gemini', geminiApiKey: '', openaiApiKey: KEY },
      ['gemini default', 'openai***'],
    ],
    ['leaves out what it does not know', { planningProvider: 'odd' }, []],
  ])('%s', (_name, settings, expected) => {
    expect(list(settings)).toEqual(expected)
  })
})
