/** Requests that the person speaks to the voice agent, which passes the answer on. */
import { makeMessageKey } from '../../../lib/drafts/message-key'
import { messageOf } from '../../../lib/message-of'
import { allocateConversationId } from '../../api/conversations'
import type { ProjectRecord } from '../../lib/projects'
import type { TaskRecord } from '../../lib/turn/types'
import { workspace } from '../store/frame'
import { isQueued, outgoing, outgoingOf, queueOf } from '../store/queue'
import { watchSteps } from '../store/selection'
import { agentLabel } from '../store/server'
import { findTask } from '../store/tasks'
import { currentIdOf, workOf, type TaskWork, type TurnOutcome } from '../store/work'
import { sendInTask } from '../send/follow-up'
import { startNewTask } from '../send/start-task'

const ANSWER_TIMEOUT_MS = 30 * 60_000

export interface CallRequest {
  /** Without it, the task of the last request. */
  readonly taskId?: string | null
  readonly newTask?: boolean
  readonly project?: ProjectRecord
}

export interface CallWork {
  readonly taskId: string
  /** What the agent answers, once its turn has ended. */
  readonly answer: Promise<string>
}

const TIMED_OUT = 'no answer in time'
/** The task goes on, but nobody expects to hear of it any more. */
export const hasTimedOut = (error: unknown): boolean => messageOf(error) === TIMED_OUT

let lastTaskId: string | null = null

/** The task in which the call gave the agent work last, or in which it began. */
export const callTask = (): TaskRecord | undefined =>
  findTask(lastTaskId && currentIdOf(lastTaskId))

export const beginCallIn = (taskId: string | null): void => {
  lastTaskId = taskId
}

export async function sendForCall(text: string, request: CallRequest = {}): Promise<CallWork> {
  const { taskId } = request
  const task = taskId ? findTask(currentIdOf(taskId)) : request.newTask ? undefined : callTask()
  const work = task ? await askInTask(task, text) : await askInNewTask(text, request.project)
  // Nobody may be listening any more when it fails.
  work.answer.catch(() => undefined)
  lastTaskId = work.taskId
  return work
}

const notTaken = (): Error => new Error(`${agentLabel.get()} couldn't take the request.`)

async function askInTask(targetTask: TaskRecord, text: string): Promise<CallWork> {
  const work = workOf(targetTask.id)
  const id = makeMessageKey()
  if (!(await sendInTask(text, [], { targetTask, id }))) throw notTaken()
  const isWaiting = queueOf(work.id).some((message) => message.id === id)
  return { taskId: work.id, answer: isWaiting ? answerFromQueue(work, id) : answerIn(work) }
}

async function askInNewTask(text: string, project?: ProjectRecord): Promise<CallWork> {
  const conversationId = allocateConversationId()
  const options = {
    conversationId,
    attachments: [],
    disabledConnections: [],
    project,
    leaveBrowserPage: workspace.get() === 'code',
  }
  const hasGoneOn = watchSteps()
  if (!(await startNewTask(text, options))) throw notTaken()
  // The workspace for code would hide it.
  if (!hasGoneOn()) workspace.set('brisel')
  return { taskId: conversationId, answer: answerIn(workOf(conversationId), Infinity) }
}

/** The answer of the turn that runs in a task, or is about to. */
function answerIn(work: TaskWork, withinMs = ANSWER_TIMEOUT_MS): Promise<string> {
  return new Promise((resolve, reject) => {
    const waiter = (outcome: TurnOutcome) => {
      clearTimeout(timer)
      if (outcome.ok) resolve(outcome.answer)
      else reject(new Error(outcome.error))
    }
    const giveUp = () => {
      work.waiters.delete(waiter)
      reject(new Error(TIMED_OUT))
    }
    const timer = Number.isFinite(withinMs) ? setTimeout(giveUp, withinMs) : undefined
    work.waiters.add(waiter)
  })
}

const answerFromQueue = (work: TaskWork, id: string): Promise<string> =>
  new Promise((resolve, reject) => {
    const endWatch = outgoing.subscribe(() => {
      const message = outgoingOf(work.id).find((one) => one.id === id)
      if (message && isQueued(message)) return
      endWatch()
      if (message) resolve(answerIn(work))
      else reject(new Error('it was taken off the queue before it ran'))
    })
  })
