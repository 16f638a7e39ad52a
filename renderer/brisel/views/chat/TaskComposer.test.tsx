/*
 * Sends two messages in one task while the server is held back, goes to another task, and then
 * lets the server answer. The second message has to stay in the queue of the task where it was
 * typed, and the other task must get nothing.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'

const server = tryApi()

test('a message that waits for the one before it stays in its task', async () => {
  const { TaskComposer } = await import('./TaskComposer')
  const { queueOf } = await import('../../state/store/queue')
  const { selection } = await import('../../state/store/selection')
  const { findTask, setTasks } = await import('../../state/store/tasks')
  const show = (activeTaskId: string) =>
    selection.set({ route: 'task', activeTaskId, selectedScheduleId: null })
  setTasks(['one', 'two'].map((id) => ({ id, title: id, messages: [], messagesStatus: 'loaded' })))
  show('one')
  // The empty function is replaced at once, because a promise runs its executor while it is being
  // made.
  let arrive = () => {}
  const isReady = new Promise<void>((resolve) => (arrive = resolve))
  // Each request waits here until `arrive()` is called, so the first message is still under way
  // when the view changes.
  server.answer(async ({ path }, response) => {
    await isReady
    if (path.includes('health')) response.writeHead(200).end('{"status":"ok"}')
  })
  const { rerender } = render(<TaskComposer taskId="one" />)
  await userEvent.type(screen.getByRole('textbox'), 'First{Enter} and second{Enter}')
  show('two')
  rerender(<TaskComposer taskId="two" />)
  arrive()
  // The space typed before "and second" is gone by the time the message is queued.
  const waiting = () => queueOf('one').map(({ text }) => text)
  await expect.poll(waiting).toEqual(['and second'])
  expect(findTask('two')?.messages).toEqual([])
})
