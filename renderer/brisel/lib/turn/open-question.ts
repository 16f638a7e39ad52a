/** The agent's questions that have no answer yet, and who is to give it. */
import { getBrowserStepsPolicy } from '../settings/browser-steps'
import { isAutoApprovable } from './browser-approvals'
import type { AskUserStep, TaskRecord, TurnStep } from './types'

const isUnanswered = (step: TurnStep): step is AskUserStep =>
  step.badge === 'AskUser' && !step.data.answer

export const isForApp = ({ data }: AskUserStep): boolean =>
  isAutoApprovable(data, getBrowserStepsPolicy())

/** The last question that waits for the person. */
export const openQuestion = (steps: readonly TurnStep[]): AskUserStep | undefined =>
  steps.findLast((step): step is AskUserStep => isUnanswered(step) && !isForApp(step))

/** The agent does nothing more in the task until the person answers. */
export function isAsking({ messages }: Pick<TaskRecord, 'messages'>): boolean {
  const last = messages.at(-1)
  return last?.role === '_streaming' && openQuestion(last.steps ?? []) !== undefined
}
