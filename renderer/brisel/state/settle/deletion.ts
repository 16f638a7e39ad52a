import type { TaskRecord } from '../../lib/turn/types'
import type { PendingTurnDeletion } from '../store/work'

type Page = Pick<TaskRecord, 'messages' | 'hasMoreMessages'>

/** Whether a page of the history shows that an exchange is gone, and not only out of its reach. */
export function isDeletionConfirmed(
  { ids, beforeId }: PendingTurnDeletion,
  { messages, hasMoreMessages }: Page,
): boolean {
  if (messages.some(({ id }) => id && ids.includes(id))) return false
  return beforeId === null ? !hasMoreMessages : messages.some(({ id }) => id === beforeId)
}

/** Notices stand after a message, and go with it. */
export function withoutNotices(task: TaskRecord, gone: readonly string[]): TaskRecord {
  const kept = task.usageNotices?.filter(({ anchorId }) => !anchorId || !gone.includes(anchorId))
  return kept?.length === task.usageNotices?.length ? task : { ...task, usageNotices: kept }
}
