import { moveDraftAttachments } from '../../../lib/drafts/composer-attachments'
import {
  deleteComposerDraft,
  getComposerDraft,
  setComposerDraft,
} from '../../../lib/drafts/composer-drafts'
import { isTemporaryId } from '../../../lib/temporary-id'
import type { QueuedMessage, TurnStep } from '../../lib/turn/types'
import { prefillComposer, returnAttachments } from '../store/composer'
import { messageQueue, queueOf, removeFromQueue } from '../store/queue'
import { shownTask } from '../store/shown-conversation'
import { allWork, type TaskWork } from '../store/work'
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
  const text = takeBack(taskId, messages)
  if (shownTask()?.id === taskId) prefillComposer({ text, append: true })
  else addToDraft(taskId, text)
}

function takeBack(taskId: string, messages: readonly QueuedMessage[]): string {
  for (const { id, attachments } of messages) {
    removeFromQueue(taskId, id)
    returnAttachments(taskId, attachments)
  }
  return messages.map(({ text }) => text).join('\n')
}

function addToDraft(taskId: string, text: string): void {
  const draft = getComposerDraft(taskId)
  setComposerDraft(taskId, draft ? `${draft}\n${text}` : text)
}

/** What waits, or may not have reached the server, does not outlive the page. Drafts do. */
function keepUnsent(): void {
  for (const work of allWork()) {
    const { unconfirmedPrompt: prompt } = work
    if (!prompt) continue
    work.unconfirmedPrompt = null
    addToDraft(prompt.composerKey, prompt.text)
    returnAttachments(prompt.composerKey, prompt.attachments)
  }
  for (const [taskId, messages] of messageQueue.get())
    addToDraft(taskId, takeBack(taskId, messages))
  for (const { id } of allWork()) if (isTemporaryId(id)) keepForNewTask(id)
}

/** A task that the server never named is gone with the page, and a new one can take its text. */
function keepForNewTask(taskId: string): void {
  const text = getComposerDraft(taskId)
  if (text) addToDraft('new', text)
  deleteComposerDraft(taskId)
  moveDraftAttachments(taskId, 'new')
}

// Before the drafts are saved, which happens at the same event.
window.addEventListener('pagehide', keepUnsent, { capture: true })
