/*
 * Plays a page killed in the middle of starting a task, then a second load that compares the
 * leftover start with the tasks on the server. The two loads share only localStorage; modules are
 * loaded afresh for each. What counts at the end is whether the draft text is kept or emptied.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CodingEvent } from '../../../api/coding/records/events'
import { readSession } from '../../../api/coding/records/session'

beforeEach(() => localStorage.clear())
afterEach(() => vi.restoreAllMocks())

/** One load of the page. Nothing tells it when it is killed. */
async function openPage(prompts: Readonly<Record<string, string>> = {}) {
  // Drops the module cache, so state held in memory is lost as in a real reload. The client is
  // imported after this, along with the others, so that the spies sit on the same codingApi they
  // use.
  vi.resetModules()
  const [starts, drafts, { codingApi }] = await Promise.all([
    import('./unanswered-start'),
    import('../../composer/task-draft'),
    import('../../../api/coding/client'),
  ])
  // Keys of prompts are creation dates. Each id is the position in that record, which lets the
  // events mock find the text again through Number(id).
  const tasks = Object.keys(prompts).map((at, id) => readSession({ id: `${id}`, created_at: at }))
  const sessions = vi.spyOn(codingApi, 'sessions').mockResolvedValue(tasks)
  vi.spyOn(codingApi, 'events').mockImplementation(async (id) => {
    const text = Object.values(prompts)[Number(id)]
    const items = [{ seq: 1, type: 'user_message', phase: 'completed', text }] as never
    return { next_seq: 2, items: items as readonly CodingEvent[] }
  })
  return { ...starts, ...drafts, sessions }
}

// The second column is the draft text expected afterwards. A task from 2999 counts as later than
// the start, one from 2020 as earlier, so the same words there do not empty the draft.
test.each([
  ['has it', '', { '2999-01-01': 'Sort the ferries' }],
  ['has another one', 'Sort the ferries', { '2999-01-01': 'Something else' }],
  [
    'has only begun the same one long ago',
    'Sort the ferries',
    { '2020-01-01': 'Sort the ferries' },
  ],
])('a page was killed while it began a task, and the server %s', async (_, left, prompts) => {
  const page = await openPage()
  page.writeDraftText('new', 'Sort the ferries')
  // The promise never settles and is not awaited, so the start stays unanswered when the next page
  // opens.
  void page.whileUnanswered(() => new Promise(() => undefined))

  const next = await openPage(prompts)
  next.settleUnansweredStarts()
  // Settling goes on in the background; the draft is read only after the stored start has gone.
  await vi.waitFor(() => expect(Object.keys(localStorage).join()).not.toContain('codeTaskStart'))
  expect(next.readTaskDraft('new').text).toBe(left)
})
