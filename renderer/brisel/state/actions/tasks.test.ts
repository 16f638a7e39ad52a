/*
 * Checks that a rename survives a task list that was asked for before it and arrives after it.
 */
import { expect, test, vi } from 'vitest'
import { reloadTasks } from '../data/refresh'
import { findTask, setTasks } from '../store/tasks'
import { renameTask } from './tasks'

const server = vi.hoisted(() => ({ title: 'Bread' }))
vi.mock('../../api/conversations', async (load) => ({
  ...(await load<object>()),
  renameConversation: async (_: string, title: string) => {
    server.title = title
  },
  async fetchSessions() {
    // The title is read before the wait, so the fetch begun first still brings 'Bread' when the
    // server already has 'Rye bread'.
    const task = { id: 'bread', title: server.title, messages: [] }
    await new Promise((resolve) => setTimeout(resolve, 20))
    return [task]
  },
}))

test('a new name stays, whatever list was on its way', async () => {
  setTasks([{ id: 'bread', title: 'Bread', messages: [] }])
  const older = reloadTasks()
  await Promise.all([renameTask('bread', 'Rye bread'), older])
  expect(findTask('bread')?.title).toBe('Rye bread')
})
