/** What a person does in the conversation that is shown, beside writing in its composer. */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { sharedTranslator } from '../../../lib/i18n'
import { HOUSE_MODEL_ID } from '../../lib/models/model-names'
import { isModelDisabled } from '../../lib/models/model-options'
import type { SettingsRecord } from '../../lib/settings/settings-model'
import type { DocContext, MessageAttachment } from '../../lib/turn/types'
import { sendInTask } from '../send/follow-up'
import { tellUnsent } from '../send/tell-unsent'
import { stopTask } from '../settle/stop'
import { focusComposer, prefillComposer } from '../store/composer'
import { notify } from '../store/toasts'
import { workOf } from '../store/work'
import { pickForTask } from './tasks'

interface SendOptions {
  /** Of a message that may have arrived. */
  readonly id?: string
  readonly docContext?: DocContext | null
  readonly output?: unknown
  readonly modelOverride?: string
  /** It answers no question, though one may be open. */
  readonly skipPendingAnswer?: boolean
}

/** Takes a message that no composer holds. False: it did not go out. */
export type ChatSend = (
  text: string,
  attachments: readonly MessageAttachment[],
  options?: SendOptions,
) => unknown

/** An answer or another try, to the task that is shown. */
export function sendHere(...[text, attachments, options]: Parameters<ChatSend>): Promise<boolean> {
  // What was pressed goes with it.
  focusComposer()
  return sendInTask(text, attachments, options).catch((error: unknown) => {
    tellUnsent(error)
    return false
  })
}

export function stopHere(taskId: string): void {
  focusComposer()
  void stopTask({ taskId })
}

/** Puts the text of an earlier message into the composer, to be changed and sent again. */
export const editInComposer = (text: string): void => prefillComposer({ text })

/** The card of a question has tried to answer it. */
export function hearAnswer(
  { status }: { readonly status?: string },
  taskId: string,
  questionId: string,
): void {
  const t = sharedTranslator('app')
  if (status === 'not_found' || status === 'already_answered') {
    workOf(taskId).turn?.closedQuestions.add(questionId)
  } else if (status === 'error') notify({ type: 'danger', title: t('askUser.sendFailed') })
  else if (status === 'rejected') notify({ type: 'danger', title: t('askUser.notAccepted') })
  // What was pressed goes with the question.
  else focusComposer()
}

/** After a failure for want of allowance: only where the hosted service has its light model. */
export const isHouseModelOffered = (known: SettingsRecord): boolean =>
  known.recommendedModels?.[HOSTED_PROVIDER]?.includes(HOUSE_MODEL_ID) === true &&
  !isModelDisabled(known.modelEnabled, HOUSE_MODEL_ID)

/** Goes on with the light model, from this message on. */
export const switchToHouseModel =
  (taskId: string): ChatSend =>
  (text, attachments, options) => {
    pickForTask(taskId, { model: HOUSE_MODEL_ID })
    return sendHere(text, attachments, { ...options, modelOverride: HOUSE_MODEL_ID })
  }
