/** What somebody on a call can answer to tasks that wait for them. */
import { textOf } from '../../../../shared/json'
import { host } from '../../../platform/host'
import { declineBrowserStep } from '../../api/browse'
import { submitAnswer } from '../../api/turns'
import { parseApprovalId } from '../../lib/turn/browser-approvals'
import { latestBrowserSessionId } from '../../lib/turn/browser-steps'
import type { TaskRecord } from '../../lib/turn/types'
import { CANCEL, matchSpokenOption, type PendingAsk } from '../../lib/voice/pending-asks'
import { requestHandBack } from '../browser/hand-back'
import { showBrowserOf } from '../browser/task-browser'
import { agentLabel } from '../store/server'
import { nameOfTask, taskById } from './app-tools'
import { pendingIn } from './ask-announcer'
import type { CallTools } from './operator'

/**
 * Reads the task's live steps afresh on each call, so an ask that has been settled meanwhile is no
 * longer found. With several of one kind, the first is taken.
 */
const askIn = ({ id }: TaskRecord, kind: PendingAsk['kind']): PendingAsk | undefined =>
  pendingIn(id).find((ask) => ask.kind === kind)

/** @returns false when somebody else had answered before */
async function answer(task: TaskRecord, ask: PendingAsk, value: string, what: string) {
  // The status sorts into three outcomes: 'error' and 'rejected' throw, 'not_found' and
  // 'already_answered' give false, and whatever else comes back counts as taken.
  const { status } = await submitAnswer(task.id, ask.questionId, { values: [value] })
  if (status === 'error' || status === 'rejected') throw new Error(`the ${what} didn't go through`)
  return status !== 'not_found' && status !== 'already_answered'
}

export const handBackActions: CallTools = {
  async browser_done({ task_id: id }) {
    const task = taskById(id)
    const name = nameOfTask(task)
    const agent = agentLabel.get()
    if (!askIn(task, 'handOver')) return `Nothing in ${name} is waiting on the browser.`
    const sessionId = latestBrowserSessionId(task.messages)
    // The session may be missing here. That is checked only afterwards, together with 'none', so
    // both end in the same reply. Past 'sent', the browser still has to be shown before the
    // hand-back can go through.
    const outcome = await requestHandBack(sessionId)
    if (!sessionId || outcome === 'none') return `${name} has no browser to hand back.`
    if (outcome === 'sent') return `Handed the browser back in ${name}: ${agent} carries on.`
    showBrowserOf(task.id, sessionId)
    return `Opening the browser in ${name} to hand it back: it goes once the browser shows, then ${agent} carries on. If it doesn't open, they can click Done in the browser.`
  },
  async cancel_step({ task_id: id }) {
    const task = taskById(id)
    const ask = askIn(task, 'approval')
    if (!ask) return `Nothing in ${nameOfTask(task)} is waiting for an approval.`
    const step = host.isWeb ? parseApprovalId(ask.questionId) : null
    // The browser step is declined before the ask is answered. If declining throws, no answer is
    // sent, so the approval isn't reported as cancelled.
    if (step) await declineBrowserStep(step.sessionId, step.pendingId)
    return (await answer(task, ask, CANCEL, 'cancel'))
      ? `Cancelled: ${agentLabel.get()} doesn't take that step.`
      : 'That step was already answered on the screen; the screen shows what happened.'
  },
  async answer_question({ task_id: id, option: spoken }) {
    const task = taskById(id)
    const ask = askIn(task, 'question')
    if (!ask) return `Nothing in ${nameOfTask(task)} is waiting for an answer.`
    // Without a match nothing is submitted and the question stays open. The reply lists the
    // labels, as in "Yes", "No", so that the voice agent can ask again, or says none where the
    // question has no options.
    const option = matchSpokenOption(ask, textOf(spoken))
    if (!option) {
      const labels = ask.options.map(({ label }) => `"${label}"`).join(', ') || 'none'
      return `That isn't one of its options. They are: ${labels}; ask which one, or have them answer on the screen.`
    }
    // The option's value goes to the task, while its label is what the person hears back.
    return (await answer(task, ask, option.value, 'answer'))
      ? `Answered "${option.label}".`
      : 'That question was already answered.'
  },
}
