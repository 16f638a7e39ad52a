// @vitest-environment jsdom
// What the App does with tasks and turns, against the local server: everything but the window.
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { isAsking } from '../../renderer/brisel/lib/turn/open-question'
import { openPage, startServer } from './tools/app-trial'

type Page = Awaited<ReturnType<typeof openPage>>

/**
 * Runs the check every 10 ms until it no longer throws. After 90 seconds the check's last error
 * fails the test.
 */
const until = (check: () => void) => vi.waitFor(check, { timeout: 90_000, interval: 10 })

/**
 * Comes back while the turn still runs, as soon as its answer has a first step. The id is read
 * after that wait, because a new task begins under a temporary one that is replaced during the
 * turn.
 */
async function startAndWork(page: Page, text: string): Promise<string> {
  await page.startNewTask(text)
  await until(() => expect(page.last()?.steps?.length).toBeGreaterThan(0))
  return page.only().id
}

/**
 * The id follows from the name, so two files in one test need different names to be told apart.
 * pendingFile holds the content itself, still to be sent.
 */
const aFile = (name: string) => ({
  id: `local-${name}`,
  name,
  source: 'file',
  pendingFile: new File(['Sesame, flour, salt'], name, { type: 'text/plain' }),
})

test('a task gets its id in the middle of its first turn, and stays one task', async () => {
  const server = await startServer(20)
  const page = await openPage(server.port)
  await page.startNewTask('/scenario hello')
  // This must be read straight after the start, while the turn has not named the task yet.
  const temporary = page.only().id
  expect(temporary).toMatch(/^tmp-/)
  expect(page.selection.get()).toMatchObject({ route: 'task', activeTaskId: temporary })
  // Written under the temporary id, this draft has to be found under the final one below.
  page.setComposerDraft(temporary, 'Half a sen')
  // The server's list may name the task before its own turn does.
  while (page.rows() !== 'user assistant') await page.refreshData()
  // The loop above refreshes without a pause, so the list can bring the task at any moment of the
  // turn. If it were not recognised as the one begun here, there would be two now.
  expect(page.tasks.get()).toHaveLength(1)
  const { id, status } = page.only()
  expect(status).toBe('idle')
  expect(page.selection.get().activeTaskId).toBe(id)
  expect(page.getComposerDraft(id)).toBe('Half a sen')
  // The composer that sends it may have been drawn under the first id.
  page.setComposerDraft(temporary, '')
  // The temporary id still leads to the same draft: emptying it there empties it under the final
  // id as well.
  expect(page.getComposerDraft(id)).toBe('')
  expect(page.inFlightIds.get().size).toBe(0)

  await page.sendInTask('/scenario markdown', [])
  await until(() => expect(page.rows()).toBe('user assistant user assistant'))
  // Opening a task whose rows are already here must neither double them nor drop any.
  await page.open(id)
  expect(page.rows()).toBe('user assistant user assistant')
})

test('whoever has gone on is not led back to the task that they sent', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  // Not awaited yet, so that the step below falls into the time in which the message is being
  // sent.
  const sent = page.startNewTask('/scenario hello')
  page.noteStep()
  await sent
  // The send has ended without changing the route, and yet its turn runs on to a whole answer.
  expect(page.selection.get().route).toBe('home')
  await until(() => expect(page.rows()).toBe('user assistant'))
})

test('while an answer streams, only its own row is new', async () => {
  const server = await startServer(20)
  const page = await openPage(server.port)
  await startAndWork(page, '/scenario hello')
  await until(() => expect(page.rows()).toBe('user assistant'))
  await page.sendInTask('/scenario long', [])
  await until(() => expect(page.last()?.steps?.length).toBeGreaterThan(0))
  // The rows and the list are kept as they are now, to be compared by identity afterwards. An
  // equal copy would not do: a row that is a new object counts as changed.
  const before = page.only().messages
  const listed = page.listedTasks.get()
  // Once the last row is another object, at least one update of the stream has arrived, and the
  // comparison below says something.
  await until(() => expect(page.last()).not.toBe(before.at(-1)))
  const after = page.only().messages
  // The last row is left out because it is the one that may change. With four rows, the first
  // three must be the very objects from before.
  expect(after.slice(0, -1).every((row, index) => row === before[index])).toBe(true)
  expect(page.listedTasks.get()).toBe(listed)
})

