/*
 * Checks how models are named, ordered, grouped and offered, how a catalogue takes in a server's
 * answer, and how efforts and refreshes behave. Most tests hand small plain objects to a function
 * and compare what comes back, so they need no setup and share no state. Expected texts are the
 * English ones from the translator. The refresh tests replace the clock before each test and
 * restore it afterwards, and there the order of asking, advancing the time and checking is what is
 * being tested.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { deepEqualJson } from '../../../../shared/deep-equal'
import { createCatalogRefresh, patchChangesNothing } from './catalog-refresh'
import type { RefreshScope } from './catalog-refresh'
import {
  effortLevelOptions,
  effortOptionsFor,
  effortOptionsWithDefault,
  effortOptionsWithModelDefault,
  reasoningLevelLabel,
  resolveEffort,
} from './efforts'
import { mergeModelCatalog } from './model-catalog'
import {
  groupModelRows,
  latestFamilyHeads,
  modelDisplayName,
  modelFamilyOrder,
  modelMakerOf,
} from './model-names'
import { buildModelOptions, modelRowRestriction, routerSubtitle } from './model-options'

describe('a model', () => {
  // The pairs cover the edges of the naming rules. Eight digits at the end are dropped as a date,
  // while the four in "mistral-large-2411" are too few and stay. Makers without a rule of their
  // own keep the lower case of the id.
  test.each([
    ['claude-sonnet-4-5', 'Claude Sonnet 4.5'],
    ['claude-opus-4-1-20250805', 'Claude Opus 4.1'],
    ['gpt-5', 'GPT-5'],
    ['gpt-4o-mini', 'GPT-4o Mini'],
    ['gpt-oss-120b', 'GPT Oss 120b'],
    ['gemini-2.5-pro', 'Gemini 2.5 Pro'],
    ['mistral-large-2411', 'mistral Large 2411'],
    ['kimi-k2', 'kimi K2'],
    ['o3', 'o3'],
    ['', ''],
  ])('%s is called %s', (id, name) => {
    expect(modelDisplayName(id)).toBe(name)
  })

  test('stands with its family, and in the group of its maker', () => {
    // a2 is a proper head because it names itself. x and y name each other, so neither leads.
    const families = { a1: 'a2', a2: 'a2', x: 'y', y: 'x' }
    // b comes before a1 because a1 waits for a2. The circle of x and y is left over from the first
    // pass and is added at the end in list order.
    expect(modelFamilyOrder(['a1', 'b', 'a2', 'x', 'y'], families)).toEqual([
      'b',
      'a2',
      'a1',
      'x',
      'y',
    ])
    expect([...latestFamilyHeads(['a1', 'b', 'a2', 'x', 'y'], families)]).toEqual(['a2'])

    // The label is empty, so the group has to come from the id or the provider.
    const row = (value: string, provider?: string) => ({ value, label: '', provider })
    // Each row reaches its group by another way: "my-claude" by its provider against its name,
    // "verdile_ruv" by the house rule against its provider, and "solo3" by matching no maker. The
    // null must vanish without a trace.
    const rows = [
      row('o3'),
      row('my-claude', 'openai'),
      null,
      row('glm-5'),
      row('grok-4'),
      row('verdile_ruv', 'openai'),
      row('solo3'),
    ]
    expect(
      groupModelRows(rows).map(({ key, items }) => [key, ...items.map(({ value }) => value)]),
    ).toEqual([
      ['verdile', 'verdile_ruv'],
      ['openai', 'o3', 'my-claude'],
      ['open-weight', 'glm-5'],
      ['other', 'grok-4', 'solo3'],
    ])
    // The slash has to count as a gap between words, and the number after qwen must not hinder the
    // match.
    expect(modelMakerOf('fireworks/qwen3', 'Q').key).toBe('alibaba')
  })

  test.each([
    [undefined, { locked: true, tag: 'Needs credits' }],
    ['model_not_in_tier', { tierLocked: true, requiredTier: 'pro', tag: 'Needs Pro' }],
    ['model_restricted', { restricted: true, tag: 'Restricted' }],
    ['budget_exceeded', { budgetReached: true, tag: 'Budget reached' }],
  ] as const)('that is switched off says why: %s', (reason, expected) => {
    // The first case passes no map of reasons at all, which must read the same as a map without
    // this model.
    const reasons = reason ? { m: reason } : null
    // The plan is given in all cases, but matters just for model_not_in_tier. The match checks the
    // listed fields and lets others be.
    expect(modelRowRestriction({ m: false }, reasons, 'm', { m: 'pro' })).toMatchObject(expected)
    expect(modelRowRestriction({ m: true }, reasons, 'm')).toEqual({})
  })

  test('that a free plan covers can still need an upgrade', () => {
    const row = modelRowRestriction({ m: false }, { m: 'model_not_in_tier' }, 'm', { m: 'free' })
    // The key itself must be missing, not merely undefined.
    expect(row).not.toHaveProperty('requiredTier')
    expect(row.tag).toBe('Needs upgrade')
  })
})

test('a role offers its models, the saved one that is gone, and any other', () => {
  // a1 and a2 are given in the wrong order on purpose, and a2 has no label, so the rows show both
  // the sorting by family and the name made from the id.
  const options = buildModelOptions({
    savedId: 'latest:gpt-4',
    ids: ['a1', 'a2'],
    allowCustom: true,
    showStale: true,
    modelFamilies: { a1: 'a2', a2: 'a2' },
    modelLabels: { a1: 'One' },
  })
  expect(options.map(({ value, label, note }) => [value, label, note])).toEqual([
    ['__stale__', 'GPT-4 (legacy — re-select a model)', undefined],
    ['a2', 'a2', 'latest'],
    ['a1', 'One', undefined],
    ['__custom__', 'Other…', undefined],
  ])
})

// The picker is set to openai in all cases. That is why the gate on gemini names its provider and
// the one on openai does not.
test.each([
  [null, 'fast respond-or-delegate gating'],
  [{ model: 'o3', followsRouterPick: true }, 'pick your fastest model here'],
  [{ model: 'o3', provider: 'gemini' }, 'runs on o3 (Gemini), not on this pick'],
  [{ model: 'o3', provider: 'openai' }, 'runs on o3, not on this pick'],
  [{ followsRouterPick: true }, 'off until a model is picked here'],
  [{}, 'no model is available for it'],
])('the router says what it is for: %j', (gate, text) => {
  expect(routerSubtitle(gate, 'openai', { gemini: 'Gemini' })).toContain(text)
})

describe('the catalogue after an answer', () => {
  // Typed loosely so that a case can give just the fields it is about, even ones that do not fit
  // the catalogue.
  const merge = (current: object, answer: unknown, keepOrder = false) =>
    mergeModelCatalog(current, answer, { keepOrder })

  // Each case gives a name, the catalogue so far, the answer, whether to keep the order, and the
  // fields to expect. In the second, a and b keep their places, x is no longer offered and goes,
  // and c is new and comes last: a, b, c.
  test.each([
    [
      'takes the answer’s order',
      { recommendedModels: { p: ['a', 'b'] } },
      { recommendedModels: { p: ['c', 'b', 'a'] } },
      false,
      { recommendedModels: { p: ['c', 'b', 'a'] } },
    ],
    [
      'or keeps the one on screen',
      { recommendedModels: { p: ['a', 'x', 'b'] } },
      { recommendedModels: { p: ['c', 'b', 'a'] } },
      true,
      { recommendedModels: { p: ['a', 'b', 'c'] } },
    ],
    [
      'keeps what the answer does not tell',
      { recommendedModels: { p: ['a'] }, modelLabels: { a: 'A' } },
      { recommendedModels: { p: [] }, modelLabels: {} },
      false,
      { recommendedModels: { p: ['a'] }, modelLabels: { a: 'A' } },
    ],
    [
      'lists no image model for the chat',
      {},
      { recommendedModels: { p: ['a', 'i'] }, imageModels: ['i', ''] },
      false,
      { recommendedModels: { p: ['a'] }, imageModels: ['i'] },
    ],
    [
      'keeps the image models of a server that has none at hand',
      { imageModels: ['i'], imageModelDefault: 'i' },
      { imageModels: [] },
      false,
      { imageModels: ['i'], imageModelDefault: 'i' },
    ],
    [
      'but not against the hosted list',
      { imageModels: ['i'], imageModelDefault: 'i' },
      { imageModels: [], recommendedModels: { 'quorl-cloud': ['a'] } },
      false,
      { imageModels: [], imageModelDefault: '' },
    ],
    [
      'is stored only by word of the hosted list',
      { quorlCatalog: 'live' },
      { quorlCatalog: 'stored' },
      false,
      { quorlCatalog: 'live' },
    ],
    [
      'and live again',
      { quorlCatalog: 'stored' },
      { quorlCatalog: 'live', recommendedModels: { 'quorl-cloud': ['a'] } },
      false,
      { quorlCatalog: 'live' },
    ],
    [
      'changes reasons with the switches',
      { modelDisabledReasons: { a: 'wallet_empty' } },
      { modelDisabledReasons: { b: 'budget_exceeded' } },
      false,
      { modelDisabledReasons: { a: 'wallet_empty' } },
    ],
    [
      'and drops those it does not know',
      { modelDisabledReasons: { a: 'wallet_empty' } },
      {
        modelEnabled: { b: false, c: false },
        modelDisabledReasons: { b: 'budget_exceeded', c: 'odd' },
      },
      false,
      { modelDisabledReasons: { b: 'budget_exceeded' } },
    ],
  ])('%s', (_name, current, answer, keepOrder, expected) => {
    // The merge returns a whole catalogue, so just the fields of the case are compared. Lists must
    // still agree in length and order.
    expect(merge(current, answer, keepOrder)).toMatchObject(expected)
  })

  test('is none without one', () => {
    expect(merge({}, null)).toBeNull()
    // A list is no answer either, although JavaScript calls it an object.
    expect(merge({}, [])).toBeNull()
  })
})

test('efforts are those that the model knows', () => {
  // "turbo" is no mistake: a level that the model brings itself is taken over and gets a label
  // made from its name.
  const options = effortOptionsFor('m', { m: { efforts: ['low', 'turbo'], default: 'low' } })
  expect(options).toEqual({ levels: ['low', 'turbo'], modelDefault: 'low' })
  expect(effortOptionsFor('m', { m: { efforts: [] } })).toBeNull()
  // "max" is not among the model's levels, so the second choice is taken, then the model's
  // default. Without options there is nothing to resolve to.
  expect(resolveEffort('max', 'turbo', options)).toBe('turbo')
  expect(resolveEffort('max', null, options)).toBe('low')
  expect(resolveEffort('max', null, null)).toBeNull()
  expect(reasoningLevelLabel('turbo')).toBe('Turbo')
  // Narrows the type for the calls below. A null would already have failed the comparison above.
  if (!options) return
  expect(effortLevelOptions(options, 'turbo')).toEqual([
    { value: 'low', label: 'Low', triggerLabel: 'Low effort', description: 'Model default' },
    {
      value: 'turbo',
      label: 'Turbo',
      triggerLabel: 'Turbo effort',
      description: 'Project default',
    },
  ])
  expect(effortOptionsWithDefault(['low']).map(({ label }) => label)).toEqual(['Default', 'Low'])
  expect(effortOptionsWithModelDefault(options)[0]).toMatchObject({ description: 'Low' })
})

describe('reading the list anew', () => {
  beforeEach(() => void vi.useFakeTimers())
  // Without this, tests that run later would wait on a clock that nobody moves.
  afterEach(() => void vi.useRealTimers())

  test('happens once in five seconds, for all that was asked', async () => {
    const fetch = vi.fn(async (scope: RefreshScope) => ({ scope }))
    const { refresh, cancel } = createCatalogRefresh({ fetch, apply: () => {} })
    // The first request goes out at once. The two that follow fall into the waiting time and
    // become one, which takes the wider scope "all" although "quorl" was asked last.
    await refresh('quorl')
    await refresh('all')
    await refresh('quorl')
    expect(fetch.mock.calls).toEqual([['quorl']])
    await vi.advanceTimersByTimeAsync(5000)
    expect(fetch.mock.calls).toEqual([['quorl'], ['all']])
    // This request comes within the wait after the second fetch, so it is merely planned.
    // Cancelling drops it, and ten more seconds bring no third call.
    await refresh()
    cancel()
    await vi.advanceTimersByTimeAsync(10_000)
    expect(fetch).toHaveBeenCalledTimes(2)
  })

  test('applies no answer that came too late, and none that failed', async () => {
    // Each answer is its own delay in milliseconds, which makes it plain in the result which
    // request was applied.
    const answers = [3000, 100, 0].map(
      (ms) => () => new Promise<number>((done) => setTimeout(done, ms, ms)),
    )
    // Once the three answers are used up, shift gives undefined and the request fails as if
    // offline.
    const fetch = async () => answers.shift()?.() ?? Promise.reject(new Error('offline'))
    const applied: number[] = []
    const apply = (answer: number) => applied.push(answer)
    const { refresh } = createCatalogRefresh({ fetch, apply, interval: 1000 })
    // There are more rounds than answers, so the queue can run out. The call is not awaited, since
    // its answer may depend on the clock that moves in the next line.
    for (let count = 0; count < 5; count += 1) {
      void refresh()
      await vi.advanceTimersByTimeAsync(1000)
    }
    // The answer that takes 3000 ms is overtaken by a later request that needs 100 ms, so it must
    // not replace the newer one when it arrives.
    expect(applied).toEqual([100])
  })

  test('changes nothing when nothing changed', () => {
    expect(deepEqualJson({ a: [1, { b: null }] }, { a: [1, { b: null }] })).toBe(true)
    // Both are empty and have no keys to compare, so the kind of value has to tell them apart.
    expect(deepEqualJson([], {})).toBe(false)
    // Each side has one key holding undefined. Comparing the number of keys and the values alone
    // would call them equal.
    expect(deepEqualJson({ a: undefined }, { b: undefined })).toBe(false)
    // Just the fields named in the patch are compared, so b plays no part, and the list is
    // compared by content, as it is another array.
    expect(patchChangesNothing({ a: [1], b: 2 }, { a: [1] })).toBe(true)
    expect(patchChangesNothing({ a: [1], b: 2 }, { a: [1, 2] })).toBe(false)
  })
})
