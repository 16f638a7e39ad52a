import { getComposerDraft, setComposerDraft } from '../../../lib/drafts/composer-drafts'
import type { QueuedMessage, TurnStep } from '../../lib/turn/types'
import { returnAttachments } from '../store/composer'
import { queueOf, removeFromQueue } from '../store/queue'
import type { TaskWork } from '../store/work'
import { pendingAskAnswer } from './questions'

/** Questions for which what waited has gone to the composer. */
const handledQuestions = new Set<string>()

/** The agent asks while messages wait for it: they go back to the composer as a ready answer. */
export function redirectQueuedAnswer({ id }: TaskWork, steps: readonly TurnStep[]): void {
  const pending = pendingAskAnswer(steps, queueOf(id), handledQuestions)
  if (!pending) return
  handledQuestions.add(pending.questionId)
  returnToComposer(id, pending.messages)
}

/** What waited is the person's again, to send, to change or to throw away. */
export function returnToComposer(taskId: string, messages: readonly QueuedMessage[]): void {
  if (messages.length === 0) return
  // It is never in neither of the two places.
  const [{ id } = {}, ...others] = messages
  const isWhole = others.length === 0
  addToDraft(taskId, messages.map(({ text }) => text).join('\n'), isWhole ? id : undefined)
  for (const message of messages) {
    returnAttachments(taskId, message.attachments)
    removeFromQueue(message.id)
  }
}

/** Below what is written there. With that, it is another message. */
export function addToDraft(composerKey: string, text: string, id?: string): void {
  const draft = getComposerDraft(composerKey)
  if (draft) setComposerDraft(composerKey, `${draft}\n${text}`)
  else setComposerDraft(composerKey, text, id)
}
