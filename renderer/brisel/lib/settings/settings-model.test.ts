/*
 * Checks what a save sends to the server and what is remembered of it, how limits are kept in
 * range and shown, and how the policy for approving browser steps is shared. The first two parts
 * call functions on plain values. The browser steps keep their policy and saver between calls, so
 * the order of the calls in those tests matters.
 */
import { describe, expect, test, vi } from 'vitest'
import {
  applyBrowserStepsSettings,
  approvalsOffAt,
  getBrowserStepsPolicy,
  heldAfterApprovalsOff,
  registerBrowserStepsSaver,
  saveBrowserApproveSteps,
  subscribeBrowserStepsPolicy,
} from './browser-steps'
import {
  LIMIT_SPECS,
  clampLimit,
  limitFromDisplay,
  limitSpecWithDefault,
  limitToDisplay,
  normalizeLimits,
  restoreLimitValue,
} from './limits'
import { diffSettingsPatch, redactCommittedPatch } from './settings-model'

/**
 * Stands for what the server last sent: the key is masked, the limit is text, and there is no
 * maxContinuations, which one of the rows relies on.
 */
const LOADED = {
  anthropicApiKey: '***',
  planningProvider: 'anthropic',
  maxToolRounds: '250',
  limitsEnabled: true,
  modelOverrides: { a: 1 },
  browserApproveSteps: true,
  greeting: 'true',
}

// Expected names are in snake case and the values are text. Values that equal the loaded ones are
// left out, objects by content and limits regardless of type. The approval switch is the
// exception: it is written even when it is already true.
test.each([
  ['a key that is only shown', { anthropicApiKey: '***' }, {}],
  ['a removed key', { anthropicApiKey: '' }, { anthropic_api_key: '' }],
  ['a provider', { planningProvider: 'quorl-cloud' }, { planning_provider: 'quorl_cloud' }],
  [
    'a limit, with its switch',
    { maxToolRounds: 120 },
    { max_tool_rounds: '120', limits_enabled: 'true' },
  ],
  ['the same limit as a number', { maxToolRounds: 250 }, {}],
  ['a limit that the server lacks', { maxContinuations: 3 }, {}],
  [
    'the question for approvals, always',
    { browserApproveSteps: true, browserApproveStepsOffAt: 5 },
    { browser_approve_steps: 'true' },
  ],
  [
    'what follows from settings',
    { defaultModel: 'a', configReady: true, recommendedModels: {} },
    {},
  ],
  ['the same object', { modelOverrides: { a: 1 } }, {}],
  ['another object', { modelOverrides: { a: 2 } }, { model_overrides: '{"a":2}' }],
  ['nothing and null', { tone: undefined, greeting: null }, {}],
])('a save writes %s', (_name, patch, expected) => {
  expect(diffSettingsPatch(patch, LOADED)).toEqual(expected)
})

test('what was saved is remembered without its secrets', () => {
  const patch = {
    openaiApiKey: 'sk-1',
    geminiApiKey: '',
    planningModel: 'o3',
    tone: 'dry',
    providers: [{ type: 'openai', apiKey: 'sk-1' }],
  }
  // Only fields whose stored name is in this list are remembered, so 'tone' drops out and 'odd'
  // adds nothing. A removed key stays empty instead of masked, or it would look as if one were
  // still stored.
  const keys = ['openai_api_key', 'gemini_api_key', 'planning_model', 'providers_json', 'odd']
  expect(redactCommittedPatch(patch, keys)).toEqual({
    openaiApiKey: '***',
    geminiApiKey: '',
    planningModel: 'o3',
    defaultModel: 'o3',
    providers: [{ type: 'openai', apiKey: '***' }],
  })
})

