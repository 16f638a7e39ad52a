/*
 * Checks how a stored conversation becomes the rows that are shown. Recorded events are replayed
 * into content, steps and failure rows; after that, normalizing adds or removes the placeholder
 * rows, settles steps that were left open and fills in missing steps from localStorage. Several
 * tests compare with toBe, because a message that needs no change has to come back as the same
 * object.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import {
  NOTION_CONTEXT_MARKER,
  normalizeHistory,
  stripContextFromHistory,
  stripContextMarker,
} from './history'
import { forgetCachedTurns, readTurnCache, saveTurnSteps } from './turn-cache'
import { lastFailureFromEvents, replayHistoryTurns, replayTurnEvents } from './turn-replay'
import type { DisplayMessage, TurnStep, TurnStreamEvent } from './types'

const write = (delta: string): TurnStreamEvent => ({ type: 'response.output_text.delta', delta })
/**
 * The content differs from any text in the events, so a test can tell which of the two was shown.
 */
const answer = (events: readonly TurnStreamEvent[], more: Partial<DisplayMessage> = {}) => ({
  id: 'm1',
  role: 'assistant' as const,
  content: 'stored',
  events,
  ...more,
})
const roles = (messages: readonly DisplayMessage[]) => messages.map(({ role }) => role).join(' ')

describe('a stored turn', () => {
  test('shows the answer that was seen, and keeps its own times', () => {
    // The events give a start of 5 and an end of 9. The row's own endedAt of 12 wins over that 9,
    // while the tool step, which has no end of its own, closes at 9.
    const start = { type: 'response.created', response: { id: 'r1' }, at_ms: 5 }
    const tool = { type: 'response.in_progress', thought_role: 'thought.tool_call.start', at_ms: 6 }
    const end = { type: 'response.completed', at_ms: 9 }
    const [row] = replayHistoryTurns([answer([start, tool, write('Seen'), end], { endedAt: 12 })])
    expect(row).toMatchObject({
      content: 'Seen',
      _responseId: 'r1',
      _turnComplete: true,
      startedAt: 5,
      endedAt: 12,
      steps: [{ badge: 'Tool', completedAt: 9 }],
    })
    expect(row).not.toHaveProperty('events')
  })

  test('that never ended keeps its text as a note', () => {
    // Without a closing event the written text does not count as the answer: the stored content
    // stays, and the text becomes a note that is still in progress.
    const [row] = replayHistoryTurns([answer([write('Let me look')])])
    expect(row).toMatchObject({
      content: 'stored',
      steps: [{ badge: 'Note', status: 'in_progress' }],
    })
    expect(row).not.toHaveProperty('_turnComplete')
    expect(replayTurnEvents([], 5)).toBeNull()
  })

  test.each([
    [{ code: 'config_required' }, { role: 'provider_required' }],
    [{ error: 'Please configure VEKKO_PLANNING_MODEL' }, { role: 'provider_required' }],
    [{}, { role: 'error', content: 'An unexpected error occurred.', code: null }],
    [
      { message: 'Used up', code: 'limit', window: '5h', required_tier: 'max', model: 'm' },
      {
        role: 'error',
        content: 'Used up',
        allowanceWindow: '5h',
        requiredTier: null,
        failedModel: 'm',
      },
    ],
  ])('that failed with %j is followed by %j', (fields, expected) => {
    const events = [{ type: 'response.failed', ...fields }]
    // The failure is a row of its own behind the answer, so the first row is passed over.
    const [, failure] = replayHistoryTurns([answer(events)])
    expect(failure).toMatchObject(expected)
  })

  test('tells of its last failure alone', () => {
    const failed = (code: string) => ({ type: 'response.failed', code })
    // Text that comes after a failure does not cancel it, and of two failures the later one
    // counts.
    expect(lastFailureFromEvents([failed('a'), failed('b'), write('')])?.code).toBe('b')
    expect(lastFailureFromEvents([write('')])).toBeNull()
    expect(lastFailureFromEvents(null)).toBeNull()
  })
})

