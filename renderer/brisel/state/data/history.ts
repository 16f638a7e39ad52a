/** The messages of tasks, as the server has them, taken into what the window holds. */
import { sharedTranslator } from '../../../lib/i18n'
import { pause } from '../../../lib/pause'
import {
  fetchOlderMessages,
  fetchSession,
  fetchSessionResult,
  type MessagePaging,
} from '../../api/conversations'
import { keysIn, withOwnKeys } from '../../lib/turn/arrival'
import { isPlaceholder, normalizeHistory, type HistoryOptions } from '../../lib/turn/history'
import { mergeMessagePage, pagingAfterMerge, withStoredIds } from '../../lib/turn/task-merge'
import type { ConnectionRef, DisplayMessage, TaskRecord } from '../../lib/turn/types'
import { letGoOf, outgoingOf } from '../store/queue'
import { notify } from '../store/toasts'
import { takeName } from '../store/task-id'
import { changeTask, findTask, knownMessageIds } from '../store/tasks'
import {
  addId,
  currentIdOf,
  hasLiveTurnHere,
  loadingEarlierIds,
  removeId,
  workOf,
} from '../store/work'

type Messages = readonly DisplayMessage[]

/** The newest page of a conversation. */
export interface ConversationPage extends MessagePaging {
  readonly messages: Messages
  readonly disabledConnections?: readonly ConnectionRef[]
  /** What the window held when it asked. */
  readonly knownIds?: ReadonlySet<string>
}

/** @param own the window's own messages, where not all of the task's are to stay */
export const withPage = (
  task: TaskRecord,
  page: ConversationPage,
  own: Messages = task.messages,
): TaskRecord => ({
  ...task,
  ...pagingAfterMerge(task, page),
  messages: mergeMessagePage(own, page.messages, page.knownIds),
  messagesStatus: 'loaded',
  // What the person has switched off since counts from their next message on.
  disabledConnections: task.disabledConnections ?? page.disabledConnections,
})

const TRIES_AFTER_MS = [0, 50, 100]

/** The conversation as the server has it now. Null when it cannot be had. */
export async function fetchConversationWithRetry(
  id: string,
  { timeoutMs, ...history }: HistoryOptions & { readonly timeoutMs?: number } = {},
): Promise<ConversationPage | null> {
  const knownIds = knownMessageIds(id)
  for (const wait of TRIES_AFTER_MS) {
    if (wait > 0) await pause(wait)
    const task = await fetchSession(id, { timeoutMs })
    if (task) return pageOf(task, history, knownIds)
  }
  return null
}

/** What the server has is on its way no more. */
export function noteArrived(taskId: string, history: Messages): void {
  letGoOf(keysIn(history))
  changeTask(currentIdOf(taskId), (task) => {
    const messages = withStoredIds(task.messages, history)
    return messages === task.messages ? task : { ...task, messages }
  })
}

/** What the server has of a task: its name, and the messages that have arrived. */
export function pageOf(
  task: TaskRecord,
  history: HistoryOptions = {},
  knownIds?: ReadonlySet<string>,
): ConversationPage {
  const { id, disabledConnections, hasMoreMessages = false, messagesCursor = null } = task
  takeName(id)
  const sent = outgoingOf(id).filter(({ sentAt }) => sentAt)
  const held = findTask(id)?.messages
  const messages = withOwnKeys(normalizeHistory(id, task.messages, history), sent, held)
  noteArrived(id, messages)
  return { messages, disabledConnections, hasMoreMessages, messagesCursor, knownIds }
}

/**
 * Reads a task again whose turn ended out of this window's sight.
 * @returns false when it cannot be had now
 */
export async function refreshSettledConversation(id: string): Promise<boolean> {
  const knownIds = knownMessageIds(id)
  const result = await fetchSessionResult(id)
  if (result.status !== 'ok') return result.status === 'not_found'
  const isLive = hasLiveTurnHere(workOf(id))
  const page = pageOf(result.task, { isLive }, knownIds)
  changeTask(id, (task) => {
    const own = isLive ? task.messages : task.messages.filter((row) => !isPlaceholder(row))
    return { ...withPage(task, page, own), status: isLive ? task.status : 'idle' }
  })
  return true
}

/** @param isAutomatic asked for by scrolling: what failed once is then not tried again */
export async function loadEarlierMessages(id: string, isAutomatic = false): Promise<void> {
  const task = findTask(id)
  const cursor = task?.hasMoreMessages ? task.messagesCursor : null
  const work = workOf(id)
  if (!task || !cursor || loadingEarlierIds.get().has(id)) return
  if (isAutomatic && work.failedCursor === cursor) return
  const firstId = task.messages[0]?.id
  addId(loadingEarlierIds, id)
  try {
    const page = await fetchOlderMessages(id, cursor)
    work.failedCursor = page ? null : cursor
    if (!page) {
      const title = sharedTranslator('app')('tasks.loadEarlierFailed')
      notify({ type: 'danger', title })
      return
    }
    const { messages, ...paging } = page
    const older = normalizeHistory(id, messages)
    changeTask(id, (now) =>
      now.messagesCursor === cursor && now.messages[0]?.id === firstId
        ? { ...now, ...paging, messages: [...older, ...now.messages] }
        : now,
    )
  } finally {
    removeId(loadingEarlierIds, id)
  }
}