test('limits stay within their bounds, and come back when they are wanted again', () => {
  const { maxToolRounds: rounds, maxContinuations: continuations, maxTurnTokens } = LIMIT_SPECS
  // Text that is no number, blanks included, falls back to '10'; 3.6 is rounded to 4, and 99 is
  // cut to the upper bound of 25.
  expect(['abc', '3.6', ' ', 99].map((value) => clampLimit(value, continuations))).toEqual([
    '10',
    '4',
    '10',
    '25',
  ])
  // This limit is shown in millions, so '0.75' is stored as 750000. A comma works as the decimal
  // mark, and an empty field stays empty instead of becoming zero.
  expect(limitToDisplay('25000000', maxTurnTokens)).toBe('25')
  expect(limitFromDisplay('0.75', maxTurnTokens)).toBe('750000')
  expect(limitFromDisplay('1.1', maxTurnTokens)).toBe('1100000')
  expect(limitFromDisplay('0,75', maxTurnTokens)).toBe('750000')
  expect(limitFromDisplay('', maxTurnTokens)).toBe('')
  expect(restoreLimitValue('500', '80', rounds)).toBe('80')
  expect(restoreLimitValue('', null, rounds)).toBe('250')
  // Even where the server's default is '500', the upper bound for rounds, the value that comes
  // back is '250'.
  const unlimited = limitSpecWithDefault('maxToolRounds', { maxToolRounds: '500' })
  expect(restoreLimitValue(null, null, unlimited)).toBe('250')
  // A limit that cannot be read is left out here, whereas clampLimit would give a fallback; fields
  // that are no limits pass through unchanged.
  expect(normalizeLimits({ maxToolRounds: 900, maxContinuations: 'x', tone: 'dry' })).toEqual({
    maxToolRounds: '500',
    tone: 'dry',
  })
})

describe('the agent’s steps in the browser', () => {
  test('screens hear of a change, and of nothing else', () => {
    const heard = vi.fn()
    const stop = subscribeBrowserStepsPolicy(heard)
    // This call leaves the policy as it was, so nobody is told. The next one changes it, and that
    // is the single call heard.
    applyBrowserStepsSettings({ browserApproveSteps: true })
    applyBrowserStepsSettings({ browserApproveSteps: false, browserApproveStepsOffAt: '1700' })
    expect(heard.mock.calls).toEqual([
      [{ askToApprove: false, onlyWhenNeeded: true, approvalsOffAtMs: 1700 }],
    ])
    stop()
    // Settings without the switch mean that asking is on again, though the screen that stopped
    // listening no longer hears of it.
    applyBrowserStepsSettings({})
    expect(heard).toHaveBeenCalledTimes(1)
    expect(getBrowserStepsPolicy().askToApprove).toBe(true)
  })

  test('a choice is saved by whoever holds the settings', async () => {
    expect(await saveBrowserApproveSteps(false)).toBe(false)
    // A saver that rejects leads to false and not to an error, the same answer as when there is no
    // saver.
    const stop = registerBrowserStepsSaver(() => Promise.reject(new Error('offline')))
    expect(await saveBrowserApproveSteps(false)).toBe(false)
    const save = vi.fn()
    registerBrowserStepsSaver(save)
    // Stopping the first saver after a second has taken its place must not remove the second, so
    // the next save still reaches it.
    stop()
    expect(await saveBrowserApproveSteps(false)).toBe(true)
    expect(save).toHaveBeenCalledWith({ browserApproveSteps: false })
  })

  test('a step that was held after asking had ended needs no answer', () => {
    // A blank time has to read as none; plain number conversion would turn it into 0, and every
    // later step would count as held after asking had ended.
    expect(approvalsOffAt({ browserApproveStepsOffAt: ' ' })).toBeNull()
    expect(heldAfterApprovalsOff(2, 1)).toBe(true)
    // A step held at the very moment when asking ended still needs its answer: only a later time
    // counts.
    expect(heldAfterApprovalsOff(1, 1)).toBe(false)
    expect(heldAfterApprovalsOff(1, null)).toBe(false)
  })
})
