/*
 * Runs performDeleteTask against a mocked conversation API: once for a task with a server id,
 * whose deletion first fails and then succeeds, and once for a task that still has a temporary id.
 * The isServerThere flag decides whether the mocked deletion throws, and the ids that got through
 * collect in an array for the second test.
 */
import { expect, test, vi } from 'vitest'
import { makeTemporaryId } from '../../../lib/temporary-id'
import { host } from '../../../platform/host'
import { findTask, setTasks } from '../store/tasks'
import { nameOnServer, workOf } from '../store/work'
import { performDeleteTask } from './delete-task'

let isServerThere = false
const deleted: string[] = []
vi.mock('../../api/conversations', async (load) => ({
  ...(await load<object>()),
  // An empty list makes bringBack skip receiveServerTasks, so the row comes back from the copy
  // taken before the deletion.
  fetchSessions: async () => [],
  async deleteConversation(id: string) {
    if (!isServerThere) throw new Error('The server is away.')
    deleted.push(id)
  },
}))

test('what the coding tool wrote goes with its task, and stays where the task does', async () => {
  const remove = vi.spyOn(host, 'removeCodingTask').mockResolvedValue(undefined)
  const task = { harness: 'claude-code', projectPath: '/ferry', messages: [] } as const
  setTasks([{ ...task, id: 'seats', title: 'Hold seats', messagesStatus: 'loaded' }])
  await performDeleteTask('seats')
  expect(findTask('seats')).toBeTruthy()
  expect(remove).not.toHaveBeenCalled()

  isServerThere = true
  await performDeleteTask('seats')
  expect(findTask('seats')).toBeUndefined()
  expect(remove).toHaveBeenCalledExactlyOnceWith('seats', '/ferry')
})

test('a task that the server has yet to name is deleted there by its first message', async () => {
  isServerThere = true
  const id = makeTemporaryId()
  setTasks([{ id, title: 'Hold seats', messages: [], messagesStatus: 'loaded' }])
  nameOnServer(workOf(id), 'first-message')
  await performDeleteTask(id)
  expect(findTask(id)).toBeUndefined()
  expect(deleted).toContain('first-message')
})
