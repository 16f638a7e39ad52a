/** The coding tasks that the server has, the archived among them. */
import { createLatest } from '../../../lib/latest'
import { createStore } from '../../../lib/store'
import { codingApi } from '../../api/coding/client'
import type { CodingSession } from '../../api/coding/records/session'
import { keepEach } from '../session/live/keep-same'
import { codeNavigation, selectCodeTask } from './navigation'

type Tasks = readonly CodingSession[]

export const codeTasks = createStore<Tasks>([])

/** Brings the newest tasks together with the archived ones, which seldom change. Null where some are missing. */
function withArchived(held: Tasks, unarchived: Tasks): Tasks | null {
  const ids = new Set(unarchived.map(({ id }) => id))
  const others = held.filter(({ id }) => !ids.has(id))
  if (others.some(({ archived }) => !archived)) return null
  if (others.length === 0) return unarchived
  return [...unarchived, ...others].toSorted((one, other) =>
    other.updated_at.localeCompare(one.updated_at),
  )
}

async function readTasks(onlyUnarchived: boolean): Promise<Tasks> {
  const merged = onlyUnarchived && withArchived(codeTasks.get(), await codingApi.sessions(false))
  return merged || codingApi.sessions(true)
}

const firstOf = (tasks: Tasks): CodingSession | undefined =>
  tasks.find(({ archived }) => !archived) ?? tasks[0]

/** What is open must exist. */
function settleSelection(tasks: Tasks, selectId: string | undefined): void {
  const { selectedId, isNewTask, route } = codeNavigation.get()
  if (selectId !== undefined) return selectCodeTask(selectId)
  if (isNewTask || route !== null || tasks.some(({ id }) => id === selectedId)) return
  selectCodeTask(firstOf(tasks)?.id ?? null)
}

interface LoadOptions {
  /** Opens this task. */
  readonly selectId?: string
  readonly onlyUnarchived?: boolean
}

const look = createLatest()

/** Reads the tasks again. The answer of an older look is dropped. */
export async function loadCodeTasks(options: LoadOptions = {}): Promise<void> {
  const { selectId, onlyUnarchived = false } = options
  const isLatest = look()
  const tasks = await readTasks(onlyUnarchived)
  if (!isLatest()) return
  codeTasks.set(keepEach(codeTasks.get(), tasks))
  settleSelection(tasks, selectId)
}

/** A task as the server has just told it. New ones come first. */
export function putCodeTask(task: CodingSession): void {
  const tasks = codeTasks.get()
  const isKnown = tasks.some(({ id }) => id === task.id)
  const next = isKnown ? tasks.map((one) => (one.id === task.id ? task : one)) : [task, ...tasks]
  codeTasks.set(keepEach(tasks, next))
}

/** The person has no use for the task that is open any more. */
export function leaveCodeTask(id: string): void {
  const navigation = codeNavigation.get()
  if (navigation.selectedId !== id) return
  const next = codeTasks.get().find((task) => task.id !== id && !task.archived)?.id ?? null
  // Whoever tidies up in a list stays there.
  if (navigation.route === null) selectCodeTask(next)
  else codeNavigation.set({ ...navigation, selectedId: next })
}
