import { isFailure } from '../../lib/turn/history'
import { neverStored } from '../../lib/turn/task-merge'
import type { TaskRecord } from '../../lib/turn/types'
import { isOptimisticConversationId } from '../store/held-ids'
import { outgoingOf } from '../store/queue'
import { shownTask } from '../store/shown-conversation'
import { changeTask, findTask } from '../store/tasks'
import { isRunning, isBusy, workOf, type TaskWork } from '../store/work'

/** As many as the window reads ahead at its start. */
const HELD_TASKS = 50

/** The tasks that the person has opened, or that began to run elsewhere, the last one first. */
let held: readonly TaskWork[] = []

/**
 * Notes that the window reads a task. It stands open for weeks: of tasks that it read long before, it holds
 * no messages any more, and reads them again.
 */
export function holdMessagesOf(id: string): void {
  const work = workOf(id)
  held = [work, ...held.filter((one) => one !== work)]
  const old = held.slice(HELD_TASKS).filter((one) => canBeReadAgain(one, findTask(one.id)))
  held = held.filter((one) => !old.includes(one))
  for (const one of old) changeTask(one.id, withoutMessages)
}

/** What only this window knows would be lost, and what the person reads would vanish. */
function canBeReadAgain(work: TaskWork, task: TaskRecord | undefined): boolean {
  if (!task) return true
  const { messages } = task
  const isUnsettled = isBusy(work) || outgoingOf(work.id).length > 0 || work.pendingDeletion
  return (
    !isUnsettled &&
    task !== shownTask() &&
    !isOptimisticConversationId(work.id) &&
    !isRunning(work.id) &&
    !isFailure(messages.at(-1)) &&
    neverStored(messages).length === 0
  )
}

/** As the server lists it. */
const withoutMessages = (task: TaskRecord): TaskRecord => ({
  ...task,
  messages: [],
  messagesStatus: 'loading',
  hasMoreMessages: undefined,
  messagesCursor: undefined,
})
