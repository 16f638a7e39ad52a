import { expect, test } from 'vitest'
import type { AskUserAnswer, TurnStep } from '../../../lib/turn/types'
import {
  liveSegmentIndex,
  matchLateAnswer,
  TranscriptSegmenter,
  type SegmenterOptions,
} from './TranscriptSegmenter'

const step = (id: string, more: object = {}): TurnStep =>
  ({
    id,
    label: id,
    badge: 'Tool',
    icon: 'code',
    status: 'completed',
    startedAt: 10,
    completedAt: 20,
    data: {},
    output: null,
    result: null,
    ...more,
  }) as TurnStep

const question = (answer: Partial<AskUserAnswer> | null = null, more: object = {}): TurnStep =>
  step('Q', {
    badge: 'AskUser',
    data: { question_id: 'ask:1', prompt: 'Which?', options: [], select: 'one', answer, ...more },
  })

test('a turn is cut at what stands on its own', () => {
  const cut = TranscriptSegmenter([step('A'), question({ status: 'answered' }), step('B')], {
    startedAt: 1,
    endedAt: 99,
  })
  expect(cut).toMatchObject([
    { key: 'seg-0', startedAt: 1, steps: [{ id: 'A' }] },
    { key: 'Q', kind: 'question', expired: false },
    { key: 'seg-2', startedAt: 20, endedAt: 99, steps: [{ id: 'B' }] },
  ])
  expect(TranscriptSegmenter(null, { startedAt: 1, endedAt: 2 })).toEqual([
    { kind: 'steps', key: 'seg-0', steps: [], startedAt: 1, endedAt: 2 },
  ])
})

test.each<[string, TurnStep, SegmenterOptions, object]>([
  ['open', question(), { conversationLive: true }, { expired: false, reopened: false }],
  ['left open by a turn that is over', question(), {}, { expired: true }],
  [
    'timed out, answerable',
    question({ status: 'timeout' }),
    { reopenable: true },
    { reopened: true },
  ],
  [
    'answered with a message afterwards',
    question({ status: 'timeout' }),
    { reply: 'Both' },
    { reopened: false, lateAnswer: { text: 'Both', values: [] } },
  ],
])('a question that is %s', (_, asked, options, expected) => {
  const [, segment] = TranscriptSegmenter([asked], options)
  expect(segment).toMatchObject(expected)
})

test('an approval of the browser joins the steps, and a click that needed none is left out', () => {
  const approve = (detail: string) =>
    question(
      { status: 'answered', values: ['approve'] },
      { options: [{ value: 'approve', detail }] },
    )
  const cut = TranscriptSegmenter([
    approve('Take this step once'),
    approve('Allow clicks by position on this page'),
  ])
  expect(cut).toMatchObject([{ steps: [{ badge: 'BrowserApproval' }] }])
})

test('a message that the turn had not taken by its end is left out', () => {
  const sent = step('M', { badge: 'Addon', data: { state: 'sending' } })
  const kinds = (options: SegmenterOptions) =>
    TranscriptSegmenter([sent], options).map(({ kind }) => kind)
  expect([kinds({}), kinds({ conversationLive: true })]).toEqual([
    ['steps'],
    ['steps', 'addon', 'steps'],
  ])
})

test('the run before an open question is live, else the last', () => {
  const live = (...steps: readonly TurnStep[]) =>
    liveSegmentIndex(TranscriptSegmenter(steps, { conversationLive: true }))
  expect([
    live(step('A')),
    live(step('A'), question()),
    live(question({ status: 'answered' })),
  ]).toEqual([0, 0, 2])
  expect(liveSegmentIndex([])).toBe(-1)
})

const options = [
  { value: 'a', label: 'Rye' },
  { value: 'b', label: 'Rye, spelt' },
  { value: 'c', label: 'spelt' },
  { value: 'd' },
]
test.each<['one' | 'many', string, readonly string[]]>([
  ['one', 'Rye', ['a']],
  ['one', 'd', ['d']],
  ['one', 'Rye, d', []],
  ['many', 'Rye, d', ['a', 'd']],
  ['many', 'Rye, spelt', []], // reads two ways
  ['many', 'neither', []],
])('choosing %s, the reply "%s" means %j', (select, reply, values) => {
  const text = values.length > 0 ? '' : reply
  expect(matchLateAnswer({ options, select }, reply)).toEqual({ status: 'answered', values, text })
})
