/** How each turn ends, and how one that was lost from sight is found again. */
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { isTemporaryId } from '../../../lib/temporary-id'
import { fetchSessionResult } from '../../api/conversations'
import { SHORT_REQUEST_TIMEOUT_MS } from '../../api/core'
import {
  fetchInFlightStatus,
  tailInFlight,
  type StreamController,
  type TurnCallbacks,
} from '../../api/turns'
import type { TaskRecord, TurnActivity } from '../../lib/turn/types'
import { pageOf, refreshSettledConversation, withPage } from '../data/history'
import { isInDoubt, outgoingOf, updateQueueItem } from '../store/queue'
import { onServerBack } from '../store/server'
import { taskFree } from '../store/task-free'
import { serverIdOf } from '../store/task-id'
import { changeTask, dropUnsentRow, findTask, knownMessageIds } from '../store/tasks'
import {
  addId,
  inFlightIds,
  isBusy,
  isFollowed,
  removeId,
  settleWaiters,
  takeTurn,
  workOf,
  type TaskWork,
  type TurnOutcome,
} from '../store/work'
import {
  HISTORY_TIMEOUT_MS,
  endOfTurn,
  settleFailedTurn,
  settledTask,
  withoutReconnecting,
  type TurnFailure,
} from './failed-turn'
import { finishTurn } from './finish-turn'
import { endTaken } from './addons'
import { followTurn } from './follow-turn'

/**
 * Follows a turn from its first event to whatever its end is.
 * @param sentId the message that begins it, where this window sends that
 */
export function runTurn(
  work: TaskWork,
  open: (callbacks: TurnCallbacks) => StreamController,
  sentId?: string,
): void {
  addId(inFlightIds, work.id)
  const onEnd = (activity: TurnActivity, failure?: TurnFailure) => {
    if (!failure) return finishTurn(work, activity)
    const { code } = failure.details
    const isThere = code === 'already_received'
    if (sentId && (isThere || code === 'turn_in_progress')) void joinOther(work, sentId, isThere)
    else void endFailedTurn(work, activity, failure)
  }
  followTurn(work, open, onEnd, sentId)
}

/**
 * The server answers another message, and this one waits for the end of that turn. Or it has had this one
 * before, when the window could not hear of it.
 */
async function joinOther(work: TaskWork, sentId: string, isThere: boolean): Promise<void> {
  if (!isThere) waitAgain(work, sentId)
  if (await joinTurn(work)) return
  removeId(inFlightIds, work.id)
  taskFree(work.id)
}

/** A turn alone would look like the whole task, and tells nothing of the message that began it. */
export const joinTurn = async (work: TaskWork): Promise<boolean> =>
  (await refreshSettledConversation(serverIdOf(work))) && reattachInFlightTurn(work.id)

/** A message that did not get through goes back to where it waits. */
function waitAgain(work: TaskWork, id: string): void {
  updateQueueItem(id, { state: 'waiting' })
  dropUnsentRow(work.id, id)
}

async function endFailedTurn(
  work: TaskWork,
  activity: TurnActivity,
  failure: TurnFailure,
): Promise<void> {
  if (failure.details.code === 'cancelled') {
    return finishTurn(work, { ...activity, incompleteReason: 'user_stopped' })
  }
  await settleFailedTurn(work, failure)
  void recoverDroppedTurn(work)
  if (!work.isRecovering) endOfWork(work)
}

/** The server runs no such turn any more, and the stream has not told of its end. */
export function loseTurn(work: TaskWork): void {
  const turn = takeTurn(work)
  const failure = { message: '', details: { code: 'interrupted' } }
  if (turn) void endFailedTurn(work, turn.activity, failure)
}

/** Whoever waited for the turn hears of it, and the next message may go. */
function endOfWork(work: TaskWork): void {
  if (isBusy(work)) return
  endTaken(work.id)
  settleWaiters(work, outcomeIn(findTask(work.id)))
  taskFree(work.id)
}

function outcomeIn(task: TaskRecord | undefined): TurnOutcome {
  const last = task?.messages.at(-1)
  const text = last?.content ?? ''
  return task && last?.role === 'assistant'
    ? { ok: true, answer: text, taskId: task.id }
    : { ok: false, error: text }
}

