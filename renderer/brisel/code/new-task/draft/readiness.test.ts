/*
 * Checks readinessOf against a table of facts, both for the state of the start button and for the
 * message beside it. Each row changes a few facts of a draft that could start, which ties the
 * outcome to those facts. Some rows break two things at once to fix which message wins.
 */
import { expect, test } from 'vitest'
import { type DraftFacts, readinessOf } from './readiness'

const model = { value: 'gpt', label: 'GPT' }
/**
 * Has to stay startable in full: a problem added here would leak into the rows that do not
 * override it.
 */
const READY: DraftFacts = {
  hasPrompt: true,
  isBusy: false,
  areAgentsLoading: false,
  isChecking: false,
  areComputersLoading: false,
  project: { hasResources: true, hasSelection: true },
  hasFolder: false,
  hasComputer: true,
  folderProblem: '',
  modeProblem: '',
  computerProblem: '',
  engine: { available: true, reason: undefined },
  model,
  hasModels: true,
  hasError: false,
  isMobileShell: false,
}
/**
 * A task without a project. It has no computer either, and still becomes ready once hasFolder is
 * true, because a missing computer holds back only projects.
 */
const alone = { project: null, hasComputer: false }

// Columns are the name, the changed facts, the button's state and the message. In 'a folder is
// gone' both 'Gone' and 'Offline' are set, and the folder's problem is expected first.
test.each<[string, Partial<DraftFacts>, string, string]>([
  ['nothing is missing', {}, 'ready', ''],
  ['there is no prompt', { hasPrompt: false }, 'off', ''],
  ['a start goes on', { isBusy: true, areAgentsLoading: true }, 'off', 'Starting the task…'],
  [
    'models load',
    { areAgentsLoading: true, isChecking: true },
    'off',
    'Loading agents and models…',
  ],
  ['a project is checked', { isChecking: true }, 'off', 'Checking project resources…'],
  ['a folder is checked', { ...alone, isChecking: true }, 'off', 'Checking the folder…'],
  [
    'computers load',
    { areComputersLoading: true, folderProblem: 'Gone' },
    'off',
    'Finding a computer…',
  ],
  ['a folder is gone', { folderProblem: 'Gone', computerProblem: 'Offline' }, 'off', 'Gone'],
  ['no computer can', { computerProblem: 'Offline', hasComputer: false }, 'off', 'Offline'],
  ['an own folder is gone', { ...alone, hasFolder: true, folderProblem: 'Gone' }, 'asks', 'Gone'],
  ['there is no folder', alone, 'asks', 'Choose a folder to start.'],
  ['there is a folder', { ...alone, hasFolder: true }, 'ready', ''],
  [
    'the model has no credits',
    { model: { ...model, disabled: true, locked: true } },
    'off',
    'Add credits to use this model.',
  ],
  [
    'nothing can be bought',
    { model: { ...model, disabled: true, locked: true }, isMobileShell: true },
    'off',
    'Choose another model.',
  ],
  [
    'the agent is away',
    { engine: { available: false, reason: 'Set up a model.' } },
    'off',
    'Set up a model.',
  ],
  ['an error says it', { engine: undefined, hasError: true }, 'off', ''],
])('%s', (_, facts, start, message) => {
  // The merge is shallow, and a key given as undefined still replaces the one in READY, as with
  // engine in the last row.
  const found = readinessOf({ ...READY, ...facts })
  // 'asks' is what remains when the button works but the draft is not ready. For alone, isStartOff
  // is false and there is no place, so isReady is false too.
  const shown = found.isReady ? 'ready' : found.isStartOff ? 'off' : 'asks'
  expect([shown, found.message]).toEqual([start, message])
})
