import { memo, useSyncExternalStore } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Composer, KEEP_TEXT, type ComposerSend } from '../../components/composer/Composer'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import { openQuestion } from '../../lib/turn/open-question'
import { stopHere } from '../../state/actions/chat'
import { pickForTask } from '../../state/actions/tasks'
import { sendInTask } from '../../state/send/follow-up'
import { composerPrefill } from '../../state/store/composer'
import { listedTasks, tasks } from '../../state/store/tasks'
import { inFlightIds, liveSteps, workOf } from '../../state/store/work'
import {
  useComposerConnectors,
  useComposerFiles,
  useComposerModels,
} from '../../components/composer/useComposer'

/** The text of a message that found no way stays to be sent again. */
const send: ComposerSend = async (text, _meta, options) =>
  (await sendInTask(text, null, options)) || KEEP_TEXT

const questionIn = (taskId: string): string | undefined =>
  openQuestion(liveSteps(workOf(taskId)))?.data.question_id

/** Writes to the open task. Frames of an answer do not redraw it. */
export const TaskComposer = memo(function TaskComposer({ taskId }: { readonly taskId: string }) {
  const t = useTexts('chat')
  const task = useStore(listedTasks).find(({ id }) => id === taskId)
  const models = useComposerModels(
    { model: task?.model || MODEL_ROUTER_ID, effort: task?.reasoningEffort ?? '' },
    ({ model = task?.model, effort = task?.reasoningEffort }) =>
      pickForTask(taskId, { model, reasoningEffort: effort }),
  )
  const connectors = useComposerConnectors(task?.disabledConnections ?? [], (disabledConnections) =>
    pickForTask(taskId, { disabledConnections }),
  )
  return (
    <Composer
      {...models}
      {...connectors}
      {...useComposerFiles(taskId)}
      conversationId={taskId}
      questionId={useSyncExternalStore(tasks.subscribe, () => questionIn(taskId))}
      placeholder={t('chatView.composer.replyPlaceholder')}
      hideMeta
      startsFocused
      onSend={send}
      streaming={useStore(inFlightIds).has(taskId)}
      onStop={() => stopHere(taskId)}
      prefill={useStore(composerPrefill)}
    />
  )
})
