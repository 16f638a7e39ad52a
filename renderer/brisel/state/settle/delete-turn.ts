/** Deletes one exchange of a task: a question with all that answered it. */
import { diagnostic } from '../../../../shared/diagnostics'
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { isTemporaryId } from '../../../lib/temporary-id'
import {
  deleteConversationTurn,
  fetchOlderMessages,
  fetchSessionResult,
} from '../../api/conversations'
import { SHORT_REQUEST_TIMEOUT_MS, refusalStatus } from '../../api/core'
import { forgetCachedTurns } from '../../lib/turn/turn-cache'
import type { DisplayMessage } from '../../lib/turn/types'
import { endOfExchange, exchangeId } from '../../lib/turn/message-rules'
import { withUnsent } from '../../lib/turn/task-merge'
import { pageOf } from '../data/history'
import { confirm } from '../dialogs'
import { focusComposerAfterDialog } from '../store/composer'
import { notify } from '../store/toasts'
import { removeFromQueue } from '../store/queue'
import { agentLabel } from '../store/server'
import { taskFree } from '../store/task-free'
import { changeTask, dropUnsentRow, findTask } from '../store/tasks'
import {
  deletingMessages,
  isRunning,
  workOf,
  type PendingTurnDeletion,
  type TaskWork,
} from '../store/work'
import { isDeletionConfirmed, withoutNotices } from './deletion'
import { stopTask } from './stop'

const SCOPE = 'renderer.brisel.App'

type Messages = readonly DisplayMessage[]

/** What the person must know before they go on. */
const warn = (key: PlainTextKey<'app'>): void =>
  notify({ type: 'warning', title: sharedTranslator('app')(key), timeout: 0 })

/**
 * Works whose doubtful deletion is being looked up again. A second request for the same one
 * returns at once while the first still reads.
 */
const refreshing = new Set<TaskWork>()

/** @param target a stored message's id, or a row that only this window has */
export async function requestDeleteTurn(
  taskId: string,
  target: string | DisplayMessage,
): Promise<void> {
  const work = workOf(taskId)
  // Looked at again in performDeleteTurn, since the dialog leaves time for another deletion to
  // begin.
  if (!taskId || !target || work.isDeletingTurn) return
  if (typeof target !== 'string') {
    if (await isConfirmed()) removeLocalRow(taskId, target)
    return
  }
  if (!work.pendingDeletion) {
    if (await isConfirmed()) await performDeleteTurn(taskId, target)
    return
  }
  // With a deletion in doubt, this request deletes nothing and only reads the history again.
  if (refreshing.has(work)) return
  refreshing.add(work)
  warn('deleteTurn.unconfirmedRefresh')
  const resync = await resyncConversationAfterDelete(work, work.pendingDeletion)
  refreshing.delete(work)
  // Any successful read ends the doubt, even where the exchange is still there: the rows now show
  // what the server has, and the person can ask anew.
  if (resync) work.pendingDeletion = null
  else warn('deleteTurn.refreshFailed')
}

async function isConfirmed(): Promise<boolean> {
  const t = sharedTranslator('app')
  const goesOn = await confirm({
    title: t('deleteTurn.title'),
    message: t('deleteTurn.message', { agent: agentLabel.get() }),
    confirmLabel: t('common.delete'),
    cancelLabel: t('common.keep'),
    destructive: true,
  })
  // The button that asked for this goes with the exchange.
  if (goesOn) void focusComposerAfterDialog()
  return goesOn
}

function removeLocalRow(taskId: string, row: DisplayMessage): void {
  // This compares by identity. A row that was replaced by a new object while the dialog was open
  // no longer counts as the one they chose.
  if (!findTask(taskId)?.messages.includes(row)) return warn('deleteTurn.messageChanged')
  dropUnsentRow(taskId, row.local_key)
  // The local key of a row is the id of its queued message, as userRow sets it, so the same key
  // clears both.
  if (row.local_key) removeFromQueue(row.local_key)
}

// --- Which rows make up the exchange --------------------------------------------------------

/** The message by which the server knows the exchange: its answer, where there is one. */
const anchorOf = (messages: Messages, messageId: string): string =>
  exchangeId(
    messages,
    messages.findIndex(({ id }) => id === messageId),
  ) ?? messageId

