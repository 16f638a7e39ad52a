/*
 * Pins the words shown for coding events: how a command is unwrapped, how one step or a group of
 * steps is named, which steps count as failed, and what the line says while the agent works. Small
 * builders make the events, and the tables pair the expected text with the input. The expected
 * texts are the English ones, so a change of wording has to be repeated here.
 */
import { describe, expect, test } from 'vitest'
import type { CodingEvent } from '../../../api/coding/records/events'
import { event } from '../testing'
import { displayCommand } from './commands'
import { isFailedStep } from './kinds'
import { activityStep, reasoningHeadline } from './steps'
import { activitySummary, planStepPosition, runningLabel } from './summary'

type Data = CodingEvent['data']

/**
 * Grows across the whole file and is not reset between cases, so events get rising numbers unless
 * a case sets its own.
 */
let seq = 0
const done = (type: CodingEvent['type'], data: Data = {}, rest: Partial<CodingEvent> = {}) => {
  seq += 1
  // The rest is spread last, so a case can override the completed phase or even the number.
  return event(seq, type, { phase: 'completed', data, ...rest })
}
/**
 * One command event can carry several actions, and they are counted one by one: two reads and a
 * search in a single event sum up as 2 files and 1 search.
 */
const actions = (...commandActions: readonly Data[]) => done('command', { commandActions })
const read = (name: string): Data => ({ type: 'read', name })
const search = (query = ''): Data => ({ type: 'search', query })

// The zsh and bash wrappers come off, and the escapes inside double quotes are undone. The fish
// call stays whole, and so does the sh call followed by && rm x, where unwrapping would hide the
// second command. A command named in commandActions is shown instead of the outer one.
test.each<[string, Data]>([
  ['npm test', { command: "/bin/zsh -lc 'npm test'" }],
  ['echo "$HOME"', { command: '/bin/bash -lc "echo \\"\\$HOME\\""' }],
  ['/usr/bin/fish -c "ls"', { command: '/usr/bin/fish -c "ls"' }],
  ["/bin/sh -c 'ls' && rm x", { command: "/bin/sh -c 'ls' && rm x" }],
  ['rg seat', { command: 'x', commandActions: [{ type: 'search', command: 'rg seat' }] }],
])('a command shows as it would be typed: %s', (shown, data) => {
  expect(displayCommand(done('command', data))).toBe(shown)
})

// An action without a type makes the whole event count as a plain command, hence "Ran build".
// Changes without a path count one file each, while the paths a, b, a make 2 files. A command that
// has only started is not yet counted as run, which leaves the general "Agent activity".
test.each<[string, readonly CodingEvent[]]>([
  ['Read pay.ts', [actions(read('pay.ts'))]],
  ['Read 2 files and ran 1 search', [actions(read('a'), read('b'), search())]],
  ['Ran build', [done('command', { commandActions: [read('a'), {}], command: 'build' })]],
  ['Retried 1 time', [done('error')]],
  ['Asked for approval', [done('approval', {}, { phase: 'pending' })]],
  ['Thought it through', [done('reasoning', {}, { text: 'Hm.' })]],
  ['Agent activity', [done('command', {}, { phase: 'started' })]],
  [
    'Edited 3 files, ran 1 command, and updated the plan',
    [done('file_change', { changes: [{}, {}, {}] }), done('command'), done('plan', { plan: [] })],
  ],
  [
    'Edited 2 files',
    ['a', 'b', 'a'].map((path, seq) => done('file_change', { changes: [{ path }] }, { seq })),
  ],
])('a group sums up: %s', (summary, events) => {
  expect(activitySummary(events)).toBe(summary)
})

// A single change is named by its file name, several by their number. A plan entry without a
// status counts as not done, so one completed entry of two gives "1 of 2 done".
test.each<[string, CodingEvent]>([
  ['Created hold.ts', done('file_change', { changes: [{ path: 'src/hold.ts', kind: 'add' }] })],
  ['Edited 2 files', done('file_change', { changes: [{}, {}] })],
  ['Updated plan (1 of 2 done)', done('plan', { plan: [{ status: 'completed' }, {}] })],
  ['Retried the connection (2/5)', done('error', {}, { text: 'Reconnecting... 2/5' })],
  ['Asked to run rm x', done('approval', {}, { text: "/bin/sh -c 'rm x'" })],
  ['Compacted the context', done('tool', { type: 'contextCompaction' })],
  ['Called docs · find', done('tool', { tool: 'find', server: 'docs' })],
  ['Viewed shot.png', done('tool', { type: 'imageView' }, { title: '/tmp/shot.png' })],
  ['Searched the code', actions(search())],
  ['Searched for seat', actions(search('seat'))],
  ['Listed files', actions({ type: 'listFiles' })],
])('a step says: %s', (words, one) => {
  const { verb, target } = activityStep(one)
  // Dropping empty parts keeps a step without a target from ending in a space.
  expect([verb, target].filter(Boolean).join(' ')).toBe(words)
})

test('a thought is named by what it stresses, or how it begins', () => {
  const headline = (text: string) => reasoningHeadline(done('reasoning', {}, { text }))
  expect(headline('First. Then **the plan** comes')).toBe('the plan')
  // The dot in v1.2 does not end the sentence, as no space follows it.
  expect(headline('Look at v1.2 first. Then go')).toBe('Look at v1.2 first.')
  // The input has 150 characters. Fifteen times "word " and one more "word" make 79, and the
  // ellipsis is the 80th, so the limit includes it.
  expect(headline('word '.repeat(30))).toHaveLength(80)
  expect(headline('word '.repeat(30))).toMatch(/word…$/)
})

test('a step fails by its phase or its exit code, a lost connection does not', () => {
  // The phase is completed here, so the exit code alone makes it a failure.
  const failed = done('command', { exitCode: 2 })
  // The reverse case: the phase says failed, yet an error event stands for a lost connection and
  // does not count.
  const lost = done('error', {}, { phase: 'failed' })
  expect([failed, done('command', { exitCode: 0 }), lost].map(isFailedStep)).toEqual([
    true,
    false,
    false,
  ])
})

describe('while the agent works', () => {
  const running = (type: CodingEvent['type'], data: Data, title = '') =>
    done(type, data, { phase: 'started', title })

  // A completed command beside the running step or the thought does not take over the line, and
  // with no events at all it falls back to "Thinking…".
  test.each<[string, readonly CodingEvent[]]>([
    ['Editing SeatMap.tsx…', [running('file_change', { path: 'web/SeatMap.tsx' })]],
    ['Running npm test…', [running('command', { command: 'npm test' }), done('command')]],
    ['Reconnecting… 1/5', [done('error', {}, { text: 'Reconnecting... 1/5' })]],
    ['Look closer', [done('reasoning', {}, { text: '**Look closer**' }), done('command')]],
    ['Thinking…', []],
  ])('its line says: %s', (label, events) => {
    expect(runningLabel({}, events)).toBe(label)
  })

  test('it tells of what comes before the work, and where in its plan it is', () => {
    // Both calls pass no events, so the words come from the first argument alone.
    expect(runningLabel({ run_status: 'queued' }, [])).toBe('Preparing the workspace…')
    expect(runningLabel({ task_mode: 'plan' }, [])).toBe('Preparing the plan…')
    // The running entry is the second of three, which gives "Step 2 of 3"; the one without a
    // status still counts towards the total.
    const plan = [{ status: 'completed' }, { status: 'running' }, {}]
    expect(planStepPosition(done('plan', { plan }))).toBe('Step 2 of 3')
    expect(planStepPosition(undefined)).toBe('')
  })
})
