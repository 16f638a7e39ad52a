/** What screens do with a task as a whole. */
import { renameConversation } from '../../api/conversations'
import { pinTask as pinOnServer, unpinTask as unpinOnServer } from '../../api/pins'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { isTemporaryId } from '../../../lib/temporary-id'
import { setBrowserOff } from '../../lib/browser-off'
import type { TaskRecord } from '../../lib/turn/types'
import { reloadPins } from '../data/pins'
import { reloadTasks } from '../data/refresh'
import { untilNamed } from '../settle/stop'
import { notify } from '../store/toasts'
import { changeTask, findTask } from '../store/tasks'
import { workOf } from '../store/work'

type Change = Partial<Pick<TaskRecord, 'title' | 'pinned'>>

/** Shows a change at once. What the server refuses is taken back, with a word. */
async function changeWithServer(
  id: string,
  change: Change,
  send: (id: string) => Promise<unknown>,
): Promise<void> {
  const work = workOf(id)
  const { title = '', pinned } = findTask(work.id) ?? {}
  // Another change may be on its way meanwhile.
  const before: Change = 'title' in change ? { title } : { pinned }
  changeTask(work.id, (task) => ({ ...task, ...change }))
  await untilNamed(work)
  if (isTemporaryId(work.id)) return
  try {
    await send(work.id)
  } catch (error) {
    changeTask(work.id, (task) => ({ ...task, ...before }))
    tellUpdateFailure(error)
  }
}

export const tellUpdateFailure = (error: unknown): void =>
  notify({
    type: 'danger',
    title: sharedTranslator('code')('taskActions.errors.update'),
    description: messageOf(error),
  })

export async function pinTask(task: Pick<TaskRecord, 'id' | 'title'>): Promise<void> {
  await changeWithServer(task.id, { pinned: true }, (id) => pinOnServer({ ...task, id }))
  await reloadPins()
}

export async function unpinTask(id: string): Promise<void> {
  await changeWithServer(id, { pinned: false }, unpinOnServer)
  await reloadPins()
}

export async function renameTask(id: string, given: string): Promise<void> {
  const title = given.trim()
  if (title === '') return
  await changeWithServer(id, { title }, (known) => renameConversation(known, title))
  // A list that is on its way may still have the old name.
  await reloadTasks()
  // A pinned task may be older than the list goes.
  if (!findTask(id)) await reloadPins()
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
