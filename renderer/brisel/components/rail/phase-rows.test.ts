import { expect, test } from 'vitest'
import type { TurnStep } from '../../lib/turn/types'
import { phaseRows } from './phase-rows'

const cell = (status: string, rest = {}) =>
  ({ id: '1', badge: 'Script', label: 'Add up', _isScratchpad: true, status, ...rest }) as TurnStep
const note = { id: '0', badge: 'Note', label: 'Hm', status: 'completed' } as TurnStep
const running = cell('in_progress', { data: { one_line_description: 'Add up sales' } })
const done = cell('completed', { startedAt: 1000, completedAt: 63_000 })
const made = {
  id: '2',
  badge: 'Artifact',
  label: 'Report',
  data: { title: 'July' },
} as TurnStep

test.each([
  ['has only begun', [note], true, ['thinking …']],
  ['runs code', [running], true, ['thinking', 'working … Add up sales']],
  ['is between two steps', [done], 'between', ['thinking', 'working … Add up']],
  ['writes its answer', [done], true, ['thinking', 'working 1m 2s', 'reasoning …']],
  [
    'has ended, and made something',
    [done, made],
    false,
    ['thinking', 'working 1m 2s', 'reasoning', 'working July'],
  ],
  ['has ended without any work', [note], false, ['thinking', 'reasoning']],
  ['has failed after its work', [done], 'broken off', ['thinking', 'working 1m 2s']],
])('a turn that %s', (_, steps, state, expected) => {
  const isBrokenOff = state === 'broken off'
  const isBetweenSteps = state === 'between'
  const isLive = state === true || isBetweenSteps
  const rows = phaseRows({ conversationId: 'c', steps, isLive, isBrokenOff, isBetweenSteps })
  expect(
    rows.map(({ phase, isDone, time, detail }) =>
      [phase, isDone ? '' : '…', time, detail].filter(Boolean).join(' '),
    ),
  ).toEqual(expected)
})
