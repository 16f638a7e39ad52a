import { diagnostic } from '../../../../shared/diagnostics'
import { clearDraftAttachments } from '../../../lib/drafts/composer-attachments'
import { deleteComposerDraft } from '../../../lib/drafts/composer-drafts'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { isTemporaryId } from '../../../lib/temporary-id'
import { host } from '../../../platform/host'
import { deleteConversation, fetchSessions } from '../../api/conversations'
import { unpinTask } from '../../api/pins'
import { taskBrowserSessionId } from '../../lib/browser/session-ids'
import { removeTurnCache } from '../../lib/turn/turn-cache'
import type { TaskRecord } from '../../lib/turn/types'
import { pins, reloadPins } from '../data/pins'
import { confirm } from '../dialogs'
import { focusComposerAfterDialog } from '../store/composer'
import { notify } from '../store/toasts'
import { projectOfTask } from '../store/projects'
import { clearQueue } from '../store/queue'
import { select, selection } from '../store/selection'
import { receiveServerTasks } from '../store/server-tasks'
import {
  changeTask,
  dropTasks,
  findTask,
  markDeleted,
  putTaskFirst,
  unmarkDeleted,
} from '../store/tasks'
import { takeTurn, workOf } from '../store/work'
import { untilNamed } from './stop'

const SCOPE = 'renderer.brisel.App'

export async function handleDeleteTask(id: string): Promise<void> {
  diagnostic(SCOPE, 'INFO', 'handledeletetask_open_confirm_for')
  const t = sharedTranslator('app')
  const task = findTask(id)
  const isConfirmed = await confirm({
    title: t('deleteTask.title'),
    message:
      task && isForTool(task)
        ? sharedTranslator('code')('taskMenu.deleteConfirm.message')
        : t('deleteTask.message'),
    confirmLabel: t('common.delete'),
    cancelLabel: t('common.keep'),
    destructive: true,
  })
  if (isConfirmed) await performDeleteTask(id)
}

/** It has a working copy of its own in its project, and its talk there: it can't move to another one. */
export const isForTool = ({ harness }: TaskRecord): boolean => harness === 'claude-code'

/** The task goes at once, and comes back with its drafts when the server refuses. */
export async function performDeleteTask(id: string): Promise<void> {
  diagnostic(SCOPE, 'INFO', 'performdeletetask_confirmed')
  const task = findTask(id)
  const pinned = pins.get()
  removeHere(id)
  const work = workOf(id)
  // The server may be about to name the task, and would list it from then on.
  await untilNamed(work)
  if (!isTemporaryId(work.id)) {
    markDeleted(work.id)
    const error = await deleteOnServer(work.id)
    if (error) {
      pins.set(pinned)
      await bringBack(work.id, task, error)
    }
    await reloadPins()
    if (error) return
  } else if (work.idOnServer) {
    // Its first message may still arrive.
    markDeleted(work.idOnServer)
    void deleteConversation(work.idOnServer).catch(() => undefined)
  }
  // What its tool wrote goes with the task, and not where the task comes back.
  const folder = task && isForTool(task) && (task.projectPath || projectOfTask(task)?.path)
  if (folder) void host.removeCodingTask(work.id, folder).catch(() => undefined)
  forgetTask(work.id)
}

/** Nobody else could, and a browser that its person holds is never closed. */
async function giveBrowserBack(taskId: string): Promise<void> {
  if (!host.supportsInAppBrowser) return
  await host.inAppBrowser.handBack(await taskBrowserSessionId(taskId))
}

async function deleteOnServer(id: string): Promise<Error | null> {
  try {
    await deleteConversation(id)
    await unpinTask(id).catch(() => undefined)
    return null
  } catch (error) {
    diagnostic(SCOPE, 'ERROR', 'performdeletetask_server_delete_failed', error)
    return error instanceof Error ? error : new Error(String(error))
  }
}

/** The server has no such task any more, or won't have it in a moment. */
export function removeHere(id: string): void {
  markDeleted(id)
  leaveTask(id)
  dropTasks((task) => task.id === id)
  pins.set(pins.get().filter((pin) => pin.item_id !== id))
}

/** The person may be looking at the task that goes. */
function leaveTask(id: string): void {
  const { route, activeTaskId } = selection.get()
  if (activeTaskId !== id) return
  select({ activeTaskId: null, route: route === 'task' ? 'home' : route })
  void focusComposerAfterDialog()
}

/** A task is gone for good, with all that the window kept beside it. */
export function forgetTask(id: string): void {
  removeHere(id)
  const work = workOf(id)
  takeTurn(work)
  work.sending = null
  clearQueue(id)
  forgetDrafts(id)
  removeTurnCache(id)
  void giveBrowserBack(id).catch(() => undefined)
}

export function forgetDrafts(composerKey: string): void {
  deleteComposerDraft(composerKey)
  clearDraftAttachments(composerKey)
}

async function bringBack(id: string, task: TaskRecord | undefined, error: Error): Promise<void> {
  unmarkDeleted(id)
  const list = await fetchSessions()
  if (Array.isArray(list) && list.length > 0) receiveServerTasks(list)
  if (findTask(id)) changeTask(id, (row) => ({ ...row, ...task, id }))
  else if (task) putTaskFirst({ ...task, id })
  notify({
    type: 'danger',
    title: sharedTranslator('app')('deleteTask.failed'),
    description: messageOf(error),
    timeout: 0,
  })
}
