/*
 * Deletes a task in two steps: a request puts its id up for confirmation, and the confirmed run
 * removes it from the window before it asks the server. A refusal puts the task back and tells the
 * person. Drafts, attachments and add-ons are dropped at the very end, so after a refusal they are
 * still there.
 */
import { diagnostic } from '../../../../shared/diagnostics'
import { clearDraftAttachments } from '../../../lib/composer-attachments'
import { deleteComposerDraft } from '../../../lib/composer-drafts'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { deleteConversation, fetchSessions, unpinTask } from '../../api/conversations'
import type { TaskRecord } from '../../lib/turn/types'
import { pins, reloadPins } from '../data/pins'
import { forgetAddons } from '../send/addons'
import { taskToDelete } from '../store/confirmations'
import { isTemporaryId } from '../store/held-ids'
import { notify } from '../store/notices'
import { select, selection } from '../store/selection'
import {
  dropTasks,
  findTask,
  isDeleted,
  markDeleted,
  putTaskFirst,
  receiveServerTasks,
  unmarkDeleted,
} from '../store/tasks'
import { takeTurn, workOf } from '../store/work'

const SCOPE = 'renderer.brisel.App'

export function handleDeleteTask(id: string): void {
  diagnostic(SCOPE, 'INFO', 'handledeletetask_open_confirm_for')
  taskToDelete.set(id)
}

/** The task goes at once, and comes back with its drafts when the server refuses. */
export async function performDeleteTask(id: string): Promise<void> {
  diagnostic(SCOPE, 'INFO', 'performdeletetask_confirmed')
  taskToDelete.set(null)
  // Read before `removeHere` drops it from the list: `bringBack` needs this record.
  const task = findTask(id)
  if (task?.harness === 'claude-code' && task.projectPath) {
    // Not awaited, and a failure is swallowed, so it cannot hold up the rest.
    void host.removeCodingTask(id, task.projectPath).catch(() => undefined)
  }
  removeHere(id)
  // A task with a temporary id is removed here without any request to the server.
  if (!isTemporaryId(id)) {
    try {
      await deleteConversation(id)
      // Has its own catch: a failed unpin would otherwise bring back a task that the server has
      // already deleted.
      await unpinTask(id).catch(() => undefined)
    } catch (error) {
      diagnostic(SCOPE, 'ERROR', 'performdeletetask_server_delete_failed', error)
      await bringBack(id, task, error)
      // `removeHere` took the pin out of the local list, so the list is loaded again.
      await reloadPins()
      return
    }
    await reloadPins()
  }
  forgetTask(id)
}

function removeHere(id: string): void {
  markDeleted(id)
  leaveTask(id)
  dropTasks((task) => task.id === id)
  pins.set(pins.get().filter((pin) => pin.item_id !== id))
}

/** The person may be looking at the task that goes. */
export function leaveTask(id: string): void {
  const { route, activeTaskId } = selection.get()
  if (activeTaskId !== id) return
  // Just the task's own screen gives way to home: with the task active behind `artifacts`, the
  // route stays `artifacts`.
  select({ activeTaskId: null, route: route === 'task' ? 'home' : route })
}

/** What the window kept beside a task that is gone for good. */
export function forgetTask(id: string): void {
  const work = workOf(id)
  takeTurn(work)
  work.isSending = false
  deleteComposerDraft(id)
  clearDraftAttachments(id)
  forgetAddons(id)
}

async function bringBack(id: string, task: TaskRecord | undefined, error: unknown): Promise<void> {
  // Comes first, or the `isDeleted` check below would keep the task away. That check follows a
  // wait, in which the task may have been marked again.
  unmarkDeleted(id)
  const list = await fetchSessions()
  if (Array.isArray(list) && list.length > 0) receiveServerTasks(list)
  // Fields of the record from before the deletion win; the fetched one adds what that lacks.
  if (task && !isDeleted(id)) putTaskFirst({ ...findTask(id), ...task })
  notify({
    type: 'danger',
    title: sharedTranslator('app')('deleteTask.failed'),
    description: error instanceof Error ? error.message : '',
    timeout: 0,
  })
}
