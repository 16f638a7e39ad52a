/*
 * Checks that startNewTask reads the picks before its first wait: the mocked upload replaces them
 * halfway through, and the stored task must still carry the earlier ones.
 */
import { expect, test, vi } from 'vitest'
import { pickForNewTask } from '../store/composer'
import { tasks } from '../store/tasks'
import { startNewTask } from './start-task'

vi.mock('../store/server', async (load) => ({
  ...(await load<object>()),
  // On false, startNewTask would show an unsent task or return before it came to the files.
  canSend: async () => true,
}))
vi.mock('../../api/attachments', () => ({
  // Meanwhile the person was elsewhere, and came back to a new composer.
  uploadAttachments: async () => {
    pickForNewTask({ disabledConnections: [], browserOff: false })
    return []
  },
}))

test('a task begins with what was picked when it was sent, however long its files take', async () => {
  pickForNewTask({ disabledConnections: [{ engine: 'gmail', name: 'Work' }], browserOff: true })
  const pendingFile = new File(['flour'], 'list.txt')
  await startNewTask('Bake', {
    attachments: [{ id: 'f', source: 'file', pendingFile }],
    project: { id: 'p', name: 'Bakery' },
    background: true,
  })
  expect(tasks.get()[0]).toMatchObject({
    browserOff: true,
    disabledConnections: [{ engine: 'gmail', name: 'Work' }],
  })
})