test('what is written while the agent asks is the answer, and keeps its files', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  await page.startNewTask('/scenario question')
  // Before there are steps this gives undefined, on which toContain fails, and until tries again.
  await until(() => expect(page.last()?.steps?.map(({ badge }) => badge)).toContain('AskUser'))
  const file = aFile('notes.txt')
  // The text answers the open question, so no second user row appears. An answer takes no files
  // along: the call still gives true, but a warning is shown and the file stays in the composer.
  expect(await page.sendInTask('Blue, please', [file])).toBe(true)
  await until(() => expect(page.rows()).toBe('user assistant'))
  expect(page.last()?.content).toContain('Blue, please')
  expect(page.told).toMatchObject([{ type: 'warning' }])
  expect(page.composerAttachments(page.only().id)).toMatchObject([{ id: file.id }])
})

test('what waited when the agent asks goes to the composer as the answer', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  await page.startNewTask('/scenario question')
  await until(() => expect(page.last()?.steps?.map(({ badge }) => badge)).toContain('AskUser'))
  const { id } = page.only()
  // The first question keeps the turn open for as long as it takes to queue the second, and an answer.
  const waiting = { skipPendingAnswer: true }
  // With skipPendingAnswer both messages go into the queue, although a question is open that they
  // would otherwise answer.
  await page.sendInTask('/scenario question', [], waiting)
  await page.sendInTask('Blue', [aFile('notes.txt')], waiting)
  expect(page.queueOf(id)).toHaveLength(2)
  // Without the option this answers the first question. That turn ends, the queued question is
  // sent, and when it asks in its turn, "Blue" is moved from the queue to the composer with its
  // file.
  await page.sendInTask('By date', [])
  await until(() => expect(page.queueOf(id)).toEqual([]))
  expect(page.getComposerDraft(id)).toBe('Blue')
  expect(page.composerAttachments(id)).toHaveLength(1)
  // The third row is the queued question, the fourth its turn, which still waits for an answer.
  // "Blue" was not sent by itself.
  expect(page.rows()).toBe('user assistant user _streaming')
})

test('messages wait for the running turn, or join it when the person says so', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  const id = await startAndWork(page, '/scenario long')
  await page.sendInTask('Mind the allergens', [])
  await page.sendInTask('/scenario hello', [aFile('list.txt')])
  const reasons = () => page.queueOf(id).map(({ queuedReason }) => queuedReason)
  // Each waits for a reason of its own: the plain text as low_confidence, the other because it
  // carries a file.
  await until(() => expect(reasons()).toEqual(['low_confidence', 'attachments']))
  // Only the first is handed to the running turn. It leaves the queue at once, while the one with
  // the file waits for the turn's end.
  await page.handleAddQueuedToTask(id, page.queueOf(id)[0]?.id ?? '')
  expect(page.queueOf(id)).toHaveLength(1)
  // Three messages were written but only two user rows appear, since the one that joined has no
  // row of its own. It stands among the steps of the first answer.
  await until(() => expect(page.rows()).toBe('user assistant user assistant'))
  // The leading comma skips the first user row: first is the answer to it, second the queued
  // message that was sent afterwards.
  const [, first, second] = page.only().messages
  expect(first?.steps).toContainEqual(
    expect.objectContaining({ data: expect.objectContaining({ text: 'Mind the allergens' }) }),
  )
  expect(second?.attachments).toMatchObject([{ name: 'list.txt' }])
  expect(page.queueOf(id)).toEqual([])
})

