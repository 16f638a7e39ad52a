/*
 * Passes what a person says or decides on to the work object, which holds the rules about turns,
 * queued messages, approvals and questions. Where that object reports that it could not act, the
 * handler throws a 409 that explains why. Otherwise the answer is made from the task after the
 * action, so the page sees its new state.
 */
import { asText, isRecord, textsOf } from '../../../shared/json'
import type { Coding } from '../../coding/coding'
import type { Decision } from '../../workbench/records'
import { Refusal } from '../../workbench/refusal'
import { taskRoute } from './coding-route'
import { messageIn } from './message'
import { answerWith } from './session-record'

/**
 * The only decisions accepted from a request; the approval handler compares the body with this
 * list.
 */
const DECISIONS: readonly Decision[] = ['deny', 'approve_once', 'approve_session']

/**
 * These are functions so that each refusal is created at the moment it is thrown.
 */
const busy = () => new Refusal(409, 'This task is working. Queue the message, or steer the work.')
const settled = () => new Refusal(409, 'This was answered already.')
const gone = () => new Refusal(409, 'This message is not waiting any more.')

/** What a person says to a task, and how they answer it. */
export const turnRoutes = (coding: Coding) => {
  const { work } = coding
  const answer = answerWith(coding)
  return [
    taskRoute(coding, 'POST /turns', (task, { body }) => {
      if (!work.begin(task, messageIn(body))) throw busy()
      return answer(task)
    }),

    taskRoute(coding, 'POST /mode-turns', (task, { body }) => {
      const message = messageIn(body)
      // How many events the page had seen when the person chose to go on.
      const known = Number(body.expected_event_count)
      // A plan that was already followed must not be built a second time.
      const isOld = task
        .events()
        .after(known)
        .some(({ type }) => type === 'user_message')
      // With 12 known events, a user message that came after them refuses the request. Later
      // events of other types do not.
      if (isOld)
        throw new Refusal(409, 'This task has moved on. Look at it again before you go on.')
      // Anything but "plan" means build, a missing mode included.
      const task_mode = body.task_mode === 'plan' ? 'plan' : 'build'
      if (!work.begin(task, message, { task_mode })) throw busy()
      return answer(task)
    }),

    taskRoute(coding, 'POST /steer', (task, { body }) => {
      if (!work.steer(task, messageIn(body))) throw busy()
      return answer(task)
    }),

    taskRoute(coding, 'POST /queue', (task, { body }) => {
      // Queueing has no outcome to check here, so unlike its neighbours this handler has no
      // refusal of its own.
      work.queue(task, messageIn(body))
      return answer(task)
    }),

    taskRoute(coding, 'POST /queue/run', (task, { body }) => {
      // Without an id, null is passed, which leaves it to the work object which queued message to
      // run.
      if (!work.runQueued(task, asText(body.instruction_id) || null)) throw gone()
      return answer(task)
    }),

    taskRoute(coding, 'DELETE /queue/{instruction}', (task, { params }) => {
      if (!work.unqueue(task, params.instruction)) throw gone()
      return answer(task)
    }),

    taskRoute(coding, 'POST /queue/{instruction}/steer', (task, { params }) => {
      if (!work.steerQueued(task, params.instruction)) throw gone()
      return answer(task)
    }),

    taskRoute(coding, 'POST /cancel', async (task) => {
      // Awaited, so that the answer describes the task once stopping has finished.
      await work.stop(task)
      return answer(task)
    }),

    taskRoute(coding, 'POST /approvals/{approval}', (task, { body, params }) => {
      // Looking the value up in the list also gives it the Decision type. Anything else is
      // undefined and is refused before the approval is touched.
      const decision = DECISIONS.find((one) => one === body.decision)
      if (!decision)
        throw new Refusal(400, 'A decision is to deny, to allow once, or to allow always.')
      if (!work.decide(task, params.approval, decision)) throw settled()
      return answer(task)
    }),

    taskRoute(coding, 'POST /questions/{question}', (task, { body, params }) => {
      if (!isRecord(body.answers)) throw new Refusal(400, 'There are no answers.')
      // Keeps the question ids as keys and turns each value into a list of texts, the one shape
      // that is handed on.
      const answers = Object.entries(body.answers).map(([id, one]) => [id, textsOf(one)])
      if (!work.answer(task, params.question, Object.fromEntries(answers))) throw settled()
      return answer(task)
    }),
  ]
}
