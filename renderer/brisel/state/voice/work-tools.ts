/** Gives the agent work from a call, and tells what came of it. Nobody waits on the line for that. */
import { textOf } from '../../../../shared/json'
import { wordsOf } from '../../../lib/message-of'
import type { News } from '../../lib/voice/instructions'
import { selectTask } from '../navigation'
import { taskInView } from '../store/shown-conversation'
import { agentLabel } from '../store/server'
import { findTask } from '../store/tasks'
import { currentIdOf } from '../store/work'
import { nameOfTask, projectByName, taskById } from './app-tools'
import type { CallWorkItem, CallWorkTracker } from './call-work'
import { hasTimedOut, sendForCall, type CallWork } from './for-call'
import type { CallTools } from './operator'

const MOST_RESULT = 1200
/**
 * Compared to the letter with the words of an error in `failed`. If the wording differs, a stopped
 * task is told as one that could not be finished.
 */
const STOPPED = 'The task was stopped.'

interface Desk {
  readonly work: CallWorkTracker
  /** Something was handed out. */
  readonly armAway: () => void
  readonly tell: (news: News) => void
  /** Nobody is to hear of a piece of work that ended in silence. */
  readonly release: () => void
}

/**
 * Starts with a space, so it can be put straight behind a word: ` in "Taxes"`. Without an id, a
 * task or a title it is empty, which lets a caller put another phrase in with `||`.
 */
const titleOf = (taskId: string | null): string => {
  const title = findTask(taskId && currentIdOf(taskId))?.title
  return title ? ` in "${title}"` : ''
}

export function workTools({ work, armAway, tell, release }: Desk): CallTools {
  // Returns at once: the tool answers the agent while the work goes on, and the outcome is told
  // later through `tell`.
  const follow = (
    item: CallWorkItem,
    { taskId, answer }: CallWork,
    after?: Promise<void>,
  ): void => {
    // An item for a new task was added with `null`; its id is known only once the request is sent.
    item.taskId = taskId
    // Takes a function, not a text, so that the sentence is made after the wait, with the task's
    // title as it is then.
    const end = async (words: () => string): Promise<void> => {
      // What was asked for first is told first.
      await after
      // Work for which `settle` answers false is not told of.
      if (item.settle()) tell({ text: words(), asks: false })
    }
    void answer.then(
      (text) => end(() => finished(item, text)),
      (error: unknown) => {
        // A timeout is settled without any news and without waiting for `after`. Every other error
        // is told like an outcome, in its turn.
        if (!hasTimedOut(error)) return end(() => failed(item, error))
        item.settle()
        return release()
      },
    )
  }

  async function hand(request: string, target: Parameters<typeof sendForCall>[1]) {
    // Read before `add`, so that it is the work that came before and not the new item.
    const after = work.last()
    const item = work.add(request, target?.taskId ?? null)
    try {
      return { item, after, sent: await sendForCall(request, target) }
    } catch (error) {
      // Nothing was sent, so `follow` will not run for this item and it has to be settled here.
      // The error still reaches whoever called the tool.
      item.settle()
      throw error
    }
  }

  return {
    async ask_vekko({ request: asked, task_id: id, project }) {
      const request = textOf(asked)
      const isNew = !textOf(id) || id === 'new'
      const task = isNew ? null : taskById(id)
      // A new task has nothing to be busy with. In a known one, the first item is enough to turn
      // the request down, before anything is added or sent.
      const [busy] = task ? work.inTask(task.id) : []
      const agent = agentLabel.get()
      if (task && busy) {
        return `Not started: ${agent} is still working on "${busy.request}" in ${nameOfTask(task)}. Tell the user that, then queue this there with queue_for_vekko when it adds to that work, start it in a new task (task_id 'new') when it is separate work, or ask whether to stop that work and do this now (stop_task, then ask_vekko).`
      }
      const place = textOf(project) ? projectByName(textOf(project)) : undefined
      if (task && taskInView()?.id !== task.id) selectTask(task.id)
      const target = task ? { taskId: task.id } : { newTask: true, project: place }
      const { item, sent } = await hand(request, target)
      // No `after` is passed: separate work is told as soon as it is done, whatever was asked for
      // earlier.
      follow(item, sent)
      armAway()
      const where = titleOf(sent.taskId) || ' in a new task'
      return `Sent to ${agent}${where}. Tell the user in a few words that ${agent} is on it and you'll get back to them when it's done. Don't wait for the answer.`
    },
    async queue_for_vekko({ request: asked, task_id: id }) {
      const request = textOf(asked)
      const isNamed = textOf(id) !== '' && id !== 'new'
      // Without a named task, the request goes where the latest work of the call went. That can
      // still be without an id while its own request is being sent, and then this throws.
      const taskId = isNamed ? taskById(id).id : work.last()?.taskId
      if (!taskId) throw new Error('There is no task to queue it in.')
      const { item, after, sent } = await hand(request, { taskId })
      // The request is already sent; only the telling waits for the earlier work. If this one ends
      // first, its news is held until `after.done` resolves.
      follow(item, sent, after?.done)
      armAway()
      const place = nameOfTask(taskById(taskId))
      return after
        ? `Queued in ${place}: ${agentLabel.get()} does it right after "${after.request}". You'll hear when it's done.`
        : `Sent to ${place}.`
    },
  }
}

/**
 * Cuts a long answer for speaking: of 5000 characters, the first 1200 are told.
 */
const finished = ({ request, taskId }: CallWorkItem, text: string): string =>
  `${agentLabel.get()} finished "${request}"${titleOf(taskId)}: ${text.slice(0, MOST_RESULT)}`

function failed({ request, taskId }: CallWorkItem, error: unknown): string {
  const reason = wordsOf(error) || 'something went wrong'
  const work = `"${request}"${titleOf(taskId)}`
  return reason === STOPPED
    ? `${agentLabel.get()}'s work on ${work} was stopped before it finished.`
    : `${agentLabel.get()} couldn't finish ${work}: ${reason}`
}