test('a stop ends the turn here and there, and gives back what waited, and what was not read', async () => {
  const server = await startServer(5)
  const page = await openPage(server.port)
  const id = await startAndWork(page, '/scenario long')
  await page.sendInTask('Mind the allergens', [])
  await until(() => expect(page.queueOf(id)).toMatchObject([{ state: 'waiting' }]))
  await page.handleAddQueuedToTask(id, page.queueOf(id)[0]?.id ?? '')
  // The message has left the queue and is on its way to the turn, but has not been read. That is
  // the state in which the stop below must still give it back.
  expect(page.outgoingOf(id)).toMatchObject([{ state: 'taken' }])
  await page.sendInTask('Too late', [])
  await page.stopTask({ taskId: id })
  // Checked without waiting: when stopTask is done, the streaming row has already become an answer
  // marked as stopped.
  expect(page.rows()).toBe('user assistant')
  expect(page.last()).toMatchObject({ incompleteReason: 'user_stopped' })
  expect(page.outgoingOf(id)).toEqual([])
  // What was on its way comes before what still waited, each on a line of its own, so the draft
  // keeps the order in which they were written.
  expect(page.getComposerDraft(id)).toBe('Mind the allergens\nToo late')
  // Nothing runs on that would refuse the next message.
  await page.sendInTask('/scenario hello', [])
  await until(() => expect(page.rows()).toBe('user assistant user assistant'))
})

// Each row holds the word for the test's name, the way to end the task, and how many tasks are
// left: a stopped one stays in the list, a deleted one does not.
test.for([
  ['stopped', (page: Page, id: string) => page.stopTask({ taskId: id }), 1],
  ['deleted', (page: Page, id: string) => page.performDeleteTask(id), 0],
] as const)('a task can be %s before the server has named it', async ([, end, left]) => {
  const server = await startServer(5)
  const page = await openPage(server.port)
  await page.startNewTask('/scenario long')
  // Called straight after the start, so the id handed over is still the temporary one, which the
  // server does not know.
  await end(page, page.only().id)
  // Both calls ask the server anew. A turn that still ran there would be in flight again, and a
  // deleted task would be back in the list.
  await page.pollInFlight()
  expect(page.inFlightIds.get().size).toBe(0)
  await page.refreshData()
  expect(page.tasks.get()).toHaveLength(left)
})

test('a task can be renamed before the server has named it, and says when it could not be', async () => {
  const server = await startServer(100)
  const page = await openPage(server.port)
  await page.startNewTask('/scenario hello')
  // The spaces around the name are dropped. The new title must also outlast the turn and the
  // refresh below, either of which could bring another one from the server.
  await page.renameTask(page.only().id, ' Bread ')
  await until(() => expect(page.rows()).toBe('user assistant'))
  await page.refreshData()
  expect(page.only().title).toBe('Bread')
  await server.kill()
  // The server is gone, so the title falls back to "Bread" and the person is told. Otherwise the
  // page would show a name that was never stored.
  await page.renameTask(page.only().id, 'Cake')
  expect(page.only().title).toBe('Bread')
  expect(page.told).toMatchObject([{ type: 'danger', title: 'Could not update this task.' }])
})

test('a message that is stopped before it leaves stays to be read', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  await page.startNewTask('/scenario long', { attachments: [aFile('list.txt')] })
  await page.stopTask({ taskId: page.only().id })
  // The row of the message is the last one, so no answer follows it, and _unsent marks that it did
  // not leave. The task is idle again and can take another message.
  await until(() => expect(page.last()).toMatchObject({ role: 'user', _unsent: true }))
  expect(page.only().status).toBe('idle')
})

test('a lost connection ends with the whole answer, once', async () => {
  const server = await startServer(20)
  const page = await openPage(server.port)
  const id = await startAndWork(page, '/scenario long')
  // Queued behind the running turn, this one must outlive the break of the connection.
  await page.sendInTask('/scenario hello', [aFile('list.txt')])
  await server.cutOff()
  // This error row is only for the time being: it stands there while the page tries to reach the
  // server, and gives way to the answer.
  await until(() => expect(page.last()).toMatchObject({ role: 'error', _reconnecting: true }))
  await page.sendInTask('/scenario markdown', [])
  // What waits is not thrown at a server that is still at it.
  expect(page.queueOf(id)).toHaveLength(2)
  // The turn goes on in its own row, and the error row is gone. Both queued messages are still
  // held back, as there is only one exchange.
  await until(() => expect(page.rows()).toBe('user _streaming'))
  // The exact order proves that nothing was read twice: the first exchange, then the two queued
  // messages, each with one answer.
  await until(() => expect(page.rows()).toBe('user assistant user assistant user assistant'))
  expect(page.only().messages[1]?.content).toContain('All labels are checked')
})