/** @returns whether a turn of the task is followed now */
export async function reattachInFlightTurn(id: string): Promise<boolean> {
  const work = workOf(id)
  if (isFollowed(work)) return true
  if (id === '' || isTemporaryId(work.id)) return false
  const waiting = { timeoutMs: SHORT_REQUEST_TIMEOUT_MS }
  const { in_flight: isRunning } = await fetchInFlightStatus(work.id, waiting)
  if (isFollowed(work)) return true
  if (isRunning) followAgain(work)
  return isRunning
}

/** The server tells the turn from its first event on, so that nothing of it is missing. */
const followAgain = (work: TaskWork): void =>
  runTurn(work, (callbacks) => tailInFlight(work.id, callbacks))

// --- Turns that were lost from sight --------------------------------------------------------

const TRY_AFTER_MS = [1000, 2000, 4000, 8000, 15_000, 30_000, 30_000]
const LONGEST_WAIT_MS = 60_000
/** However often the line comes back and breaks meanwhile. */
const LOOKS_FOR_MS = 270_000
const ARRIVES_WITHIN_MS = 30_000

/** Ends early when the machine is online again, or the server is back. */
const waitForServer = (ms: number): Promise<void> =>
  new Promise((resolve) => {
    const done = () => end()
    const timer = setTimeout(done, ms)
    const ends = [() => clearTimeout(timer), onEvent(window, 'online', done), onServerBack(done)]
    const end = endAll([...ends, resolve])
  })

/** A turn was lost from sight, or nobody knows whether a message has arrived. */
const isUnclear = (work: TaskWork): boolean =>
  !work.turn && (work.isRecovering || outgoingOf(work.id).some(isInDoubt))

const looking = new Set<TaskWork>()

export async function recoverDroppedTurn(work: TaskWork): Promise<void> {
  if (looking.has(work) || !isUnclear(work)) return
  looking.add(work)
  const end = Date.now() + LOOKS_FOR_MS
  for (let tries = 0; Date.now() < end; tries += 1) {
    await waitForServer(TRY_AFTER_MS[tries] ?? LONGEST_WAIT_MS)
    if (await isRecoveryOver(work)) break
  }
  endRecovery(work)
  looking.delete(work)
}

/** Nobody looks for the lost turn any more. */
function endRecovery(work: TaskWork): void {
  if (!work.isRecovering) return
  work.isRecovering = false
  changeTask(work.id, withoutReconnecting)
  endOfWork(work)
}

/**
 * One look at the server. Without an answer there is another one later, and also while a new message
 * is on its way, which goes first.
 */
async function isRecoveryOver(work: TaskWork): Promise<boolean> {
  if (!isUnclear(work)) return true
  const id = serverIdOf(work)
  const waiting = { timeoutMs: HISTORY_TIMEOUT_MS }
  const status = await fetchInFlightStatus(id, { strict: true, ...waiting }).catch(() => null)
  const knownIds = knownMessageIds(work.id)
  const result = status && (await fetchSessionResult(id, waiting))
  if (!result || result.status === 'unavailable' || isBusy(work)) return false
  if (result.status === 'ok') {
    const page = pageOf(result.task, {}, knownIds)
    const isTold = status.in_flight || endOfTurn(page.messages, findTask(work.id)) !== null
    const merge = isTold && work.isRecovering ? settledTask : withPage
    changeTask(work.id, (task) => merge(task, page))
  }
  if (status.in_flight) {
    // It is another message's turn: what has not arrived waits for its end.
    const sent = outgoingOf(work.id).filter(({ state }) => state === 'sent')
    for (const message of sent.filter(isInDoubt)) waitAgain(work, message.id)
    followAgain(work)
    return true
  }
  endRecovery(work)
  // A request may still be on its way, though nobody waits for it.
  const late = Date.now() - ARRIVES_WITHIN_MS
  for (const { id: own, sentAt = 0 } of outgoingOf(work.id).filter(isInDoubt)) {
    if (sentAt < late) updateQueueItem(own, { sentAt: undefined })
  }
  return !isUnclear(work)
}
