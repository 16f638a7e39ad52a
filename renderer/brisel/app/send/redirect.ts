import type { MessageAttachment, TurnStep } from '../../lib/turn/types'
import { returnAttachments } from '../store/composer'
import { queueOf, removeFromQueue, setRedirect } from '../store/queue'
import type { TaskWork } from '../store/work'
import { pendingAskAnswer } from './questions'

/** Questions for which what waited has gone to the composer. */
const handledQuestions = new Set<string>()
let bump = 0

/** The agent asks while messages wait for it: they go to the composer as a ready answer. */
export function redirectQueuedAnswer(work: TaskWork, steps: readonly TurnStep[]): void {
  const pending = pendingAskAnswer(steps, queueOf(work.id), handledQuestions)
  if (!pending) return
  handledQuestions.add(pending.questionId)
  for (const { id } of pending.messages) removeFromQueue(work.id, id)
  const attachments = pending.messages.flatMap((message) => message.attachments)
  bump += 1
  setRedirect(work.id, {
    text: pending.messages.map(({ text }) => text).join('\n'),
    attachments: attachments.filter(
      ({ id }, index) => attachments.findIndex((one) => one.id === id) === index,
    ),
    bump,
  })
}

/** The composer has taken the text over. */
export function consumeRedirect(taskId: string, attachments: readonly MessageAttachment[]): void {
  returnAttachments(taskId, attachments)
  setRedirect(taskId, null)
}