/** From the exchange's question on, whatever the anchor is. */
function startOf(messages: Messages, anchor: string): number {
  const at = messages.findIndex(({ id }) => id === anchor)
  // With rows q1, a1, q2, a2 and the anchor a2, the index is 3 and a question stands before it, so
  // the exchange starts at 2. An anchor that is not there stays -1, which callers must check.
  const isAnswer = messages[at]?.role === 'assistant' && messages[at - 1]?.role === 'user'
  return isAnswer ? at - 1 : at
}

/**
 * A row without an id gives an empty array, which flatMap flattens away, so the result holds
 * stored ids alone.
 */
const idsOf = (messages: Messages): readonly string[] => messages.flatMap(({ id }) => id ?? [])

// --- Deleting -------------------------------------------------------------------------------

export async function performDeleteTurn(taskId: string, messageId: string): Promise<void> {
  const work = workOf(taskId)
  if (work.isDeletingTurn) return
  // Set before the first wait, so that two calls can't both pass the check above. The finally
  // block releases it on failure too.
  work.isDeletingTurn = true
  if (!isTemporaryId(work.id)) markDeleting(work.id, messageId)
  try {
    await deleteExchange(work, messageId)
  } finally {
    markDeleting(work.id, null)
    work.isDeletingTurn = false
    taskFree(work.id)
  }
}

function markDeleting(taskId: string, messageId: string | null): void {
  // A changed copy replaces the map, so that deletions in other tasks keep their entries.
  const next = new Map(deletingMessages.get())
  if (messageId) next.set(taskId, messageId)
  else next.delete(taskId)
  deletingMessages.set(next)
}

async function deleteExchange(work: TaskWork, messageId: string): Promise<void> {
  // The start below is an index into the rows as they are read here, so settling that is under way
  // has to end first.
  await Promise.all(work.settles)
  const messages = findTask(work.id)?.messages ?? []
  const anchor = anchorOf(messages, messageId)
  const start = startOf(messages, anchor)
  // Slicing from -1 would take the last row of the task instead.
  if (start === -1) return warn('deleteTurn.messageChanged')
  // For rows q1, a1, q2, a2 and an exchange from 2 up to 4, the ids are q2 and a2, and beforeId is
  // a1. It is null where no earlier row has an id.
  const deletion: PendingTurnDeletion = {
    ids: idsOf(messages.slice(start, endOfExchange(messages, start))),
    beforeId: idsOf(messages.slice(0, start)).at(-1) ?? null,
  }
  const wasRunning = isRunning(work.id)
  // Whether a turn ran is noted before the stop, as it decides below if the anchor must be read
  // again. A stop that fails does not hold up the deletion.
  if (wasRunning) await stopTask({ taskId: work.id, silent: true }).catch(() => undefined)
  // The server has no id to delete by, so the rows from the start of the exchange on are cut off
  // here alone.
  if (isTemporaryId(work.id)) {
    changeTask(work.id, (task) => ({ ...task, messages: task.messages.slice(0, start) }))
    forgetRows(work, deletion.ids)
    return
  }
  // An anchor equal to the message's own id means that the rows held here gave no other one, so
  // after a stop the history is asked.
  const stored = wasRunning && anchor === messageId ? await readAnchor(work, messageId) : anchor
  await deleteStored(work, stored, deletion)
}

/** A turn that was only just stopped has its answer in the history alone. */
async function readAnchor(work: TaskWork, messageId: string): Promise<string> {
  const result = await fetchSessionResult(work.id)
  if (result.status === 'ok') return anchorOf(result.task.messages, messageId)
  diagnostic(SCOPE, 'ERROR', 'performdeleteturn_anchor_re_read_failed')
  return messageId
}

/**
 * The server's answer. A failure that is not definite leaves open whether the exchange was
 * deleted.
 */
type Deletion =
  | { readonly kind: 'deleted' }
  | { readonly kind: 'gone' }
  | { readonly kind: 'failed'; readonly reason: string; readonly isDefinite: boolean }

/**
 * Failures come back as values, so that the caller can still read the history after them.
 */
async function askServer(work: TaskWork, anchor: string): Promise<Deletion> {
  try {
    const { status } = await deleteConversationTurn(work.id, anchor)
    return { kind: status === 'gone' ? 'gone' : 'deleted' }
  } catch (error) {
    diagnostic(SCOPE, 'ERROR', 'performdeleteturn_server_delete_failed', error)
    const refused = refusalStatus(error)
    // A 404 is a definite refusal. A 503 is not: the server may have deleted the exchange before
    // it failed.
    return { kind: 'failed', reason: messageOf(error), isDefinite: refused >= 400 && refused < 500 }
  }
}

