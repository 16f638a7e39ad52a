/** What the chat of the shown task can do. */
import { sharedTranslator } from '../../../lib/i18n'
import { HOUSE_MODEL_ID } from '../../lib/models/model-names'
import { isModelDisabled } from '../../lib/models/model-options'
import type { SettingsRecord } from '../../lib/settings/settings-model'
import type { ChatHandlers } from '../chat-props'
import { loadEarlierMessages } from '../data/history'
import { saveSettings } from '../data/settings'
import { handleAddQueuedToTask, handleMoveAddonToQueue, handleResendQueued } from '../send/addons'
import { sendInTask } from '../send/follow-up'
import { handleDeleteTask } from '../settle/delete-task'
import { requestDeleteTurn } from '../settle/delete-turn'
import { stopTask } from '../settle/stop'
import { composerPrefill, focusComposer } from '../store/composer'
import { notify } from '../store/notices'
import { removeFromQueue } from '../store/queue'
import { shownTask } from '../store/shown-conversation'
import { workOf } from '../store/work'
import { pickForTask, pinTask, renameTask, unpinTask } from './tasks'

const here = (): string => shownTask()?.id ?? ''

/** The card of a question has tried to answer it. */
function hearAnswer(status: string | undefined, taskId: string, questionId: string): void {
  const t = sharedTranslator('app')
  if (status === 'not_found' || status === 'already_answered') {
    workOf(taskId).turn?.closedQuestions.add(questionId)
  } else if (status === 'error') notify({ type: 'danger', title: t('askUser.sendFailed') })
  else if (status === 'rejected') notify({ type: 'danger', title: t('askUser.notAccepted') })
  // What was pressed goes with the question.
  else focusComposer()
}

/** For what is sent without a composer, which would say it. */
function tellFailure(error: Error): false {
  notify({ type: 'danger', title: error.message })
  return false
}

export const chatHandlers = {
  onSend: (text, attachments, options) => {
    // An answer or another try: what was pressed goes with it.
    focusComposer()
    return sendInTask(text, attachments, options).catch(tellFailure)
  },
  onStop: () => {
    focusComposer()
    void stopTask({ taskId: here() })
  },
  onPrefillComposer: (text, { append }) => composerPrefill.set({ text, append, bump: Date.now() }),
  onLoadEarlierMessages: ({ auto } = {}) => void loadEarlierMessages(here(), auto),
  onDeleteTurn: (target) =>
    void requestDeleteTurn(here(), typeof target === 'string' ? target : target.localRow),
  onQuestionAnswered: ({ status }, taskId, questionId) => hearAnswer(status, taskId, questionId),
  onPinTask: (task) => void pinTask(task),
  onUnpinTask: (id) => void unpinTask(id),
  onRenameTask: (id, title) => void renameTask(id, title),
  onDeleteTask: (id) => void handleDeleteTask(id),
  onRemoveFromQueue: (itemId) => removeFromQueue(here(), itemId),
  onAddQueuedToTask: (itemId) => void handleAddQueuedToTask(here(), itemId),
  onResendQueued: (itemId) => handleResendQueued(here(), itemId),
  onMoveAddonToQueue: (addonId, text) => void handleMoveAddonToQueue(here(), addonId, text),
  onSaveAskToApprove: (browserApproveSteps) => saveSettings({ browserApproveSteps }),
} satisfies ChatHandlers

/** After a failure for want of allowance: only where the hosted service has its light model. */
export function houseModelHandlers(
  known: SettingsRecord,
): Pick<ChatHandlers, 'onSwitchToRuvAndResend'> {
  const isOffered = known.recommendedModels?.['quorl-cloud']?.includes(HOUSE_MODEL_ID)
  if (!isOffered || isModelDisabled(known.modelEnabled, HOUSE_MODEL_ID)) return {}
  return {
    onSwitchToRuvAndResend(text, attachments, options) {
      pickForTask(here(), { model: HOUSE_MODEL_ID })
      return sendInTask(text, attachments, { ...options, modelOverride: HOUSE_MODEL_ID })
    },
  }
}
