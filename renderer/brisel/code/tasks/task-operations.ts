import { codingApi } from '../../api/coding/client'
import { codeTasks, leaveCodeTask, putCodeTask } from '../data/task-list'
import type { CodeTaskActions } from './use-code-task-menu'

/** What the menus of tasks do, whichever task is open. The lists show at once what the server answered. */
export const codeTaskOperations: CodeTaskActions = {
  onSetPinned: async (id, pinned) => putCodeTask(await codingApi.setPinned(id, pinned)),
  onRename: async (id, title) => putCodeTask(await codingApi.renameSession(id, title)),
  onSetArchived: async (id, archived) => {
    putCodeTask(await codingApi.setArchived(id, archived))
    if (archived) leaveCodeTask(id)
  },
  onDelete: async (id) => {
    await codingApi.deleteSession(id)
    codeTasks.set(codeTasks.get().filter((task) => task.id !== id))
    leaveCodeTask(id)
  },
}