async function deleteStored(
  work: TaskWork,
  anchor: string,
  asked: PendingTurnDeletion,
): Promise<void> {
  const result = await askServer(work, anchor)
  if (result.kind === 'deleted') forgetRows(work, asked.ids)
  const isUnclear = result.kind === 'failed' && !result.isDefinite
  // Where the answer is unclear, the history alone can tell, and for that it helps to know a row
  // before the exchange.
  const deletion = isUnclear ? await withOlderAnchor(work, asked) : asked
  const resync = await resyncConversationAfterDelete(work, deletion)
  // Even a plain success counts as unconfirmed while the history can't be read. A 503 whose
  // exchange is gone from the history counts as done.
  const isUnconfirmed = !resync || (isUnclear && !resync.isCommitted)
  // A deletion that is already in doubt is not overwritten. What is kept here makes the next
  // request read the history first.
  if (isUnconfirmed && !work.pendingDeletion) {
    const more = deletion.beforeId === null ? (resync?.pageIds ?? []) : []
    work.pendingDeletion = { ...deletion, ids: [...deletion.ids, ...more] }
  }
  tellOutcome(result, resync !== null, isUnconfirmed)
}

function tellOutcome(result: Deletion, isRefreshed: boolean, isUnconfirmed: boolean): void {
  // A failed refresh is told first, as the rows on the screen may then be out of date. A success
  // that was refreshed says nothing, nor does an unclear failure that the history settled.
  if (!isRefreshed) {
    const isFailed = result.kind === 'failed'
    warn(isFailed ? 'deleteTurn.unconfirmedNoRefresh' : 'deleteTurn.deletedNoRefresh')
  } else if (isUnconfirmed) warn('deleteTurn.unconfirmed')
  else if (result.kind === 'gone') warn('deleteTurn.notDeletedAsShown')
  else if (result.kind === 'failed' && result.isDefinite) {
    const { reason } = result
    const title = sharedTranslator('app')('deleteTurn.failedWithReason', { reason })
    notify({ type: 'danger', title, timeout: 0 })
  }
}

/** The first row that the window holds may not be the first of the conversation. */
async function withOlderAnchor(
  work: TaskWork,
  deletion: PendingTurnDeletion,
): Promise<PendingTurnDeletion> {
  const task = findTask(work.id)
  if (deletion.beforeId !== null || !task?.hasMoreMessages) return deletion
  const waiting = { timeoutMs: SHORT_REQUEST_TIMEOUT_MS }
  const older = await fetchOlderMessages(work.id, task.messagesCursor, waiting)
  // The last id of the older page stands right before the rows held here. Without a page or an id
  // it stays null.
  return { ...deletion, beforeId: idsOf(older?.messages ?? []).at(-1) ?? null }
}

interface Resync {
  /** The history shows that the exchange is gone. */
  readonly isCommitted: boolean
  /**
   * Ids of the page just read, without the unsent rows that this window adds to it.
   */
  readonly pageIds: readonly string[]
}

/** Shows the conversation as the server has it now. Null when it cannot be had. */
async function resyncConversationAfterDelete(
  work: TaskWork,
  deletion: PendingTurnDeletion,
): Promise<Resync | null> {
  const result = await fetchSessionResult(work.id)
  if (result.status !== 'ok') {
    diagnostic(SCOPE, 'ERROR', 'resyncconversationafterdelete_no_transcript_returned')
    return null
  }
  const { hasMoreMessages, messagesCursor, messages } = pageOf(result.task)
  changeTask(work.id, (task) => ({
    ...task,
    messages: withUnsent(messages, task.messages),
    hasMoreMessages,
    messagesCursor,
  }))
  // Judged by what the server returned and not by the merged rows, which also hold unsent ones.
  const isCommitted = isDeletionConfirmed(deletion, result.task)
  const pageIds = idsOf(messages)
  if (isCommitted) forgetRows(work, deletion.ids)
  return { isCommitted, pageIds }
}

/**
 * The cache goes by the same ids as the rows, so that no turn of the exchange stays behind in it.
 */
function forgetRows(work: TaskWork, ids: readonly string[]): void {
  forgetCachedTurns(work.id, ids)
  changeTask(work.id, (task) => withoutNotices(task, ids))
}