test('an answer that was finished out of reach is read once its server can be reached', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  await startAndWork(page, '/scenario long')
  await server.cutOff(2000)
  // No error row may stay behind. The closing words of the long answer, checked next, show that it
  // is whole and not just what had arrived before the break.
  await until(() => expect(page.rows()).toBe('user assistant'))
  expect(page.last()?.content).toContain('All labels are checked')
})

test('a server that was killed and comes back tells what it had done', async () => {
  const server = await startServer(20)
  const page = await openPage(server.port)
  await startAndWork(page, '/scenario long')
  await server.kill()
  // The kill must have been noticed before the restart, so that the page comes back from a lost
  // connection.
  await until(() => expect(page.last()).toMatchObject({ role: 'error', _reconnecting: true }))
  await server.restart()
  await until(() => expect(page.last()?.code).toBe('turn_lost'))
  // What the turn had done stays as an answer, and the error stands after it instead of in its
  // place.
  expect(page.rows()).toBe('user assistant error')
  await page.sendInTask('/scenario hello', [])
  await until(() => expect(page.rows()).toBe('user assistant error user assistant'))
})

test('a message that never reached the server can be sent again', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  await page.refreshData()
  await server.kill()
  await page.startNewTask('/scenario hello')
  // Put straight into the queue, behind a first message that is about to fail.
  page.enqueueMessage(page.only().id, page.makeMessage('/scenario hello'))
  await until(() => expect(page.last()?.code).toBe('brisel_unavailable'))
  // After the failure the queued message is not sent by itself. It becomes unconfirmed and stays
  // until the person decides.
  await until(() => expect(page.queueOf(page.only().id)).toMatchObject([{ state: 'unconfirmed' }]))
  await server.restart()
  await page.sendInTask('/scenario hello', [])
  // The new message went past the unconfirmed one, which is still in the queue.
  await until(() => expect(page.rows()).toBe('user error user assistant'))
  // Only this second message reached the server, so only now does the task have an id from there.
  // It is read again because the temporary one is replaced.
  const { id } = page.only()
  expect(id).not.toMatch(/^tmp-/)
  page.handleResendQueued(id, page.queueOf(id)[0]?.id ?? '')
  await until(() => expect(page.rows()).toBe('user error user assistant user assistant'))

  // In a task that the server knows it is looked for first.
  await server.kill()
  await page.sendInTask('Is anybody there?', [])
  // Here the page first tries to reach the server, unlike in the new task above, which failed with
  // brisel_unavailable at once. Only when the restarted server turns out not to have the message
  // does the row become a final error.
  await until(() => expect(page.last()).toMatchObject({ _reconnecting: true }))
  await server.restart()
  await until(() => expect(page.last()?.code).toBe('worker_unresponsive'))
})

test('after a reload, a task that waits for the person still says so', async () => {
  const server = await startServer()
  const first = await openPage(server.port)
  await first.startNewTask('/scenario question')
  await until(() => expect(isAsking(first.only())).toBe(true))
  first.leave()

  const second = await openPage(server.port)
  // The second page starts without the first one's state: the refresh brings the task, the poll
  // the turn that is still open in it.
  await second.refreshData()
  await second.pollInFlight()
  await until(() => expect(isAsking(second.only())).toBe(true))
  expect(second.rows()).toBe('user _streaming')
})

test('a reload in mid-answer loses nothing, and a restart finds everything', async () => {
  const server = await startServer(20)
  const first = await openPage(server.port)
  const id = await startAndWork(first, '/scenario long')
  await first.sendInTask('Mind the allergens', [aFile('list.txt')])
  first.leave()

  const second = await openPage(server.port)
  // A queue does not live on as a queue after a reload. Its text comes back as the draft of the
  // task, for the person to send.
  await until(() => expect(second.getComposerDraft(id)).toBe('Mind the allergens'))
  await second.refreshData()
  await second.open(second.only().id)
  expect(second.last()?.role).toBe('_streaming')
  await until(() => expect(second.rows()).toBe('user assistant'))

  await server.kill()
  await server.restart()
  const third = await openPage(server.port)
  await third.refreshData()
  await third.open(third.only().id)
  // The third page has never seen the stream, so its rows come from what the restarted server
  // kept. Text and step labels must equal those that the second page ended with.
  expect(third.rows()).toBe('user assistant')
  expect(third.last()?.content).toBe(second.last()?.content)
  const labels = (page: Page) => page.last()?.steps?.map(({ label }) => label)
  expect(labels(third)).toEqual(labels(second))
})

