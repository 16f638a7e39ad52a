/** What screens do with a task as a whole. */
import {
  pinTask as pinOnServer,
  renameConversation,
  unpinTask as unpinOnServer,
} from '../../api/conversations'
import { setBrowserOff } from '../../lib/browser-off'
import type { TaskRecord } from '../../lib/turn/types'
import { reloadPins } from '../data/pins'
import { reloadTasks } from '../data/refresh'
import { changeTask } from '../store/tasks'

async function setPinned(id: string, pinned: boolean, change: Promise<unknown>): Promise<void> {
  changeTask(id, (task) => ({ ...task, pinned }))
  const isDone = await change.then(
    () => true,
    () => false,
  )
  if (!isDone) changeTask(id, (task) => ({ ...task, pinned: !pinned }))
  await reloadPins()
}

export const pinTask = (task: Pick<TaskRecord, 'id' | 'title'>): Promise<void> =>
  setPinned(task.id, true, pinOnServer(task))

export const unpinTask = (id: string): Promise<void> => setPinned(id, false, unpinOnServer(id))

export async function renameTask(id: string, given: string): Promise<void> {
  const title = given.trim()
  if (title === '') return
  changeTask(id, (task) => ({ ...task, title }))
  // The server's title comes back when it refuses.
  await renameConversation(id, title).catch(reloadTasks)
}

type TaskPicks = Pick<
  TaskRecord,
  'model' | 'reasoningEffort' | 'disabledConnections' | 'browserOff'
>

/** What the person picks in a task counts from its next message on. */
export function pickForTask(id: string, picks: Partial<TaskPicks>): void {
  changeTask(id, (task) => ({ ...task, ...picks }))
  if (picks.browserOff !== undefined) setBrowserOff(id, picks.browserOff)
}
