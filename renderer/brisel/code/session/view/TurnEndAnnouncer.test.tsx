/*
 * Plays a task from loading to its end and back to work, and checks what the status element says
 * at each point. Every case runs the same path: history loads in silence, the end is told once,
 * the words go away, and an answer that folds away and returns stays silent.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readSession } from '../../../api/coding/records/session'
import { event } from '../testing'
import type { TimelineEntry } from '../timeline/turns'
import { TurnEndAnnouncer } from './TurnEndAnnouncer'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * Both entries share an id, because the announcer finds the duration by looking for the work with
 * the answer's id.
 */
const answerOf = (id: number, text: string): readonly TimelineEntry[] => [
  { kind: 'worked', id, items: [], duration: '21s' },
  { kind: 'answer', id, event: event(id, 'agent_message', { text }) },
]
const EARLIER = answerOf(1, 'Earlier')
const LATER = [...EARLIER, ...answerOf(5, 'It has **two** seats')]
const WARNED: readonly TimelineEntry[] = [
  ...LATER,
  { kind: 'event', id: 7, event: event(7, 'session', { text: 'No tests ran.' }) },
]

test.each([
  ['an answer', LATER, { status: 'completed' }, 'Worked for 21s. It has two seats.'],
  [
    'a warning that follows',
    WARNED,
    { status: 'completed' },
    'Worked for 21s. It has two seats. No tests ran.',
  ],
  ['a stop', EARLIER, { status: 'cancelled' }, 'Stopped'],
  ['a stop after some words', LATER, { status: 'cancelled' }, 'Stopped. It has two seats.'],
  ['what a notice tells', EARLIER, { status: 'failed', run_status: 'failed' }, ''],
])('%s is heard once', (_, entries, ended, heard) => {
  const show = (fields: object, shown: readonly TimelineEntry[], isLoading = false) => (
    <TurnEndAnnouncer
      session={readSession({ id: 'one', ...fields })}
      entries={shown}
      isLoading={isLoading}
    />
  )
  const running = { status: 'running' }
  // Begins while loading, so that the earlier answer counts as history and not as news.
  const { rerender } = render(show(running, [], true))
  const said = () => screen.getByRole('status').textContent
  rerender(show(running, EARLIER))
  expect(said()).toBe('')
  rerender(show(ended, entries))
  expect(said()).toBe(heard)
  // The words are taken away after a while, and the same entries in a new array must not bring
  // them back.
  act(() => void vi.advanceTimersByTime(2000))
  rerender(show(ended, [...entries]))
  expect(said()).toBe('')
  // With no entries the answer's id falls to 0, then returns to 5 in the longer cases. The highest
  // seen is still 5, so it isn't news.
  rerender(show(running, []))
  rerender(show(running, entries))
  expect(said()).toBe('')
})