test('a task whose messages cannot be had says so, until they can', async () => {
  const server = await startServer(100)
  const first = await openPage(server.port)
  await first.startNewTask('/scenario hello')
  await until(() => expect(first.rows()).toBe('user assistant'))
  const page = await openPage(server.port)
  // This page loads only the list, so it knows the task but none of its messages when the server
  // goes.
  await page.reloadTasks()
  const { id } = page.only()
  const { result } = renderHook(page.useShownConversation)
  await server.kill()
  // act lets React apply the updates before the hook's result is read. Without it, the state could
  // still be the one from before.
  await act(() => page.open(id))
  expect(result.current.state).toBe('error')
  await server.restart()
  // A failed load is not final: opening the same task again asks once more.
  await act(() => page.open(id))
  expect(result.current.state).toBe('ready')
})

test('an exchange is deleted with its answer, and the others stay', async () => {
  const server = await startServer(100)
  const page = await openPage(server.port)
  await page.startNewTask('/scenario hello')
  await until(() => expect(page.rows()).toBe('user assistant'))
  await page.sendInTask('/scenario markdown', [])
  await until(() => expect(page.rows()).toBe('user assistant user assistant'))
  const { id, messages } = page.only()
  // Not awaited here, because the call waits for its dialog: awaiting it before the dialog is
  // closed would never end. close(true) on the next line confirms.
  const deleted = page.requestDeleteTurn(id, messages[0]?.id ?? '')
  page.shownDialogs.get()[0]?.close(true)
  await deleted
  // Four rows become two: slice(2) leaves out the deleted question and its answer. Equal ids show
  // that the later rows are the same as before.
  expect(page.only().messages.map((row) => row.id)).toEqual(messages.slice(2).map((row) => row.id))
  expect(page.told).toEqual([])
})

test('what the server never got outlives the deletion of another exchange, and the page', async () => {
  const server = await startServer(100)
  const page = await openPage(server.port)
  await page.startNewTask('/scenario hello')
  await until(() => expect(page.rows()).toBe('user assistant'))
  await server.kill()
  await page.sendInTask('Is anybody there?', [])
  await until(() => expect(page.last()).toMatchObject({ _reconnecting: true }))
  await server.restart()
  await until(() => expect(page.last()?.code).toBe('worker_unresponsive'))
  const { id, messages } = page.only()
  const deleted = page.requestDeleteTurn(id, messages[0]?.id ?? '')
  page.shownDialogs.get()[0]?.close(true)
  await deleted
  // The server has no record of this message, so a list taken from there alone would lose it. The
  // page has to keep its own rows besides.
  expect(page.rows()).toBe('user error')
  expect(page.only().messages[0]?.content).toBe('Is anybody there?')

  await server.kill()
  await page.startNewTask('Which yeast is best?')
  await until(() => expect(page.last()?.code).toBe('brisel_unavailable'))
  // This task exists in the page only, so its message and its draft would both be lost with the
  // page.
  page.setComposerDraft(page.only().id, 'And which cake?')
  page.leave()

  const next = await openPage(server.port)
  await next.refreshData()
  // The server knows this task, so the unsent text returns as its draft.
  await until(() => expect(next.getComposerDraft(id)).toBe('Is anybody there?'))
  // No task is left for this text to belong to, so it goes to the composer for a new one: the
  // unsent message first, then the draft.
  await until(() =>
    expect(next.getComposerDraft('new')).toContain('Which yeast is best?\nAnd which cake?'),
  )
})

test('a task that the server keeps comes back with its draft', async () => {
  const server = await startServer(100)
  const page = await openPage(server.port)
  await page.startNewTask('/scenario hello')
  await until(() => expect(page.rows()).toBe('user assistant'))
  const { id } = page.only()
  page.setComposerDraft(id, 'Not sent yet')
  await server.kill()
  // The deletion cannot reach the server, so it is taken back: the task returns with both messages
  // and the draft, which must not have been thrown away beforehand.
  await page.performDeleteTask(id)
  expect(page.only().messages).toHaveLength(2)
  expect(page.getComposerDraft(id)).toBe('Not sent yet')
  const description = "The server isn't answering"
  expect(page.told).toMatchObject([{ type: 'danger', timeout: 0, description }])
})

