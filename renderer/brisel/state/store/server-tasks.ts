/** The server's list of tasks, taken into what the window holds. */
import { recordsOf, textOf } from '../../../../shared/json'
import { mergeServerTasks } from '../../lib/turn/task-merge'
import type { TaskRecord } from '../../lib/turn/types'
import { takeName } from './task-id'
import { isDeleted, setTasks, tasks } from './tasks'
import { inFlightIds } from './work'

/** @param answer the server's list, or whatever says that it could not be had */
export function receiveServerTasks(answer: unknown): void {
  for (const { id } of recordsOf(answer)) takeName(textOf(id))
  const held = new Map(tasks.get().map((task) => [task.id, task]))
  const merged = mergeServerTasks(answer, tasks.get()).filter(({ id }) => !isDeleted(id))
  setTasks(merged.map((task) => withOwnMarks(task, held.get(task.id))))
}

/** What the list does not tell. */
function withOwnMarks(task: TaskRecord, held: TaskRecord | undefined): TaskRecord {
  if (held === task) return task
  const isRunning = inFlightIds.get().has(task.id)
  const { pinned, renamedFrom, status = 'active' } = held ?? {}
  return {
    ...task,
    ...(held && { pinned }),
    ...(renamedFrom && { renamedFrom }),
    ...(isRunning && { status }),
  }
}
