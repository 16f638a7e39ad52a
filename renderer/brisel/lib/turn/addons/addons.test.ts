/*
 * Checks a message written during a running turn from its offer to its place in a reloaded
 * history. Events are written as short strings, folded one by one into a list of steps and printed
 * in the same notation, so a row reads as a story with its outcome. Further tests cover the rules
 * for offering, the reading of the server's answer and the choice of texts. The last group merges
 * stored messages into the answer they joined, and one of its tests feeds it steps that the event
 * fold built.
 */
import { describe, expect, test } from 'vitest'
import { addonEligibility, holdsDocumentRequest, mapAddonResult } from './offer'
import { mergeSavedAddons } from './saved'
import { applyAddonEvent, isAddonStep } from './steps'
import { addonStateView, queuedReasonKey } from './words'
import type { DisplayMessage, TurnStep } from '../types'

/** "added own1 7": an event's state, its local key and its id, of which "-" stands for none. */
const fold = (words: readonly string[], from: readonly TurnStep[] = []): readonly TurnStep[] =>
  words.reduce((steps, word, at) => {
    // A fourth word is needed only for "revert"; left out, it is undefined and the event carries
    // `revert: false`.
    const [state, key, id, revert] = word.split(' ')
    const event = { state, text: 'And cake', revert: revert === 'revert' }
    const ids = { local_key: key === '-' ? null : key, addon_id: id === '-' ? null : id }
    // The position of the word serves as the time, so each fold counts from 0 again, even when it
    // continues from earlier steps.
    return applyAddonEvent(steps, { ...event, ...ids }, at)
  }, from)

const shown = (steps: readonly TurnStep[]) =>
  steps
    .filter(isAddonStep)
    .map(({ data }) => `${data.state} ${data.local_key ?? '-'} ${data.addon_id ?? '-'}`)

describe('an added message', () => {
  // Each row holds a name, the events and the steps left at the end. In "is one, however it was
  // first heard of", "added - 7" can't be matched to the step known only as own1, so there are two
  // steps until "added own1 7" names both and they become one.
  test.each([
    ['is offered once', ['sending own1 -', 'sending own1 -'], ['sending own1 -']],
    ['disappears when the offer fails', ['sending own1 -', 'discarded own1 -'], []],
    [
      'stays when it was added before',
      ['sending own1 -', 'added own1 7', 'discarded own1 -'],
      ['added own1 7'],
    ],
    ['gets its id when it was added', ['sending own1 -', 'added own1 7'], ['added own1 7']],
    [
      'is one, however it was first heard of',
      ['sending own1 -', 'added - 7', 'added own1 7'],
      ['added own1 7'],
    ],
    [
      'can be moved back only when added',
      ['sending own1 -', 'withdrawing own1 -'],
      ['sending own1 -'],
    ],
    [
      'stays added when that fails',
      ['added - 7', 'withdrawing - 7', 'added - 7 revert'],
      ['added - 7'],
    ],
    [
      'but not before it failed',
      ['added - 7', 'withdrawing - 7', 'added - 7'],
      ['withdrawing - 7'],
    ],
    ['has one fate', ['added - 7', 'returned - 7', 'read - 7'], ['returned - 7']],
    ['is shown although its beginning was missed', ['read - 7'], ['read - 7']],
  ])('%s', (_name, events, expected) => {
    expect(shown(fold(events))).toEqual(expected)
  })

  test('is the same one after events that tell nothing new', () => {
    const steps = fold(['added own1 7'])
    // `toBe` asks for the very same list, which an equal copy would fail. The events are a
    // repetition, a state that no event brings about, and an "added" without key or id.
    expect(fold(['added own1 7', 'saved own1 7', 'added - -'], steps)).toBe(steps)
  })
})

test('only plain messages to a running turn are offered', () => {
  const good = {
    conversationId: 'c',
    text: 'Hi',
    attachments: [],
    hasLiveStream: true,
    isTurnEnding: false,
  }
  expect(addonEligibility(good)).toEqual({ ok: true })
  // Each change spoils one field of a good situation, so the reason can come from that field
  // alone.
  const refusals = [
    { text: ' ' },
    { attachments: [{ id: 'a' }] },
    { conversationId: 'tmp-1' },
    { hasLiveStream: false },
    { isTurnEnding: true },
  ].map((change) => addonEligibility({ ...good, ...change }))
  expect(refusals.map((refusal) => !refusal.ok && refusal.reason)).toEqual([
    'empty',
    'attachments',
    'no_conversation',
    'no_live_stream',
    'turn_ending',
  ])
  expect(holdsDocumentRequest({ docContext: { selection: 'a' } })).toBe(true)
  // An empty context is truthy in itself, but only a request or a selection in it counts.
  expect(holdsDocumentRequest({ docContext: {} })).toBe(false)
})