test('a call hears the answers to what it asked, one after the other', async () => {
  const server = await startServer()
  const page = await openPage(server.port)
  // Awaiting the send gives only the task and a promise of its answer. The second message can thus
  // be sent before the first answer is there, and each promise must get its own.
  const first = await page.sendForCall('/scenario long')
  const second = await page.sendForCall('/scenario hello')
  expect(await first.answer).toContain('All labels are checked')
  expect(await second.answer).toContain('Hello!')
  const third = await page.sendForCall('/scenario long')
  // The expectation is attached before the stop. Otherwise the promise could reject while nothing
  // listens, which counts as an unhandled rejection.
  const stopped = expect(third.answer).rejects.toThrow('The task was stopped.')
  await page.stopTask({ taskId: third.taskId })
  await stopped
})

test('a message about an artifact goes to the task that made it', async () => {
  const server = await startServer(100)
  const maker = await openPage(server.port)
  await maker.startNewTask('/scenario page')
  await until(() => expect(maker.rows()).toBe('user assistant'))

  // This page has only loaded the artifacts and holds no task yet, so the one that made the
  // artifact must be found by its id.
  const page = await openPage(server.port)
  await page.reloadArtifacts()
  const [artifact = {}] = page.artifacts.get()
  const conversationId = maker.only().id
  expect(artifact).toMatchObject({ originConversationId: conversationId })
  await page.sendFromArtifact({ artifact, prompt: '/scenario hello', conversationId })
  // Four rows mean that the earlier exchange was loaded and the new one added to it. Without a
  // conversationId, the next message begins a task of its own.
  await until(() => expect(page.rows()).toBe('user assistant user assistant'))
  await page.sendFromArtifact({ artifact, prompt: '/scenario hello' })
  await until(() => expect(page.rows()).toBe('user assistant'))
  expect(page.tasks.get()).toHaveLength(2)

  // The server does not know a task yet whose first message got lost.
  const toNewTask = { artifact, prompt: '/scenario hello', conversationId: 'own' }
  await server.kill()
  await page.sendFromArtifact(toNewTask)
  await until(() => expect(page.rows()).toBe('user error'))
  await server.restart()
  // The same id is used again, now that the server answers. The message joins the failed task in
  // the page instead of starting another, so the error row stays before it.
  expect(await page.sendFromArtifact(toNewTask)).toBe(true)
  await until(() => expect(page.rows()).toBe('user error user assistant'))
})

test('a scheduled run that failed is told of, and leads to its task', async () => {
  const server = await startServer(100)
  const page = await openPage(server.port)
  const schedule = { title: 'Digest', prompt: '/scenario failure', cadence: 'daily' }
  // An hour ahead, so that during the test the schedule runs only when it is told to.
  const next_run_at = new Date(Date.now() + 3_600_000).toISOString()
  const { id } = await page.createSchedule({ ...schedule, timezone: 'UTC', next_run_at })
  await page.runScheduleNow(String(id))
  // The notice is on the server before the page begins to watch, so it must be told of although it
  // is not new.
  await vi.waitFor(async () => expect((await page.fetchNotices())?.unreadCount).toBe(1))
  const end = page.watchServerNotices()
  await until(() => expect(page.told).toMatchObject([{ type: 'danger' }]))
  expect(page.serverNotices.get()).toMatchObject({ available: true, unreadCount: 1 })
  await page.showNotices()
  const [notice] = page.serverNotices.get().notices
  if (notice) await page.openNotice(notice)
  end()
  expect(page.selection.get()).toMatchObject({ route: 'task', activeTaskId: page.only().id })
  // First the page's own count, then the server's: a notice that was read only in the page would
  // be unread again after a reload.
  expect(page.serverNotices.get().unreadCount).toBe(0)
  expect((await page.fetchNotices())?.unreadCount).toBe(0)
})
