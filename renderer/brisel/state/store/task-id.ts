import { moveComposerDraft } from '../../../lib/drafts/composer-drafts'
import { isTemporaryId } from '../../../lib/temporary-id'
import { setBrowserOff } from '../../lib/browser-off'
import { moveDataVaultForm } from './data-vault-forms'
import { holdConversationId, releaseConversationId } from './held-ids'
import { moveQueue } from './queue'
import { select, selection } from './selection'
import { findTask, setTasks, tasks } from './tasks'
import {
  addId,
  currentIdOf,
  inFlightIds,
  removeId,
  renameWork,
  workOf,
  type TaskWork,
} from './work'

/** What the server calls a task, also where it could not tell so. */
export const serverIdOf = ({ id, idOnServer }: TaskWork): string =>
  (isTemporaryId(id) && idOnServer) || id

/** The server has named a task that began here: everything that was filed under the old id follows. */
export function renameTask(work: TaskWork, id: string): void {
  const from = work.id
  if (from === id) return
  renameWork(work, id)
  releaseConversationId(from)
  holdConversationId(id)
  const task = findTask(from)
  if (task?.browserOff) setBrowserOff(id, true)
  // The server's list may have brought the same task under its new id meanwhile.
  setTasks(
    tasks.get().flatMap((row) => {
      if (row === task) return [{ ...row, id, renamedFrom: from }]
      return row.id === id && task ? [] : [row]
    }),
  )
  if (selection.get().activeTaskId === from) select({ activeTaskId: id })
  moveQueue(from, id)
  moveComposerDraft(from, id)
  moveDataVaultForm(from, id)
  if (inFlightIds.get().has(from)) {
    removeId(inFlightIds, from)
    addId(inFlightIds, id)
  }
}

/** The server tells of a task, which may have begun here and not know its name yet. */
export function takeName(id: string): void {
  if (isTemporaryId(currentIdOf(id))) renameTask(workOf(id), id)
}
