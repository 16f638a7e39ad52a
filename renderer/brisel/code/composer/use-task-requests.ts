/*
 * Gathers what the parts around the composer can ask of one task. Each request goes through the
 * shared task actions with a reload of the task list. Some return their promise, so that the
 * caller learns of a failure; the others are started and let go. The only state of its own is the
 * approval answered last, which spans both the request and the reload after it.
 */
import { useState } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { inTime } from '../../../lib/in-time'
import { codingApi } from '../../api/coding/client'
import type { CodingSession, PromptReference } from '../../api/coding/records/session'
import { runTaskAction, taskActionError, tryTaskAction } from '../data/task-actions'
import type { ComposerDelivery, TaskMode } from './composer-state'
import type { ApprovalDecision } from './decisions/CodeApprovalDecision'
import { PLAN_BUILD_PROMPT } from './decisions/CodePlanDecision'
import type { QuestionAnswers } from './decisions/CodeQuestionForm'
import type { PermissionLevel } from './parts/permissions'

type References = readonly PromptReference[]

/** What was asked for may still happen later, and then shows by itself. */
const PATIENCE_MS = 20_000

const listed = { reloadsList: true }

/** The card says itself why something failed: the notice must not say it again. */
async function fromCard(act: () => Promise<unknown>): Promise<void> {
  // The order matters: runTaskAction has put its message into the shared store by the time it
  // throws, so it is emptied here and the failure is passed on for the card to show.
  try {
    await runTaskAction(act, listed)
  } catch (failure) {
    taskActionError.set('')
    throw failure
  }
}

/** Stays until the task shows the answer. The next approval may come before that, and can be answered. */
interface AnsweredApproval {
  readonly id: string
  readonly isOnItsWay: boolean
}

/** What people ask of the open task from below its talk. */
export function useTaskRequests({ id, event_count: eventCount }: CodingSession) {
  const t = sharedTranslator('code')
  // Null when no answer is waiting to show up in the task.
  const [answered, setAnswered] = useState<AnsweredApproval | null>(null)
  const steer = (prompt: string, references: References) =>
    inTime(codingApi.steer(id, prompt, references), PATIENCE_MS, t('codeView.steerTimeout'))
  return {
    answered,
    send: (prompt: string, delivery: ComposerDelivery, references: References) =>
      runTaskAction(() => {
        // Steering alone has a time limit. Any other delivery is itself the name of the codingApi
        // method that carries it.
        if (delivery === 'steer') return steer(prompt, references)
        return codingApi[delivery](id, prompt, references)
      }, listed),
    // The event count is the one this render was given, so it tells the server how much of the
    // task the person had seen when the turn was sent.
    sendInMode: (prompt: string, mode: TaskMode, references: References) =>
      runTaskAction(() => codingApi.modeTurn(id, prompt, mode, eventCount, references), listed),
    stop: () =>
      void tryTaskAction(
        () => inTime(codingApi.cancel(id), PATIENCE_MS, t('codeView.stopTimeout')),
        listed,
      ),
    setPermission: (level: PermissionLevel) =>
      void tryTaskAction(() => codingApi.updateSession(id, { permission_mode: level }), listed),
    allowWrites: () =>
      void tryTaskAction(() => codingApi.updateSession(id, { writes_allowed: true }), listed),
    // Goes through three states: on its way, arrived but not yet shown by the task, and gone. The
    // middle one is set inside the action because the action as a whole ends only after the list
    // was read.
    decide: async (approvalId: string, decision: ApprovalDecision) => {
      setAnswered({ id: approvalId, isOnItsWay: true })
      await tryTaskAction(async () => {
        await codingApi.approve(id, approvalId, decision)
        setAnswered({ id: approvalId, isOnItsWay: false })
      }, listed)
      // Clears its own answer alone. If 'second' was answered while the list was read for 'first',
      // the end of 'first' finds another id and leaves it. This also runs after a failed request,
      // so the approval can be answered again.
      setAnswered((now) => (now?.id === approvalId ? null : now))
    },
    answer: (questionId: string, answers: QuestionAnswers) =>
      fromCard(() => codingApi.answerQuestion(id, questionId, answers)),
    // Sends a fixed prompt and switches the mode to build, whereas revise sends the person's words
    // as an ordinary turn and names no mode.
    build: () => fromCard(() => codingApi.modeTurn(id, PLAN_BUILD_PROMPT, 'build', eventCount)),
    revise: (changes: string) => fromCard(() => codingApi.turn(id, changes)),
    steerQueued: (instructionId: string) =>
      void tryTaskAction(
        () =>
          inTime(codingApi.steerQueued(id, instructionId), PATIENCE_MS, t('codeView.steerTimeout')),
        listed,
      ),
    removeQueued: (instructionId: string) =>
      void tryTaskAction(() => codingApi.removeQueued(id, instructionId), listed),
  }
}
