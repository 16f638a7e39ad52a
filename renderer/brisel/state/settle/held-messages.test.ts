/*
 * Checks which tasks lose their messages once more than fifty have been held. Tasks go straight
 * into the store and are then held one by one, either by hand or through a poll that finds a turn
 * begun elsewhere. A released task shows no messages and the status 'loading'. The mocked server
 * gives the same history for whatever task is asked for.
 */
import { expect, test, vi } from 'vitest'
import type { DisplayMessage } from '../../lib/turn/types'
import { makeMessage } from '../store/queue'
import { showTask } from '../store/selection'
import { findTask, setTasks } from '../store/tasks'
import { workOf } from '../store/work'
import { holdMessagesOf } from './held-messages'
import { pollInFlight } from './in-flight'

let running = ''
vi.mock('../../api/turns', async (load) => ({
  ...(await load<object>()),
  fetchInFlightList: async () => [{ conversation_id: running }],
  fetchInFlightStatus: async () => ({ in_flight: false }),
}))
vi.mock('../../api/conversations', async (load) => ({
  ...(await load<object>()),
  fetchSessionResult: async (id: string) => ({
    status: 'ok',
    task: { id, title: id, messages: stored },
  }),
}))

const stored: readonly DisplayMessage[] = [
  { id: 'q', role: 'user', content: 'How much flour?' },
  { id: 'a', role: 'assistant', content: 'Two sacks.' },
]
const unsent: DisplayMessage = { role: 'user', content: 'And butter?' }
const failure: DisplayMessage = { role: 'error', content: 'No answer' }

const OLD = {
  read: stored,
  'with an unsent message': [...stored, unsent],
  'with a failure': [...stored, failure],
  'at work': stored,
  // Connects a service: the server never hears of it.
  'tmp-connect-1': [{ role: 'assistant', content: 'Connect Drive' }],
} satisfies Record<string, readonly DisplayMessage[]>
const RECENT = Array.from({ length: 50 }, (_, at) => `recent ${at}`)

test('of tasks that nobody has opened for long, only what the server lacks stays in the window', () => {
  const all = [...Object.entries(OLD), ...RECENT.map((id) => [id, stored] as const)]
  setTasks(all.map(([id, messages]) => ({ id, title: id, messages, messagesStatus: 'loaded' })))
  workOf('at work').sending = makeMessage('Hi')
  for (const [id] of all) holdMessagesOf(id)
  const released = all.filter(([id]) => findTask(id)?.messages.length === 0).map(([id]) => id)
  // 55 tasks were held, so the five of OLD lie past the fifty that are kept. Four of them fail a
  // condition for release and keep their messages.
  expect(released).toEqual(['read'])

  // Release is tried only when some task is held, so an end of sending frees nothing by itself.
  // 'recent 0' just moves to the front, and the tasks past the fiftieth are looked at again.
  workOf('at work').sending = null
  holdMessagesOf('recent 0')
  expect(findTask('at work')).toMatchObject({ messages: [], messagesStatus: 'loading' })
})

test('of tasks that run by themselves, only the last ones stay in the window, and what is read', async () => {
  const runs = Array.from({ length: 60 }, (_, at) => `run ${at}`)
  setTasks(runs.map((id) => ({ id, title: id, messages: [], messagesStatus: 'loading' })))
  showTask('run 0')
  const isRead = (id: string) => findTask(id)?.messagesStatus === 'loaded'
  for (const id of runs) {
    running = id
    await pollInFlight()
    await expect.poll(() => isRead(id)).toBe(true)
  }
  // Runs 10 to 59 are the last fifty. Of the ten before them, run 0 keeps its messages because it
  // is the task on show.
  expect(runs.filter((id) => !isRead(id))).toEqual(runs.slice(1, 10))
})
