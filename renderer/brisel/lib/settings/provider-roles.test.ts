/*
 * Checks how the provider and model of a role are read from settings, what replaces a missing or
 * outdated choice, and when the controls for them are shown.
 */
import { expect, test } from 'vitest'
import {
  classifyToggleState,
  imageModelOrDefault,
  showsTavikDecisions,
  modelSelectState,
  recommendedModelOptions,
  roleModel,
  roleModelOrDefault,
  roleProvider,
  showsRouterRole,
} from './provider-roles'

test('each role has its provider and model, or falls back on what there is', () => {
  expect(roleModel({ defaultModel: 'a' }, 'planning')).toBe('a')
  // `defaultModel` stands in for the planning model alone; the coding role stays empty.
  expect(roleModel({ defaultModel: 'a' }, 'coding')).toBe('')
  // A provider stored with an underscore is read back in the hyphenated form.
  expect(roleProvider({ codingProvider: 'openai_compatible' }, 'coding')).toBe('openai-compatible')
  expect(roleProvider({}, 'router')).toBe('quorl-cloud')
  expect(imageModelOrDefault('', { catalogDefault: 'i' })).toBe('i')
  expect(imageModelOrDefault(null)).toBe('gpt-image-2.6-flare')
  // A model without a label of its own is shown by its id, as 'o3' is.
  expect(recommendedModelOptions({ openai: ['a', 'o3'] }, 'openai', { a: 'A!' })).toEqual([
    { id: 'a', label: 'A!' },
    { id: 'o3', label: 'o3' },
  ])
})

// The third column is what the select holds, where '__stale__' and '__custom__' mark a saved model
// that is not among the options. The fourth is the model in effect: a stale 'x' gives way to the
// default 'd', a typed 'x' stays.
test.each([
  ['is offered', { saved: 'a', offered: ['a'], allowsCustom: false }, 'a', 'a'],
  ['is no longer offered', { saved: 'x', offered: ['a'], allowsCustom: false }, '__stale__', 'd'],
  ['was typed', { saved: 'x', offered: null, allowsCustom: true }, '__custom__', 'x'],
  ['was never chosen', { saved: '', offered: ['a'], allowsCustom: false }, '', ''],
])('a model that %s', (_name, model, selectValue, inEffect) => {
  expect(modelSelectState(model).selectValue).toBe(selectValue)
  expect(roleModelOrDefault(model, 'd')).toBe(inEffect)
  // With the third argument true, the default wins in each of these cases, even over a saved model
  // that is still offered.
  expect(roleModelOrDefault(model, 'd', true)).toBe('d')
})

test('who decides is offered only where it can be changed', () => {
  expect(showsRouterRole(null, null)).toBe(true)
  expect(showsRouterRole({ routerProvider: 'anthropic' }, {})).toBe(false)
  expect(showsRouterRole({ routerProvider: 'anthropic' }, { followsRouterPick: true })).toBe(true)
  expect(showsTavikDecisions({ mode: 'off' }, 'openai')).toBe(true)
  expect(showsTavikDecisions(null, 'quorl-cloud')).toBe(false)
  // The saved true does not show as checked while the toggle is unavailable.
  expect(classifyToggleState({ tavikClassifyEnabled: true }, 'openai')).toEqual({
    shown: true,
    available: false,
    checked: false,
  })
})
