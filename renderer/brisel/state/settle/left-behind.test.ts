/*
 * Checks what comes back to the composers after a page was killed with messages still in its
 * queue. Most tests open a page, queue messages, then open a second one, which has fresh modules
 * but the same localStorage. What the mocked server holds or answers decides whether a message
 * returns as a draft or is dropped. Timers are faked, so waits and retries run without real delay.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DisplayMessage, QueuedMessage } from '../../lib/turn/types'

// Each load reads many modules, which takes its time on a busy machine.
vi.setConfig({ testTimeout: 30_000 })

/** What the server has of each task. */
let stored: Readonly<Record<string, readonly DisplayMessage[]>> = {}
/**
 * Not set back between tests, so a test that turns it off has to turn it on again.
 */
let isServerThere = true
vi.mock('../../api/turns', async (load) => ({
  ...(await load<object>()),
  fetchInFlightStatus: async (id: string) => ({ in_flight: id === 'running' }),
}))
vi.mock('../../api/conversations', async (load) => ({
  ...(await load<object>()),
  // Tells three cases apart: a server that cannot be reached, a task that it does not know, and a
  // task that it knows. An id without the prefix 'a_' counts as known even with nothing stored,
  // and then has no messages.
  fetchSessionResult: async (id: string) => {
    if (!isServerThere) return { status: 'unavailable', code: 0 }
    const task = { id, title: '', messages: stored[id] ?? [] }
    // A task that has only begun is called by its first message.
    return stored[id] || !id.startsWith('a_') ? { status: 'ok', task } : { status: 'not_found' }
  },
  fetchSessions: async () => Object.keys(stored).map((id) => ({ id, createdAt: Date.now() })),
}))

beforeEach(() => {
  vi.useFakeTimers()
  stored = {}
  localStorage.clear()
})
afterEach(() => vi.useRealTimers())

/** One load of the page. It goes without a word: nothing tells a killed one. */
async function openPage() {
  // Timers of the page before would go on running beside the new one, as a killed page's never
  // could.
  vi.clearAllTimers()
  vi.resetModules()
  // Imported only after the reset, so that each load gets its own state. A static import would
  // share one instance between both pages.
  const [leftBehind, drafts, queue, tasks, composer] = await Promise.all([
    import('./left-behind'),
    import('../../../lib/drafts/composer-drafts'),
    import('../store/queue'),
    import('../store/tasks'),
    import('../store/composer'),
  ])
  leftBehind.watchUnsent()
  // The extra fields are spread last, so a test can override the state, the time of sending or the
  // id.
  const send = (taskId: string, text: string, more: Partial<QueuedMessage> = {}) =>
    queue.enqueueMessage(taskId, { ...queue.makeMessage(text), ...queue.leaving('sent'), ...more })
  return { send, ...leftBehind, ...drafts, ...queue, ...tasks, ...composer }
}

test('what had not reached the server when the page was killed is back in its composer', async () => {
  const page = await openPage()
  page.send('tmp-1', 'Plan the party')
  page.send('known', 'Add a band')
  const attachments = [{ id: 'plan', source: 'gdrive' }]
  // This one was still waiting and had never left. It comes back below the sent one, in the order
  // of the queue.
  page.send('known', 'And a cake', { attachments, state: 'waiting', sentAt: undefined })
  page.send('done', 'Thanks')
  page.clearQueue('done')

  const next = await openPage()
  await vi.waitFor(() => expect(next.getComposerDraft('known')).toBe('Add a band\nAnd a cake'))
  expect([next.getComposerDraft('new'), next.getComposerDraft('done')]).toEqual([
    'Plan the party',
    '',
  ])
  await vi.waitFor(() => expect(next.composerAttachments('known')).toEqual(attachments))
  // The stored record has to go once its messages are drafts again, or the next load would find
  // them there too.
  await vi.waitFor(() => expect(Object.keys(localStorage).join()).not.toContain('unsent'))
})

test('a message that a turn had taken is back, unless the turn still has it', async () => {
  const page = await openPage()
  for (const id of ['lost', 'running', 'done']) page.send(id, 'And a cake', { state: 'taken' })
  page.clearQueue('done')

  const next = await openPage()
  // Two of the three drafts are expected to be empty, which they also are before anything was
  // restored. The wait for stored drafts makes the check mean something.
  await vi.waitFor(() => expect(localStorage.getItem('vekko.composerDrafts')).not.toBeNull())
  expect(['lost', 'running', 'done'].map(next.getComposerDraft)).toEqual(['And a cake', '', ''])
})

