/*
 * Checks how a turn's steps are grouped into tabs, which title results, and what a single cell
 * shows. Small builders make steps with a handful of fields and cast them to the full type, and a
 * table pairs lists of steps with the expected tabs and title. Two further tests pass single cells
 * to showCell and compare the derived times and texts.
 */
import { expect, test } from 'vitest'
import type { TurnStep } from '../../lib/turn/types'
import { scratchpadTabs, scratchpadTitle, showCell, type Cell } from './scratchpad'

const code = (id: string, tab: string | null, rest = {}) =>
  ({ id, label: id, badge: 'Script', _isScratchpad: true, _scratchpadTabId: tab, ...rest }) as Cell
const tool = (id: string, label: string, rest = {}) =>
  ({ id, label, badge: 'Tool', _isToolCall: true, _scratchpadTabId: id, ...rest }) as Cell
const note = { id: 'n', label: 'Hm', badge: 'Note' } as TurnStep

test.each([
  ['nothing but notes', [note], [], 'Scratchpad'],
  [
    'code and a tool',
    [note, code('1', ' sums '), tool('2', 'Read a file'), code('3', 'sums')],
    ['sums 2', 'Read a file 1'],
    'Scratchpad',
  ],
  ['code without a name', [code('1', null), code('2', ' ')], ['Untitled 2'], 'Scratchpad'],
  ['a tool alone', [tool('1', 'Read a file')], ['Read a file 1'], 'Read a file'],
  [
    'a tool without a place',
    [tool('1', 'Read', { _scratchpadTabId: null })],
    ['Untitled 1'],
    'Tool Call',
  ],
])('groups %s', (_, steps, tabs, title) => {
  // Each tab shrinks to its name and number of cells, so 'sums 2' also proves that ' sums ' was
  // trimmed into the same tab as 'sums'.
  const found = scratchpadTabs(steps)
  expect(found.map(({ name, cells }) => `${name} ${cells.length}`)).toEqual(tabs)
  expect(scratchpadTitle(found[0])).toBe(title)
})

test('shows what a piece of code was for, what it printed, and how long it took', () => {
  const cell = code('1', 'sums', {
    data: { one_line_description: 'Add up', code: 'print(1)', packages: ['numpy', 'pandas'] },
    result: { stdout: '1', stderr: 'Slow.' },
    reasoningStartedAt: 1000,
    executionStartedAt: 2400,
    executionCompletedAt: 3000,
  })
  // Reasoning lasts from 1000 to 2400 and the run from 2400 to 3000, hence 1400 and 600.
  expect(showCell(cell)).toMatchObject({
    title: 'Add up',
    source: 'print(1)',
    packages: 'numpy, pandas',
    output: '1',
    errors: 'Slow.',
    reasoningMs: 1400,
    runMs: 600,
  })
})

test('shows what a tool was called with, and its answer in lines', () => {
  const data = { one_line_description: 'Look it up', query: 'rye' }
  const shown = showCell(tool('1', 'Search', { data, output: '{"found":2}' }))
  expect(shown).toMatchObject({ title: 'Look it up', runMs: null, outputLanguage: 'json' })
  expect(shown.source).toBe('{\n  "query": "rye"\n}')
  expect(shown.output).toBe('{\n  "found": 2\n}')
  // '12' is valid JSON but no object, so it stays as it came, and empty data gives an empty source
  // instead of '{}'.
  expect(showCell(tool('1', 'Search', { data: {}, output: '12' }))).toMatchObject({
    source: '',
    output: '12',
  })
})
