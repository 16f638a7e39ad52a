/** Opens a task: its newest messages, and the turn that may be running in it. */
import {
  fetchConversationStatus,
  fetchSessionResult,
  type SessionResult,
} from '../../api/conversations'
import { recordTaskVisit } from '../../api/pins'
import { SHORT_REQUEST_TIMEOUT_MS } from '../../api/core'
import { neverStored } from '../../lib/turn/task-merge'
import type { TaskRecord } from '../../lib/turn/types'
import { reattachInFlightTurn } from './turn-ends'
import { isDeletionConfirmed, withoutNotices } from './deletion'
import { holdMessagesOf } from './held-messages'
import { showTask } from '../store/selection'
import { refreshHealth } from '../store/server'
import {
  changeTask,
  conversationErrorId,
  findTask,
  isDeleted,
  knownMessageIds,
  putTaskFirst,
} from '../store/tasks'
import {
  inFlightIds,
  isFollowed,
  workOf,
  type PendingTurnDeletion,
  type TaskWork,
} from '../store/work'
import { pageOf, withPage } from '../data/history'
import { reloadPins } from '../data/pins'
import { reloadTasks } from '../data/refresh'

interface LoadedConversation {
  readonly id: string
  readonly task: TaskRecord
  /** What the window held when the task was asked for. */
  readonly knownIds?: ReadonlySet<string>
}

/** What the route of a conversation has loaded before its screen shows. */
export type ConversationRouteData =
  | { readonly id: string; readonly optimistic: true }
  | { readonly id: string; readonly unavailable: true }
  | LoadedConversation

export async function fetchConversationForRoute(
  id: string,
  waiting?: { readonly timeoutMs?: number },
): Promise<SessionResult & { readonly knownIds?: ReadonlySet<string> }> {
  const knownIds = knownMessageIds(id)
  const result = await fetchSessionResult(id, waiting)
  return result.status === 'ok' && knownIds ? { ...result, knownIds } : result
}

export function openConversation(id: string, data?: ConversationRouteData): Promise<void> {
  showTask(id)
  return loadOpenedConversation(id, data)
}

/** @param isVisit the person looks at it, which the server remembers */
export async function loadOpenedConversation(
  id: string,
  data?: ConversationRouteData,
  isVisit = true,
): Promise<void> {
  if (isVisit) holdMessagesOf(id)
  const isUnavailable = data !== undefined && 'unavailable' in data
  if (isUnavailable) {
    conversationErrorId.set(id)
    void refreshHealth()
    changeTask(id, (task) => ({ ...task, messagesStatus: 'unavailable' }))
  } else if (conversationErrorId.get() === id) conversationErrorId.set(null)
  await reattachInFlightTurn(id).catch(() => false)
  if (!data || !('task' in data)) return
  if (isVisit) void rememberVisit(data.task)
  receiveOpened(data)
}

async function rememberVisit(task: TaskRecord): Promise<void> {
  await recordTaskVisit(task, false).catch(() => undefined)
  await Promise.all([reloadPins(), reloadTasks()])
}

function receiveOpened({ task: session, knownIds }: LoadedConversation): void {
  const { id } = session
  const work = workOf(id)
  const isRunning = inFlightIds.get().has(id)
  const held = findTask(id)
  // A turn that is followed since a moment ago has no row of its own yet.
  const isLive = isFollowed(work) && held?.messages.some(({ role }) => role === '_streaming')
  const deletion = takeConfirmedDeletion(work, session)
  const task = held && deletion ? withoutNotices(held, deletion.ids) : held
  work.failedCursor = null
  const page = pageOf(session, { isLive, isServerInFlight: isRunning }, knownIds)
  // Without the deletion, an empty page would only say that nothing has arrived.
  const isEmptied = deletion && page.messages.length === 0 && !isFollowed(work)
  const isGone = (one: string) => deletion?.ids.includes(one) || knownIds?.has(one) || false
  const own = isEmptied && task ? neverStored(task.messages, isGone) : task?.messages
  show(task ? withPage(task, page, own) : { ...session, messages: page.messages })
}

function show(task: TaskRecord): void {
  if (findTask(task.id)) changeTask(task.id, () => task)
  else if (!isDeleted(task.id)) putTaskFirst(task)
}

function takeConfirmedDeletion(work: TaskWork, session: TaskRecord): PendingTurnDeletion | null {
  const deletion = work.pendingDeletion
  if (!deletion || !isDeletionConfirmed(deletion, session)) return null
  work.pendingDeletion = null
  return deletion
}

/** Whether a link to a task leads anywhere. */
export const checkConversation = async (
  id: string,
): Promise<Awaited<ReturnType<typeof fetchConversationStatus>>> => {
  if (isDeleted(id)) return 'not_found'
  if (findTask(id)) return 'ok'
  return fetchConversationStatus(id, { timeoutMs: SHORT_REQUEST_TIMEOUT_MS })
}
