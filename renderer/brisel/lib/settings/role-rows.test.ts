/*
 * Checks which provider, model and effort a role shows, and what changes when somebody chooses a
 * model, edits a provider or removes one. Each test builds a whole settings record, then reads a
 * role from it or compares the patch that a change yields. Patches hold only what changes, so a
 * test that wants to see the effect spreads the patch over the settings and reads the role again.
 */
import { expect, test } from 'vitest'
import { PROVIDER_DEFAULTS, STORED_KEY, type SettingsRecord } from './settings-model'
import { changedProvider, newProviderEntry, removedProvider } from './provider-entries'
import { alignRoleProviders, chosenForRole, firstModelOf, roleRow } from './role-rows'

const withKey = (type: string) => ({ ...newProviderEntry(type), apiKey: STORED_KEY })

/**
 * By default only anthropic can answer, though openai has models listed too. Whatever is passed
 * replaces a field as a whole and is not merged into it. The empty third place in anthropic's pair
 * is there so that the router falls back to the second, 'mid'.
 */
const record = (more: Partial<SettingsRecord>): SettingsRecord => ({
  ...PROVIDER_DEFAULTS,
  providerStatus: {},
  providerStatusDetails: {},
  providerStatusReasons: {},
  budgetDefaults: {},
  providers: [withKey('anthropic')],
  recommendedModels: { anthropic: ['big', 'small'], openai: ['o'] },
  recommendedPair: { anthropic: ['big', 'mid', ''], openai: ['o', 'o', 'o'] },
  ...more,
})

// 'own-id' is not on offer but stays, as anthropic takes typed ids. In the last row openai has no
// key, so anthropic stands in and the saved 'o' gives way to 'mid', the proposal for code.
test.each([
  ['the stored model', { planningModel: 'own-id' }, 'planning', ['anthropic', 'own-id']],
  ['the proposal', {}, 'planning', ['anthropic', 'big']],
  ['the proposal for code where there is none', {}, 'router', ['anthropic', 'mid']],
  [
    'a stand-in’s proposal',
    { codingProvider: 'openai', codingModel: 'o' },
    'coding',
    ['anthropic', 'mid'],
  ],
] as const)('a role shows %s', (_what, more, role, expected) => {
  const settings = record({ planningProvider: 'anthropic', routerProvider: 'anthropic', ...more })
  const { provider, model } = roleRow(settings, role)
  expect([provider, model]).toEqual(expected)
})

test('the hosted service answers with what it offers alone', () => {
  const settings = record({
    providers: [withKey('quorl-cloud')],
    recommendedModels: { 'quorl-cloud': ['ruv'] },
    recommendedPair: { 'quorl-cloud': ['ruv', 'ruv', ''] },
    planningModel: 'retired',
  })
  // The hosted service takes no typed ids, so 'retired', which it does not offer, gives way to its
  // proposal.
  expect(roleRow(settings, 'planning')).toMatchObject({ model: 'ruv', allowsCustom: false })
})

test('who answers for the hosted models is shown in their place', () => {
  const own = { ...newProviderEntry('openai-compatible'), baseUrl: 'http://localhost:1/v1' }
  const settings = record({
    providers: [withKey('quorl-cloud'), own],
    recommendedModels: { 'quorl-cloud': ['ruv'], 'openai-compatible': ['small', 'large'] },
    recommendedPair: { 'openai-compatible': ['small', 'small', 'large'] },
    planningModel: 'ruv',
  })
  expect(roleRow(settings, 'planning').model).toBe('ruv')
  const { provider, model } = roleRow({ ...settings, hostedStandIn: own.type }, 'planning')
  expect([provider, model]).toEqual(['openai-compatible', 'small'])
})

test('a new model brings its own effort, and leaves the other roles alone', () => {
  const modelEfforts = { big: { efforts: ['low', 'high'], default: 'high' } }
  const settings = record({
    planningProvider: 'anthropic',
    planningReasoningEffort: 'low',
    modelEfforts,
    modelOverrides: { coding: { providerType: 'openai', model: 'o' } },
  })
  expect(roleRow(settings, 'planning').effort).toBe('low')
  // The patch empties the stored 'low', and an empty effort resolves to the default of the model,
  // 'high'. The override for coding is carried over, since the patch replaces the whole
  // modelOverrides object.
  const patch = chosenForRole(settings, 'planning', 'anthropic', 'big')
  expect(roleRow({ ...settings, ...patch }, 'planning').effort).toBe('high')
  expect(patch).toMatchObject({
    defaultModel: 'big',
    modelMode: 'custom',
    modelOverrides: { coding: { model: 'o' }, planning: { model: 'big' } },
  })
  // 'big' is both the proposal and the first on offer; switched off, it is passed over for
  // 'small'.
  expect(firstModelOf(record({ modelEnabled: { big: false } }), 'planning', 'anthropic')).toBe(
    'small',
  )
})

test('a role leaves a provider without a key, unless somebody chose it', () => {
  const settings = record({ planningProvider: 'openai', planningModel: 'o', codingProvider: 'x' })
  expect(alignRoleProviders(settings)).toMatchObject({
    planningProvider: 'anthropic',
    planningModel: null,
    defaultModel: null,
  })
  // A custom mode returns the very same object, which toBe checks by identity, even though openai
  // still has no key.
  const chosen = { ...settings, modelMode: 'custom' }
  expect(alignRoleProviders(chosen)).toBe(chosen)
})

test('removing a provider moves its roles and forgets its key', () => {
  const settings = record({
    planningProvider: 'anthropic',
    codingProvider: 'openai',
    modelOverrides: { coding: { model: 'o' } },
  })
  const patch = removedProvider(settings, 'anthropic')
  expect(patch).toMatchObject({ anthropicApiKey: '', planningProvider: 'quorl-cloud' })
  // The comparison is exact, so the override for coding has to be gone too, and not merely be
  // joined by the one for planning.
  expect(patch['modelOverrides']).toEqual({
    planning: { providerType: 'quorl-cloud', model: null },
  })
  expect(patch['providers']).toMatchObject([{ type: 'quorl-cloud' }])
  expect(removedProvider(settings, 'quorl-cloud')).toEqual({})
  expect(removedProvider(settings, 'openai-compatible')).toMatchObject({ openaiBaseUrl: '' })
})

test('a typed key goes to its own setting, and the mark of a stored one nowhere', () => {
  const settings = record({})
  expect(changedProvider(settings, 'anthropic', 'apiKey', 'k')).toMatchObject({
    anthropicApiKey: 'k',
  })
  // Writing the mark back would replace the real key with it. The patch may still hold other
  // fields, so only this one is ruled out.
  expect(changedProvider(settings, 'anthropic', 'apiKey', STORED_KEY)).not.toHaveProperty(
    'anthropicApiKey',
  )
  const server = record({ providers: [newProviderEntry('openai-compatible')] })
  expect(changedProvider(server, 'openai-compatible', 'baseUrl', 'http://a/v1')).toMatchObject({
    openaiBaseUrl: 'http://a/v1',
  })
})