// Rows may leave out `action`, as `toMatchObject` compares only the fields given. "Added" without
// an id ends as unknown and unclear, because the message couldn't be named later.
test.each([
  [
    { status: 'added', addon_id: 7 },
    { action: 'added', addonId: '7', decidedBy: 'tavik' },
  ],
  [{ status: 'queued' }, { reason: 'tavik', unclear: false }],
  [
    { status: 'queued', reason: 'busy' },
    { reason: 'busy', unclear: false },
  ],
  [{ status: 'not_found' }, { reason: 'not_found', unclear: false }],
  [{ status: 'timeout' }, { reason: 'timeout', unclear: true }],
  [{ status: 'added' }, { reason: 'unknown', unclear: true }],
  [null, { reason: 'unknown', unclear: true }],
])('the answer %j means %j', (answer, expected) => {
  expect(mapAddonResult(answer)).toMatchObject(expected)
})

test('states and reasons have their texts', () => {
  expect(['added', 'withdrawn', 'saved', 'read'].map(addonStateView)).toEqual([
    { key: 'added', canMove: true },
    { key: 'returned', canMove: false },
    { key: 'added', canMove: false },
    { key: 'read', canMove: false },
  ])
  // A reason without a text of its own, such as "something new", still gets the general hint,
  // while "moved", "empty" and null get none.
  const reasons = ['next_task', 'busy', 'something new', 'moved', 'empty', null]
  expect(reasons.map(queuedReasonKey)).toEqual([
    'separate',
    'unavailable',
    'unavailable',
    null,
    null,
    null,
  ])
})

describe('a saved history', () => {
  const addon = (id: string, turn: string, more: Partial<DisplayMessage> = {}): DisplayMessage => ({
    id,
    role: 'user',
    content: id,
    metadata: { addon_of_turn: turn, decided_by: 'user' },
    ...more,
  })
  const tool = (startedAt: number) =>
    ({ id: `step-${startedAt}`, badge: 'Tool', startedAt }) as TurnStep
  const answer: DisplayMessage = {
    id: 'm',
    role: 'assistant',
    _responseId: 'r',
    steps: [tool(1000), tool(3000)],
  }
  const user: DisplayMessage = { id: 'u', role: 'user', content: 'Hi' }
  const merge = (messages: readonly DisplayMessage[]) =>
    mergeSavedAddons(messages).map(({ id, steps }) => [id, ...(steps ?? []).map((step) => step.id)])

  test('shows added messages among the steps of their turn', () => {
    // Two seconds are 2000 ms, so this one belongs between the steps at 1000 and 3000. The other
    // has no date and goes last.
    const timed = addon('b', 'r', { created_at: '1970-01-01T00:00:02Z' })
    expect(merge([user, addon('a', 'r'), timed, answer])).toEqual([
      ['u'],
      ['m', 'step-1000', 'addon-b', 'step-3000', 'addon-a'],
    ])
  })

  test('shows a message once that the events told of too', () => {
    const told = fold(['read own1 7'])
    // The id 7 sits on the message itself and not in its metadata, and must be found there to
    // match the step from the event.
    const stored = addon('a', 'r', { addon_id: '7' })
    expect(merge([stored, { ...answer, steps: told }])).toEqual([['m', 'addon-7']])
  })

  test('gives a message of an unknown turn to the next answer, or leaves it where it is', () => {
    expect(merge([addon('a', 'x'), answer])[0]).toContain('addon-a')
    // The plain user message comes before the next answer and ends the search, so the added one
    // keeps its place and only gains `_addon`.
    const [left] = mergeSavedAddons([addon('a', 'x'), user, answer])
    expect(left).toMatchObject({ id: 'a', _addon: { decidedBy: 'user' } })
    const plain = [user, answer]
    expect(mergeSavedAddons(plain)).toBe(plain)
  })
})
