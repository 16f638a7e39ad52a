import { expect, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { findTask, setTasks } from '../store/tasks'
import { performDeleteTask } from './delete-task'

let isServerThere = false
vi.mock('../../api/conversations', async (load) => ({
  ...(await load<object>()),
  fetchSessions: async () => [],
  async deleteConversation() {
    if (!isServerThere) throw new Error('The server is away.')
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
