/** The agent's open question takes what the person writes next. */
import type { JsonRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { approveBrowserStep } from '../../api/browse'
import { submitAnswer } from '../../api/turns'
import { getBrowserStepsPolicy } from '../../lib/settings/browser-steps'
import { resolvePendingAsks, type ApprovalCalls } from '../../lib/turn/browser-approvals'
import { openQuestion } from '../../lib/turn/open-question'
import type { QueuedMessage, TurnStep } from '../../lib/turn/types'
import { rereadApprovals } from '../data/settings'

const answeredByApp = new Set<string>()
const APPROVAL_CALLS: ApprovalCalls = {
  isWeb: host.isWeb,
  submit: submitAnswer,
  approve: approveBrowserStep,
  readSettings: rereadApprovals,
}

/** Answers what the person has allowed once and for all. */
export function answerForPerson(taskId: string, steps: readonly TurnStep[]): void {
  const policy = getBrowserStepsPolicy()
  void resolvePendingAsks([taskId], steps, answeredByApp, policy, APPROVAL_CALLS)
}

/** What becomes of a text that is written while the agent may be asking. */
export type AnswerRoute =
  | { readonly action: 'send'; readonly closedQuestion?: string }
  | { readonly action: 'consumed' }
  | { readonly action: 'refused'; readonly message: string }

type Submit = (
  conversationId: string,
  questionId: string,
  fields: JsonRecord,
) => Promise<{ readonly status?: string }>

export async function routeAskUserAnswer(
  steps: readonly TurnStep[],
  conversationId: string,
  text: string,
  submit: Submit = submitAnswer,
): Promise<AnswerRoute> {
  const question = openQuestion(steps)?.data
  if (!question) return { action: 'send' }
  const t = sharedTranslator('app')
  if (!question.allow_custom && text !== '') {
    return { action: 'refused', message: t('askUser.selectOnly') }
  }
  const { status } = await submit(conversationId, question.question_id, { text })
  switch (status) {
    case undefined:
    case 'ok':
      return { action: 'consumed' }
    case 'error':
      return { action: 'refused', message: t('askUser.sendFailed') }
    case 'rejected':
      return { action: 'refused', message: t('askUser.rejected') }
    default:
      // Nobody waits for an answer any more: the text is a message of its own.
      return { action: 'send', closedQuestion: question.question_id }
  }
}

/** What waits in the queue when the agent asks: it may well be the answer. */
export function pendingAskAnswer(
  steps: readonly TurnStep[],
  queue: readonly QueuedMessage[],
  handledQuestions: ReadonlySet<string>,
): { readonly questionId: string; readonly messages: readonly QueuedMessage[] } | null {
  const questionId = openQuestion(steps)?.data.question_id
  const messages = queue.filter(({ state }) => state === 'waiting')
  if (!questionId || handledQuestions.has(questionId) || messages.length === 0) return null
  return { questionId, messages }
}
