import { memo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Composer } from '../../components/composer/Composer'
import { type ComposerSend, KEEP_TEXT } from '../../components/composer/composer-send'
import { sendInTask } from '../../state/send/follow-up'

/** The text of a message that found no way stays to be sent again. */
const send: ComposerSend = async (text, options) =>
  (await sendInTask(text, null, options)) || KEEP_TEXT

/** Writes to the open task. Frames of an answer do not redraw it. */
export const TaskComposer = memo(function TaskComposer({ taskId }: { readonly taskId: string }) {
  const t = useTexts('chat')
  return (
    <Composer
      taskId={taskId}
      startsFocused
      placeholder={t('chatView.composer.replyPlaceholder')}
      onSend={send}
    />
  )
})
