/** The tasks of this window, with the messages that it holds of each. */
import { createStore, type Store } from '../../../lib/store'
import { withoutUnsent } from '../../lib/turn/message-rules'
import { isAsking } from '../../lib/turn/open-question'
import type { TaskRecord } from '../../lib/turn/types'
import type { ListStatus } from './list-status'
import { currentIdOf } from './work'

type Tasks = readonly TaskRecord[]

export const tasks = createStore<Tasks>([])
export const tasksStatus = createStore<ListStatus>('loading')
/** The task that was opened while the server could not be reached. */
export const conversationErrorId = createStore<string | null>(null)

/**
 * The same list for screens that show no messages: it stays as it is while an answer streams. What it
 * holds of messages may be behind.
 */
export const listedTasks: Store<Tasks> = createStore<Tasks>([])

export const findTask = (id: string | null | undefined): TaskRecord | undefined =>
  tasks.get().find((task) => task.id === id)

export function setTasks(next: Tasks): void {
  const before = tasks.get()
  if (next === before) return
  tasks.set(next)
  listedTasks.set(listAfter(listedTasks.get(), next))
}

/** Changes a task where the window still holds it. The same record changes nothing. */
export function changeTask(id: string, change: (task: TaskRecord) => TaskRecord): void {
  const all = tasks.get()
  const at = all.findIndex((task) => task.id === id)
  const task = all[at]
  const next = task && change(task)
  if (next && next !== task) setTasks(all.with(at, next))
}

/** A message goes out once more, or waits again: it stands nowhere else. */
export const dropUnsentRow = (id: string, key: string | null | undefined): void =>
  changeTask(id, (task) => {
    const messages = withoutUnsent(task.messages, key)
    return messages === task.messages ? task : { ...task, messages }
  })

export const putTaskFirst = (task: TaskRecord): void =>
  setTasks([task, ...tasks.get().filter(({ id }) => id !== task.id)])

export const dropTasks = (isGone: (task: TaskRecord) => boolean): void =>
  setTasks(tasks.get().filter((task) => !isGone(task)))

/** What the person deleted here. A list that was asked for before must not bring it back. */
const deletedIds = new Set<string>()

export function markDeleted(id: string): void {
  deletedIds.add(id)
}
export function unmarkDeleted(id: string): void {
  deletedIds.delete(id)
}
export const isDeleted = (id: string): boolean => deletedIds.has(id)

/** The messages that the window holds of a task, by id. Nothing for a task that it does not know. */
export function knownMessageIds(id: string): ReadonlySet<string> | undefined {
  const task = findTask(currentIdOf(id))
  return task && new Set(task.messages.flatMap((message) => message.id ?? []))
}

// --- The list without its messages ----------------------------------------------------------

function listAfter(before: Tasks, next: Tasks): Tasks {
  const rows = next.map((task, index) => {
    const row = before[index]
    return row && looksTheSame(row, task) ? row : task
  })
  const isSame = rows.length === before.length && rows.every((row, at) => row === before[at])
  return isSame ? before : rows
}

const isStreaming = ({ messages }: TaskRecord): boolean => messages.at(-1)?.role === '_streaming'

function looksTheSame(row: TaskRecord, task: TaskRecord): boolean {
  if (row === task) return true
  if (row.id !== task.id || isStreaming(row) !== isStreaming(task)) return false
  if (isAsking(row) !== isAsking(task)) return false
  const names = Object.keys({ ...row, ...task })
  return names.every(
    (name) => name === 'messages' || Reflect.get(row, name) === Reflect.get(task, name),
  )
}
