import { codingApi } from '../../api/coding/client'
import type { CodingSession } from '../../api/coding/records/session'
import { forgetTaskDraft } from '../composer/task-draft'
import { codeTasks, leaveCodeTask, loadCodeTasks, putCodeTask } from '../data/task-list'
import type { CodeTaskActions } from './use-code-task-menu'

/** A list that is on its way may be older than what was just changed: this one takes its place. */
const lookAgain = (): void => void loadCodeTasks().catch(() => undefined)

function show(changed: CodingSession): void {
  putCodeTask(changed)
  lookAgain()
}

/** What the menus of tasks do, whichever task is open. The lists show at once what the server answered. */
export const codeTaskOperations: CodeTaskActions = {
  onSetPinned: async (id, pinned) => show(await codingApi.setPinned(id, pinned)),
  onRename: async (id, title) => show(await codingApi.renameSession(id, title)),
  onSetArchived: async (id, archived) => {
    show(await codingApi.setArchived(id, archived))
    if (archived) leaveCodeTask(id)
  },
  onDelete: async (id) => {
    await codingApi.deleteSession(id)
    codeTasks.set(codeTasks.get().filter((task) => task.id !== id))
    forgetTaskDraft(id)
    leaveCodeTask(id)
    lookAgain()
  },
}
