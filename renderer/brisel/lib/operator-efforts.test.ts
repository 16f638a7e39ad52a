/*
 * Checks that the table in the page's meta tag counts only with the build setting on and with
 * every entry well formed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { operatorEfforts } from './operator-efforts'

afterEach(() => vi.unstubAllEnvs())

// In the second case "Very-high" belongs to another model, yet it empties the answers for m and
// for the default too.
test.each([
  ['on', { models: { m: ['low', 'high'] }, operatorDefault: ['low'] }, ['low', 'high'], ['low']],
  ['on', { models: { m: ['low'], n: ['Very-high'] }, operatorDefault: ['low'] }, [], []],
  ['off', { models: { m: ['low'] }, operatorDefault: ['low'] }, [], []],
])('with the setting %s the table %j offers %j', (setting, table, forModel, byDefault) => {
  vi.stubEnv('VITE_OPERATOR_EFFORTS', setting)
  const meta = document.createElement('meta')
  meta.name = 'brisel-model-efforts'
  meta.content = JSON.stringify(table)
  // Replaces the tag of the case before, which would otherwise be found first.
  document.head.replaceChildren(meta)
  expect(operatorEfforts('m')).toEqual(forModel)
  expect(operatorEfforts(null)).toEqual(byDefault)
  expect(operatorEfforts('unknown')).toEqual([])
})
