/*
 * Checks how messages become transcript rows, and the message rules which that rests on: exchange
 * ids, row keys and the places of usage notices. The builders below make the smallest messages
 * that count, and rowsOf fills in the facts of a conversation at rest, so that a test names only
 * what differs.
 */
import { expect, test } from 'vitest'
import type { DisplayMessage, TurnStep } from '../../lib/turn/types'
import {
  exchangeId,
  isUnansweredPrompt,
  placeUsageNotices,
  rowKeys,
} from '../../lib/turn/message-rules'
import { buildMessageRows, type RowFacts } from './message-rows'

/**
 * The id doubles as the content, so a message is not empty unless a test says so.
 */
const user = (id: string, more: Partial<DisplayMessage> = {}): DisplayMessage => ({
  id,
  role: 'user',
  content: id,
  ...more,
})
const answer = (id: string, more: Partial<DisplayMessage> = {}): DisplayMessage => ({
  id,
  role: 'assistant',
  content: id,
  ...more,
})
/**
 * It has neither id nor time, so its row must borrow the time and its key must lean on a message
 * above.
 */
const failure: DisplayMessage = { role: 'error', content: 'No', code: 'turn_lost' }

const rowsOf = (messages: readonly DisplayMessage[], more: Partial<RowFacts> = {}) =>
  buildMessageRows({
    messages,
    isStreaming: false,
    isInFlight: false,
    deletingId: null,
    taskId: 't',
    ...more,
  }).rows

test('an answer that never began gives way to what went wrong', () => {
  // The empty answer gets no row, yet its created_at of 5 becomes the time of the failure.
  const messages = [user('q'), answer('a', { content: '', created_at: 5 }), failure]
  expect(rowsOf(messages)).toMatchObject([
    { kind: 'user', canDelete: true, isLast: true },
    { kind: 'failure', retryFrom: { id: 'q' }, cutOff: null, time: 5 },
  ])
  // The empty answer does not count as one, which is why the prompt above can be deleted.
  expect(isUnansweredPrompt(messages, 0)).toBe(true)
})

test('an answer that was cut off leaves its end to the notice', () => {
  expect(rowsOf([user('q'), answer('a'), failure])).toMatchObject([
    { kind: 'user', canDelete: false },
    { kind: 'answer', isCutOff: true },
    { kind: 'failure', cutOff: { id: 'a' } },
  ])
})

test('a question that can still be answered was not cut off', () => {
  // With answer null the question is still open, so the turn_lost failure is taken out and the
  // answer becomes the last row.
  const data = { question_id: 'ask:1', answer: null }
  const asked = answer('a', { steps: [{ id: 's', badge: 'AskUser', data } as unknown as TurnStep] })
  expect(rowsOf([user('q'), asked, failure])).toMatchObject([
    { kind: 'user' },
    { kind: 'answer', reopenable: true, isCutOff: false },
  ])
})

test('both sides of an exchange fade while it is deleted', () => {
  const messages = [user('q'), answer('a'), user('r')]
  // An exchange goes by the id of its answer; a prompt without one goes by its own.
  expect(messages.map((_, index) => exchangeId(messages, index))).toEqual(['a', 'a', 'r'])
  const rows = rowsOf(messages, { deletingId: 'a' })
  expect(rows.map(({ deleting }) => deleting)).toEqual([true, true, false])
  // While one deletion runs, no row can start another.
  expect(rows).toMatchObject([{ canDelete: false }, { canDelete: false }, { canDelete: false }])
})

test('while a turn streams no row is the last, and local messages stay', () => {
  const local = { role: 'user', content: 'x', _unsent: true } as const
  expect(rowsOf([local])).toMatchObject([{ isLast: true, canDelete: true }])
  expect(rowsOf([local], { isStreaming: true })).toMatchObject([
    { isLast: false, canDelete: false },
  ])
})

test('keys outlast rows that come in above', () => {
  const later = [answer('a'), failure, { role: 'user' } as const, failure]
  // A message without an id is named by its distance from the nearest id above, so a row put in on
  // top changes nothing.
  expect(rowKeys(later)).toEqual(['m:a', 'after:a:error:1', 'after:a:user:2', 'after:a:error:3'])
  expect(rowKeys([user('q'), ...later]).slice(1)).toEqual(rowKeys(later))
  expect(rowKeys([failure])).toEqual(['m:idx-0'])
})

test('a notice on usage stands after the exchange that it came with', () => {
  const notice = (anchorId: string | null) => ({ anchorId, createdAt: 1, kind: 'free_low' })
  const messages = [user('q'), answer('a'), user('r', { _unsent: true }), user('s')]
  const slots = placeUsageNotices(messages, ['q', 's', null, 'gone'].map(notice))
  // Slot n stands above message n and the fifth below them all: one notice comes before 's', two
  // come at the end.
  expect(slots.map(({ length }) => length)).toEqual([0, 0, 0, 1, 2])
})
