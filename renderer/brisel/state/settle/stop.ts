import { sharedTranslator } from '../../../lib/i18n'
import { pause } from '../../../lib/pause'
import { isTemporaryId } from '../../../lib/temporary-id'
import { cancelResponse, cancelScratchpad } from '../../api/turns'
import { createTurnActivity } from '../../lib/turn/turn-activity'
import type { DisplayMessage, QueuedMessage, TurnStep } from '../../lib/turn/types'
import { fetchConversationWithRetry, withPage } from '../data/history'
import { returnToComposer } from './redirect'
import { notify } from '../store/toasts'
import { isInDoubt, outgoingOf, updateQueueItem } from '../store/queue'
import { taskFree } from '../store/task-free'
import { changeTask, findTask } from '../store/tasks'
import { isFollowed, liveSteps, takeTurn, workOf, type TaskWork } from '../store/work'
import { HISTORY_TIMEOUT_MS } from './failed-turn'
import { finishTurn } from './finish-turn'

interface StopRequest {
  readonly taskId: string | null
  /** For what the App does next: nothing is told, and nothing is read again. */
  readonly silent?: boolean
}

export async function stopTask({ taskId, silent = false }: StopRequest): Promise<void> {
  if (!taskId) return
  const work = workOf(taskId)
  if (work.stopping && (!silent || (await work.stopping))) return
  const stopping = stop(work, silent)
  work.stopping = stopping
  try {
    await stopping
  } finally {
    if (work.stopping === stopping) work.stopping = null
    taskFree(work.id)
  }
}

const isStreaming = ({ role }: DisplayMessage): boolean => role === '_streaming'
/** Tools have names of the same kind, which end nothing. */
const isRunningCode = ({ badge, status }: TurnStep): boolean =>
  badge === 'Script' && status === 'in_progress'
const hasLiveRow = (work: TaskWork): boolean =>
  findTask(work.id)?.messages.some(isStreaming) ?? false

/** @returns whether the task has stopped */
async function stop(work: TaskWork, silent: boolean): Promise<boolean> {
  const before = new Set(
    outgoingOf(work.id).flatMap(({ id, state }) => (state === 'sent' ? [] : id)),
  )
  const hadFailed = work.settles.size > 0
  await Promise.all(work.settles)
  const hadEnded = hadFailed && !work.turn && !hasLiveRow(work)
  const code = liveSteps(work).findLast(isRunningCode)?._scratchpadTabId
  await untilNamed(work)
  const { status } = await cancelResponse(work.id)
  if (status === 'error' && !silent) {
    notify({ type: 'danger', title: sharedTranslator('app')('tasks.stopFailed') })
    return false
  }
  if (!hadEnded) endHere(work)
  if (code) void cancelScratchpad(code)
  const isRead = silent || (!hadEnded && (await readAgain(work)))
  // The turn gives back what it has not read. Of what may be on its way, only the person can ask again.
  const isUnclear = (message: QueuedMessage) =>
    isInDoubt(message) && !(isRead && message.queuedReason === 'returned')
  const left = outgoingOf(work.id).filter(({ id }) => before.has(id))
  for (const { id } of left.filter(isUnclear)) updateQueueItem(id, { state: 'unconfirmed' })
  returnToComposer(
    work.id,
    left.filter((message) => !isUnclear(message)),
  )
  return true
}

const NAMING_TIMEOUT_MS = 3000

/** A task whose first turn has only just begun is known to the server under an id that is yet to come. */
export async function untilNamed(work: TaskWork): Promise<void> {
  const end = Date.now() + NAMING_TIMEOUT_MS
  while (isTemporaryId(work.id) && isFollowed(work) && Date.now() < end) {
    await pause(20)
  }
}

/** What had streamed so far stays, until the history tells it better. */
function endHere(work: TaskWork): void {
  const { activity } = takeTurn(work) ?? { activity: createTurnActivity() }
  work.sending = null
  work.generation += 1
  finishTurn(work, { ...activity, incompleteReason: 'user_stopped' })
}

async function readAgain(work: TaskWork): Promise<boolean> {
  const page = await fetchConversationWithRetry(work.id, {
    skipLocalSidecar: true,
    timeoutMs: HISTORY_TIMEOUT_MS,
  })
  if (!page) return false
  changeTask(work.id, (task) => ({ ...withPage(task, page), status: 'idle' }))
  return true
}
