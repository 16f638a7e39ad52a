/** Requests that the person speaks to the voice agent, which passes the answer on. */
import { allocateConversationId } from '../../api/conversations'
import type { ProjectRecord } from '../../lib/projects'
import type { TaskRecord } from '../../lib/turn/types'
import { watchQueued } from '../store/queue'
import { agentLabel } from '../store/server'
import { findTask } from '../store/tasks'
import { currentIdOf, workOf, type TaskWork, type TurnWaiter } from '../store/work'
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

let lastTaskId: string | null = null

export async function sendForCall(text: string, request: CallRequest = {}): Promise<CallWork> {
  const id = request.taskId ?? (request.newTask ? null : lastTaskId)
  const task = findTask(id && currentIdOf(id))
  const work = task ? await askInTask(task, text) : await askInNewTask(text, request.project)
  // Nobody may be listening any more when it fails.
  work.answer.catch(() => undefined)
  lastTaskId = work.taskId
  return work
}

const notTaken = (): Error => new Error(`${agentLabel.get()} couldn't take the request.`)

async function askInTask(targetTask: TaskRecord, text: string): Promise<CallWork> {
  const work = workOf(targetTask.id)
  let queuedId: string | null = null
  const onQueued = (id: string) => {
    queuedId = id
  }
  if (!(await sendInTask(text, [], { targetTask, onQueued }))) throw notTaken()
  return { taskId: work.id, answer: queuedId ? answerFromQueue(work, queuedId) : answerIn(work) }
}

async function askInNewTask(text: string, project?: ProjectRecord): Promise<CallWork> {
  const conversationId = allocateConversationId()
  const options = { conversationId, attachments: [], disabledConnections: [], project }
  if (!(await startNewTask(text, options))) throw notTaken()
  return { taskId: conversationId, answer: answerIn(workOf(conversationId)) }
}

/** The answer of the turn that runs in a task, or is about to. */
function answerIn(work: TaskWork): Promise<string> {
  return new Promise((resolve, reject) => {
    const waiter: TurnWaiter = {
      resolve(outcome) {
        clearTimeout(timer)
        if (outcome.ok) resolve(outcome.answer)
        else reject(new Error(outcome.error))
      },
    }
    const timer = setTimeout(() => {
      work.waiters.delete(waiter)
      reject(new Error('no answer in time'))
    }, ANSWER_TIMEOUT_MS)
    work.waiters.add(waiter)
  })
}

const answerFromQueue = (work: TaskWork, itemId: string): Promise<string> =>
  new Promise((resolve, reject) => {
    watchQueued(itemId, {
      run: () => resolve(answerIn(work)),
      drop: () => reject(new Error('it was taken off the queue before it ran')),
    })
  })
