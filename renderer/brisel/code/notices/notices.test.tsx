/*
 * Checks which notices speak above the composer and in what order, how one gives way to the next,
 * and what a person elsewhere is told. Small objects become sessions through readSession, so each
 * case names just the fields that matter to it. The notice cases then run through composerNotices
 * and compare keys or English words, while the rotation hook is rendered again with other keys and
 * task ids.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { readSession } from '../../api/coding/records/session'
import { event } from '../session/testing'
import { composerNotices } from './composer-notices'
import { attentionNotificationText, taskAttentionOf } from './task-attention'
import { useNoticeRotation } from './use-notice-rotation'

/**
 * The defaults make a completed task with a workspace, which has no notices by itself. The fields
 * are spread last and override them.
 */
const task = (fields: object) =>
  readSession({ id: 'a', model: 'm-1', workspace_path: '/w', status: 'completed', ...fields })

/**
 * The code travels in the error event, with no session event beside it. What is in more comes last
 * and can replace any of the facts.
 */
const noticesOf = (fields: object, code?: string, more: object = {}) =>
  composerNotices({
    session: task(fields),
    errorEvent: code ? event(1, 'error', { text: 'Broke off', data: { code } }) : undefined,
    isReopening: false,
    error: '',
    modelLabel: (id) => `Model ${id}`,
    ...more,
  })

const FAILED = { status: 'failed', run_status: 'failed' }

// Each row holds a name, the session's fields, the failure code and the expected keys. Their order
// matters, since it is the ranking.
test.each<[string, object, string | undefined, readonly string[]]>([
  ['a task without trouble', {}, undefined, []],
  ['a failure with a way on', FAILED, 'rate_limited', ['failure:rate_limited']],
  ['another failure', FAILED, 'segfault', ['recovery:paused']],
  [
    'one that never began',
    { ...FAILED, workspace_path: null },
    'insufficient_credits',
    ['failure:insufficient_credits', 'recovery:not-started'],
  ],
  ['one at work again', { status: 'running', run_status: 'running' }, 'rate_limited', []],
  ['a plan that is ready', { task_mode: 'plan' }, 'rate_limited', []],
  [
    'one that is brought back',
    { status: 'failed', run_status: 'recovering' },
    'rate_limited',
    ['recovery:reopening'],
  ],
  [
    'held writes and a queue',
    { writes_allowed: false, queued_instructions: [{ id: 'q' }] },
    undefined,
    ['writes-held', 'queue'],
  ],
  ['full access', { writes_allowed: false, permission_mode: 'full_access' }, undefined, []],
])('what speaks above the composer: %s', (_, fields, code, keys) =>
  expect(noticesOf(fields, code).map(({ key }) => key)).toEqual(keys),
)

test('who has a key of their own reads of their model, and of no service that they don’t use', () =>
  expect(noticesOf(FAILED, 'rate_limited')[0]?.title).toBe(
    'Model m-1 is receiving too many requests at once',
  ))

test('a failure says whose budget is used up, and of what', () => {
  const data = { status: 'failed', code: 'budget_exceeded', budget_scope: 'org' }
  // The status 'failed' is needed next to the code, or failureEvent would pass over this event.
  // Here there is no error event to fall back on.
  const sessionEvent = event(1, 'session', { data: { ...data, budget_model: 'b' } })
  const [notice] = noticesOf(FAILED, undefined, { sessionEvent })
  expect(notice?.title).toBe('Your organization’s budget is used up')
  expect(notice?.body).toMatch(/^Model b is blocked until an owner/)
})

test('one notice speaks; what is dismissed stays away until it is news', () => {
  const notices = (...keys: readonly string[]) =>
    keys.map((key) => ({ key, tone: 'warning', icon: 'warning' }) as const)
  const { result, rerender } = renderHook(
    ({ keys, id }) => useNoticeRotation(notices(...keys), id),
    { initialProps: { keys: ['a', 'b'], id: 'one' } },
  )
  // The key that speaks, and how many other visible notices wait behind it.
  const shown = () => [result.current.notice?.key, result.current.furtherCount]
  expect(shown()).toEqual(['a', 1])
  act(() => result.current.showNext())
  expect(shown()).toEqual(['b', 1])
  // Goes round: from b at index 1 the next is (1 + 1) % 2 = 0, so a speaks again before it is
  // dismissed.
  act(() => result.current.showNext())
  act(() => result.current.dismiss('a'))
  expect(shown()).toEqual(['b', 0])
  // With a gone from the list its dismissal is forgotten, so on its return it is news and speaks
  // first.
  rerender({ keys: ['b'], id: 'one' })
  rerender({ keys: ['a', 'b'], id: 'one' })
  expect(shown()).toEqual(['a', 1])
  act(() => result.current.dismiss('a'))
  // Dismissals belong to one task, so under another id the dismissed a speaks again.
  rerender({ keys: ['a', 'b'], id: 'two' })
  expect(shown()).toEqual(['a', 1])
})

// Each row holds a name, the task before, the task now and a word to find in the message. Null
// means that nothing is told.
test.each<[string, object, object, string | null]>([
  [
    'another approval',
    { pending_approval: { id: '1' } },
    { pending_approval: { id: '2' } },
    'approval',
  ],
  ['the same approval', { pending_approval: { id: '1' } }, { pending_approval: { id: '1' } }, null],
  ['the end', { status: 'running' }, { status: 'completed' }, 'finished'],
  ['a plan', { status: 'running' }, { status: 'completed', task_mode: 'plan' }, 'plan'],
  ['an archived task', { status: 'running' }, { status: 'failed', archived: true }, null],
])('who is elsewhere hears of %s', (_, before, now, told) => {
  const text = attentionNotificationText(task(before), task(now))
  // Silence becomes '', which the pattern ^$ matches and any message would fail.
  expect(text ?? '').toMatch(new RegExp(told ?? '^$'))
  // Without an earlier state there is nothing to compare with, so even a pending approval stays
  // untold.
  expect(attentionNotificationText(undefined, task(now))).toBeNull()
})

test('a question comes before an approval', () =>
  expect(
    taskAttentionOf(task({ pending_approval: { id: '1' }, pending_question: { id: '2' } }))?.key,
  ).toBe('question:2'))
