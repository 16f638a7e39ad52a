/** How each turn ends, and how one that was lost from sight is found again. */
import { isTemporaryId } from '../../../lib/temporary-id'
import { fetchSessionResult } from '../../api/conversations'
import { SHORT_REQUEST_TIMEOUT_MS } from '../../api/core'
import {
  fetchInFlightStatus,
  tailInFlight,
  type StreamController,
  type TurnCallbacks,
} from '../../api/turns'
import type { TaskRecord } from '../../lib/turn/types'
import { pageOf } from '../data/history'
import { releaseConversationId } from '../store/held-ids'
import { onServerBack } from '../store/server'
import { taskFree } from '../store/task-free'
import { changeTask, findTask, knownMessageIds } from '../store/tasks'
import {
  addId,
  hasLiveTurnHere,
  inFlightIds,
  isFollowed,
  settleWaiters,
  takeTurn,
  workOf,
  type TaskWork,
  type TurnOutcome,
} from '../store/work'
import {
  HISTORY_TIMEOUT_MS,
  endOfTurn,
  isLostRow,
  settleFailedTurn,
  settledTask,
  withoutReconnecting,
  type TurnFailure,
} from './failed-turn'
import { finishTurn } from './finish-turn'
import { followTurn, type EndedTurn } from './follow-turn'

/**
 * Follows a turn from its first event to whatever its end is.
 * @param onBusy another screen was faster, and its turn runs
 */
export function runTurn(
  work: TaskWork,
  open: (callbacks: TurnCallbacks) => StreamController,
  onBusy?: () => void,
): void {
  addId(inFlightIds, work.id)
  followTurn(work, open, {
    done: finishTurn,
    failed(ended, message, details) {
      if (onBusy && details.code === 'turn_in_progress') onBusy()
      else void endFailedTurn(ended, { message, details })
    },
  })
}

async function endFailedTurn(ended: EndedTurn, failure: TurnFailure): Promise<void> {
  const { work, activity } = ended
  if (failure.details.code === 'cancelled') {
    finishTurn({ ...ended, activity: { ...activity, incompleteReason: 'user_stopped' } })
    return
  }
  // A task that the server never named stays this window's own.
  if (activity.status !== 'pending') releaseConversationId(work.id)
  if (await settleFailedTurn(work, failure)) void recoverDroppedTurn(work)
  else endOfWork(work)
}

/** The server runs no such turn any more, and the stream has not told of its end. */
export function loseTurn(work: TaskWork): void {
  const turn = takeTurn(work)
  if (!turn) return
  const ended = { work, activity: turn.activity }
  void endFailedTurn(ended, { message: '', details: { code: 'interrupted' } })
}

/** Whoever waited for the turn hears of it, and the next message may go. */
function endOfWork(work: TaskWork): void {
  if (work.turn) return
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

const TRY_AFTER_MS = [1000, 2000, 4000, 8000, 15_000, 30_000, 30_000, 60_000, 60_000, 60_000]

/** Ends early when the machine is online again, or the server is back. */
function waitForServer(ms: number): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      clearTimeout(timer)
      window.removeEventListener('online', done)
      endWatch()
      resolve()
    }
    const timer = setTimeout(done, ms)
    window.addEventListener('online', done)
    const endWatch = onServerBack(done)
  })
}

const lostRowOf = (work: TaskWork) =>
  hasLiveTurnHere(work) ? undefined : findTask(work.id)?.messages.findLast(isLostRow)

async function recoverDroppedTurn(work: TaskWork): Promise<void> {
  if (work.isRecovering) return
  work.isRecovering = true
  for (const delay of TRY_AFTER_MS) {
    await waitForServer(delay)
    if (await isRecoveryOver(work)) break
  }
  work.isRecovering = false
  changeTask(work.id, withoutReconnecting)
  endOfWork(work)
}

/**
 * One look at the server. Without an answer there is another one later, and also while a new message
 * is on its way, which goes first.
 */
async function isRecoveryOver(work: TaskWork): Promise<boolean> {
  if (!lostRowOf(work)) return true
  const options = { strict: true, timeoutMs: HISTORY_TIMEOUT_MS }
  const status = await fetchInFlightStatus(work.id, options).catch(() => null)
  if (!lostRowOf(work)) return true
  if (!status || work.isSending) return false
  if (status.in_flight) {
    followAgain(work)
    return true
  }
  const knownIds = knownMessageIds(work.id)
  const result = await fetchSessionResult(work.id, { timeoutMs: HISTORY_TIMEOUT_MS })
  const lost = lostRowOf(work)
  if (!lost || result.status === 'not_found') return true
  if (result.status === 'unavailable' || work.isSending) return false
  const page = pageOf(result.task)
  if (endOfTurn(page.messages, lost._userMessageId)) {
    changeTask(work.id, (task) => settledTask(task, { page, knownIds }))
  }
  return true
}