test('what the server has after all does not come back', async () => {
  const page = await openPage()
  page.send('tmp-1', 'Plan the party')
  page.send('known', 'Add a band')
  const has = (content: string) => [{ role: 'user', content, createdAt: Date.now() }] as const
  // The first message was queued under 'tmp-1', but the server has it in a task called 'party', so
  // the id alone cannot show that it arrived.
  stored = { party: has('Plan the party'), known: has('Add a band') }

  // It may only just be starting.
  isServerThere = false
  // For the first three seconds the server answers nothing, which must not count as proof that the
  // messages are missing.
  const next = await openPage()
  await vi.advanceTimersByTimeAsync(3000)
  isServerThere = true
  await vi.advanceTimersByTimeAsync(3000)
  // Empty drafts alone would not show that the question was settled. With nothing left in storage,
  // no later load can bring the messages back.
  expect(localStorage).toHaveLength(0)
  expect([next.getComposerDraft('new'), next.getComposerDraft('known')]).toEqual(['', ''])
})

test('what an earlier version left behind is back as well', async () => {
  const record = (fields: object) =>
    JSON.stringify({ version: 1, organizationEpoch: null, ...fields })
  const sentAt = Date.now()
  const messages = [
    { id: 'x7f3k2pq', taskId: 'known', text: 'Add a band', sentAt },
    { id: 'q_mf2k1_ab3d', taskId: 'known', text: 'And a cake', sentAt: null },
    { id: 'k2m4n6p8', taskId: 'done', text: 'Thanks', sentAt },
  ]
  localStorage.setItem(
    'vekko.composerDrafts',
    record({ drafts: { known: 'Half a', done: 'Thanks' } }),
  )
  // Two messages belong to 'known', where the server has nothing: they are added below the draft
  // 'Half a', one to a line. The one for 'done' is on the server, so the equal text in that draft
  // has to go.
  localStorage.setItem('vekko.composerDrafts.unsent.gone', record({ messages }))
  stored = { done: [{ role: 'user', content: 'Thanks', createdAt: sentAt }] }
  const page = await openPage()
  await vi.waitFor(() =>
    expect(page.getComposerDraft('known')).toBe('Half a\nAdd a band\nAnd a cake'),
  )
  await vi.waitFor(() => expect(page.getComposerDraft('done')).toBe(''))
})

test('the first message of a task that the server never got is back where the next one begins', async () => {
  const page = await openPage()
  // Imported after the page was opened, so that it is the same instance that this page's modules
  // use.
  const { holdConversationId } = await import('../store/held-ids')
  holdConversationId('a_new')
  page.send('a_new', 'Plan the party')
  const next = await openPage()
  // The server answers 'not_found' for this id, so there is no task whose composer could take the
  // text.
  await vi.waitFor(() => expect(next.getComposerDraft('new')).toBe('Plan the party'))
})

test('a composer that had not yet forgotten what it sent is empty', async () => {
  const page = await openPage()
  page.setComposerDraft('known', 'Add a band')
  page.setComposerDraft('other', 'Add a band')
  // The message carries the id of the draft that it was sent from. That ties it to 'known', while
  // 'other' holds the same text and must keep it.
  page.send('known', 'Add a band', { id: page.draftIdOf('known') })
  stored = { known: [{ role: 'user', content: 'Add a band', createdAt: Date.now() }] }
  const next = await openPage()
  await vi.waitFor(() => expect(next.getComposerDraft('known')).toBe(''))
  expect(next.getComposerDraft('other')).toBe('Add a band')
})

test('what was being written in a deleted task goes on in a new one, without files that went with the task', async () => {
  const page = await openPage()
  const onDrive = { id: 'plan', source: 'gdrive' }
  page.setComposerDraft('gone', 'And a cake')
  page.returnAttachments('gone', [{ id: 'list', source: 'file' }, onDrive])
  page.moveToNewTask('gone')
  expect(page.getComposerDraft('new')).toBe('And a cake')
  // The attachment with the source 'file' stays behind, and the one from the drive moves along
  // with the text.
  expect(page.composerAttachments('new')).toEqual([onDrive])
})
