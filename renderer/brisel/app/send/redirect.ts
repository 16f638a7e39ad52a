import { getComposerDraft, setComposerDraft } from '../../../lib/composer-drafts'
import type { TurnStep } from '../../lib/turn/types'
import { composerPrefill, returnAttachments } from '../store/composer'
import { queueOf, removeFromQueue } from '../store/queue'
import { shownTask } from '../store/shown-conversation'
import type { TaskWork } from '../store/work'
import { pendingAskAnswer } from './questions'

/** Questions for which what waited has gone to the composer. */
const handledQuestions = new Set<string>()

/** The agent asks while messages wait for it: they go back to the composer as a ready answer. */
export function redirectQueuedAnswer({ id }: TaskWork, steps: readonly TurnStep[]): void {
  const pending = pendingAskAnswer(steps, queueOf(id), handledQuestions)
  if (!pending) return
  handledQuestions.add(pending.questionId)
  for (const message of pending.messages) {
    removeFromQueue(id, message.id)
    returnAttachments(id, message.attachments)
  }
  addToComposer(id, pending.messages.map(({ text }) => text).join('\n'))
}

function addToComposer(taskId: string, text: string): void {
  if (shownTask()?.id === taskId) {
    composerPrefill.set({ text, append: true, bump: Date.now() })
    return
  }
  const draft = getComposerDraft(taskId)
  setComposerDraft(taskId, draft ? `${draft}\n${text}` : text)
}
