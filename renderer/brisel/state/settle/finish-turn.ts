import { trackFirstOutcome } from '../../lib/analytics'
import { isProviderSetupAnswer } from '../../lib/turn/agent-errors'
import { answerOf, promoteBodyToAnswer } from '../../lib/turn/turn-activity'
import { saveTurnSteps } from '../../lib/turn/turn-cache'
import type { TurnActivity } from '../../lib/turn/types'
import { refreshSettledConversation } from '../data/history'
import { reloadArtifacts } from '../data/artifacts'
import { reloadTasks } from '../data/refresh'
import { taskFree } from '../store/task-free'
import { changeTask, findTask } from '../store/tasks'
import { inFlightIds, removeId, settleWaiters, type TaskWork } from '../store/work'
import { endTaken } from './addons'
import { withFinishedTurn } from './live-row'

/** A turn came to its end: its answer takes the place of the live row. */
export function finishTurn(work: TaskWork, activity: TurnActivity): void {
  const finished = promoteBodyToAnswer(activity)
  removeId(inFlightIds, work.id)
  changeTask(work.id, (task) => ({
    ...task,
    status: 'idle',
    // As the server does: the sidebar would else move the task some time later.
    updatedAt: Date.now(),
    messages: withFinishedTurn(task.messages, finished),
  }))
  endTaken(work.id, finished.steps)
  const answer = answerOf(finished)
  const wasStopped = work.stopping || finished.incompleteReason === 'user_stopped'
  trackFirstOutcome({ completed: !wasStopped, isConfigError: isProviderSetupAnswer(answer) })
  settleWaiters(work, wasStopped ? STOPPED : { ok: true, answer, taskId: work.id })
  void reloadArtifacts()
  if (isFirstTurn(work.id)) void reloadTasks()
  // Whoever stops it here reads the history, and may be about to delete it.
  if (work.stopping) return
  if (answer !== '' && !isProviderSetupAnswer(answer)) {
    const { assistantMessageId, steps, startedAt } = finished
    saveTurnSteps(work.id, assistantMessageId, steps, startedAt)
  }
  // The turn had ended before anything of it could be followed: only the history has it.
  if (activity.status === 'pending') void refreshSettledConversation(work.id)
  taskFree(work.id)
}

/** Then the server has a title for the task. Until now it was the start of its first message. */
const isFirstTurn = (id: string): boolean =>
  findTask(id)?.messages.filter(({ role }) => role === 'user').length === 1

const STOPPED = { ok: false, error: 'The task was stopped.' } as const
