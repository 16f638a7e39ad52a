import { memo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Composer } from '../../components/composer/Composer'
import { type ComposerSend, KEEP_TEXT } from '../../components/composer/composer-send'
import { sendInTask } from '../../state/send/follow-up'
import { shownTask } from '../../state/store/shown-conversation'
import { findTask } from '../../state/store/tasks'
import { currentIdOf } from '../../state/store/work'

/**
 * The text of a message that found no way stays to be sent again. Whoever pressed Enter may look at another
 * task by the time that it can leave.
 */
const sendIn =
  (taskId: string): ComposerSend =>
  async (text, options) => {
    const task = findTask(currentIdOf(taskId))
    if (!task) return KEEP_TEXT
    const targetTask = task === shownTask() ? undefined : task
    return (await sendInTask(text, null, { ...options, targetTask })) || KEEP_TEXT
  }

/** Writes to the open task. Frames of an answer do not redraw it. */
export const TaskComposer = memo(function TaskComposer({ taskId }: { readonly taskId: string }) {
  const t = useTexts('chat')
  return (
    <Composer
      taskId={taskId}
      startsFocused
      placeholder={t('chatView.composer.replyPlaceholder')}
      onSend={sendIn(taskId)}
    />
  )
})