describe('what goes on', () => {
  const user: DisplayMessage = { id: 'u1', role: 'user', content: 'Hi' }
  // The status is neither 'completed' nor 'in_progress', and it still has to be settled once the
  // task is at rest.
  const step = { badge: 'Tool', status: 'running', startedAt: 3, completedAt: null }
  const done: DisplayMessage = {
    id: 'm1',
    role: 'assistant',
    steps: [step as unknown as TurnStep],
  }

  // Both placeholder rows are added only if the server is at work, this window does not stream the
  // turn and the last message is not an answer. At rest, placeholders that came with the messages
  // are taken out.
  test.each([
    [
      'a turn that runs on the server has a place',
      [user],
      { isServerInFlight: true },
      'user activity _streaming',
    ],
    [
      'also behind earlier answers',
      [user, done, user],
      { isServerInFlight: true },
      'user assistant user activity _streaming',
    ],
    ['unless its answer has begun', [user, done], { isServerInFlight: true }, 'user assistant'],
    ['or this window streams it', [user], { isServerInFlight: true, isLive: true }, 'user'],
    [
      'nothing runs in a task at rest',
      [user, { role: 'activity' }, { role: '_streaming' }],
      {},
      'user',
    ],
  ] as const)('%s', (_name, messages, options, expected) => {
    expect(roles(normalizeHistory('c', messages, options))).toBe(expected)
  })

  test('is over in a task at rest', () => {
    // The open step takes the end of its message, 7. Without one it falls back to its own start,
    // 3, so it does not stay open.
    expect(normalizeHistory('c', [{ ...done, endedAt: 7 }])[0]?.steps).toMatchObject([
      { status: 'completed', completedAt: 7 },
    ])
    expect(normalizeHistory('c', [done])[0]?.steps).toMatchObject([{ completedAt: 3 }])
    const settled = { ...done, steps: [] }
    expect(normalizeHistory('c', [settled])[0]).toBe(settled)
  })
})

describe('steps that this window remembers', () => {
  // Made by a replay, so the saved steps have the shape that the cache meets in use.
  const steps = replayTurnEvents([
    { type: 'response.in_progress', thought_role: 'thought.tool_call.start', content: 'Read' },
    { type: 'response.completed' },
  ])?.steps
  beforeEach(() => localStorage.clear())

  test('come back for answers that were stored without them', () => {
    saveTurnSteps('c', 'm1', steps ?? [], 5)
    // Neither this entry nor the old key set below is left at the end: the cache lists only 'm1',
    // and the storage holds a single key.
    saveTurnSteps('c', '123', steps ?? [])
    localStorage.setItem('vekko:conv-artifacts:c', 'old')
    const stored: DisplayMessage = { id: 'm1', role: 'assistant', content: 'Hi' }
    const read = (message: DisplayMessage) => normalizeHistory('c', [message])[0]
    expect(read(stored)).toMatchObject({ startedAt: 5, steps: [{ label: 'Read', badge: 'Tool' }] })
    // A turn that is marked as complete takes nothing from the cache, even where steps are saved
    // under its id.
    expect(read({ ...stored, _turnComplete: true })).not.toHaveProperty('steps')
    expect(normalizeHistory('c', [stored], { skipLocalSidecar: true })[0]).toBe(stored)
    expect(Object.keys(readTurnCache('c') ?? {})).toEqual(['m1'])
    expect(localStorage).toHaveLength(1)
    forgetCachedTurns('c', ['m1'])
    expect(read(stored)).toBe(stored)
  })

  test('are left out when the storage holds something else', () => {
    // This JSON breaks off in the middle, so the whole cache reads as null. The one below parses,
    // but its steps are no list, and the message comes back untouched.
    localStorage.setItem('vekko:conv-turns:c', '{"m1":{"steps":5},"m2')
    expect(readTurnCache('c')).toBeNull()
    localStorage.setItem('vekko:conv-turns:c', '{"m1":{"steps":5}}')
    const stored: DisplayMessage = { id: 'm1', role: 'assistant' }
    expect(normalizeHistory('c', [stored])[0]).toBe(stored)
  })
})

test('context for the agent is not shown', () => {
  const content = `Hi [there]\n\n${NOTION_CONTEXT_MARKER}\npages`
  expect(stripContextFromHistory([{ role: 'user', content }])[0]?.content).toBe('Hi [there]')
  // Only the person's messages are cut. An answer that quotes the marker keeps it.
  expect(stripContextFromHistory([{ role: 'assistant', content }])[0]?.content).toBe(content)
  expect(stripContextMarker(`Plan [a] b ${NOTION_CONTEXT_MARKER} more`)).toBe('Plan [a] b')
  expect(stripContextMarker('Plan  [Notion pages added')).toBe('Plan')
  // A marker that has only begun is cut off as well, but other text in brackets stays.
  expect(stripContextMarker('Plan [Notion') + stripContextMarker('Plan [b]')).toBe('PlanPlan [b]')
  expect(stripContextMarker(null)).toBeNull()
})
