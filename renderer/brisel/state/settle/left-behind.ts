/**
 * What the person sent is stored until the server has it, or what waits has been sent. When the page goes
 * before that, in whatever way, the next one puts it back into the composers.
 */
import {
  clearDraftAttachments,
  moveDraftAttachments,
  saveDraftAttachments,
  setDraftAttachments,
} from '../../../lib/drafts/composer-attachments'
import {
  deleteComposerDraft,
  draftIdOf,
  getComposerDraft,
  saveComposerDrafts,
} from '../../../lib/drafts/composer-drafts'
import {
  adoptUnsentMessages,
  keepUnsentMessages,
  type UnsentMessage,
} from '../../../lib/drafts/unsent-messages'
import { pause } from '../../../lib/pause'
import { isTemporaryId } from '../../../lib/temporary-id'
import { fetchSessionResult, fetchSessions } from '../../api/conversations'
import { fetchInFlightStatus } from '../../api/turns'
import { isUploaded } from '../../lib/turn/attachments'
import { isSince, keysIn, withOwnKeys } from '../../lib/turn/arrival'
import type { DisplayMessage } from '../../lib/turn/types'
import { composerAttachments, dropAttachments } from '../store/composer'
import { isOptimisticConversationId } from '../store/held-ids'
import {
  enqueueMessage,
  leaving,
  makeMessage,
  outgoing,
  type OutgoingMessage,
} from '../store/queue'
import { addToDraft } from './redirect'

const filesOf = (id: string): string => `unsent:${id}`

const unsentFrom = ({ id, taskId, text, state, sentAt }: OutgoingMessage): UnsentMessage => ({
  id,
  taskId,
  text,
  sentAt: sentAt ?? null,
  isTaken: state === 'taken' || state === 'answer',
  isAnswer: state === 'answer',
  isNew: isOptimisticConversationId(taskId),
})

/** Begins when the App mounts. Gives back how to end it. */
export function watchUnsent(): () => void {
  let held: readonly string[] = []
  const keep = () => {
    const messages = outgoing.get()
    keepUnsentMessages(messages.map(unsentFrom))
    for (const { id, attachments } of messages) {
      setDraftAttachments(
        filesOf(id),
        attachments.map((one) => ({ ...one })),
      )
    }
    const ids = messages.map(({ id }) => id)
    for (const id of held) if (!ids.includes(id)) clearDraftAttachments(filesOf(id))
    saveDraftAttachments()
    held = ids
  }
  adoptUnsentMessages(putBack)
  return outgoing.subscribe(keep)
}

async function putBack(messages: readonly UnsentMessage[]): Promise<void> {
  for (const message of messages) {
    const { id, taskId, text } = message
    const key = await homeOf(message)
    if (key === null) {
      clearDraftAttachments(filesOf(id))
      // The page may have gone before it forgot what it had sent.
      const composer = isTemporaryId(taskId) ? 'new' : taskId
      if (isDraft(composer, message)) deleteComposerDraft(composer)
      continue
    }
    if (!holdsText(getComposerDraft(key), text)) addToDraft(key, text, id)
    moveDraftAttachments(filesOf(id), key)
    if (key !== taskId) moveToNewTask(taskId)
  }
  // Only then is the other copy forgotten.
  saveComposerDrafts()
  saveDraftAttachments()
}

/** Earlier versions gave a draft no name. */
function isDraft(composer: string, { id, text }: UnsentMessage): boolean {
  const draftId = draftIdOf(composer)
  return draftId ? draftId === id : getComposerDraft(composer).trim() === text
}

/** The page may have gone after the text was stored elsewhere, and before it was forgotten here. */
const holdsText = (draft: string, text: string): boolean => `\n${draft}\n`.includes(`\n${text}\n`)

/** What was being written in a task that is gone goes into the field of a new one. */
export function moveToNewTask(taskId: string): void {
  const text = getComposerDraft(taskId)
  if (text) addToDraft('new', text, draftIdOf(taskId))
  deleteComposerDraft(taskId)
  // What the server held for the task is gone with it.
  dropAttachments(taskId, composerAttachments(taskId).filter(isUploaded))
  moveDraftAttachments(taskId, 'new')
}

// --- What the server has after all ----------------------------------------------------------

/** The composer that takes a message back. Null for one that the server has after all. */
async function homeOf(message: UnsentMessage): Promise<string | null> {
  const { id, taskId, text, sentAt, isTaken, isAnswer, isNew } = message
  // A task that the server never named is gone with its page, and a new one can take its text.
  const isUnnamed = isTemporaryId(taskId)
  if (sentAt === null && !isNew) return isUnnamed ? 'new' : taskId
  if (isTaken && (await fetchInFlightStatus(taskId)).in_flight) {
    // The turn that has it may still give it back.
    const taken = { ...makeMessage(text, [], { id }), ...leaving('taken') }
    if (!isAnswer) enqueueMessage(taskId, taken)
    return null
  }
  const own = await messagesOf(isUnnamed ? id : taskId)
  const others = isUnnamed && !own ? await messagesSince(sentAt) : []
  const history = withOwnKeys([...(own ?? []), ...others], [{ ...message, sentAt: sentAt ?? 0 }])
  if (keysIn(history).has(id)) return null
  return isUnnamed || (isNew && !own) ? 'new' : taskId
}

/** Servers that keep no names of messages gave such a task one of their own. */
async function messagesSince(sentAt: number | null): Promise<readonly DisplayMessage[]> {
  const list = await fetchSessions()
  const begun = Array.isArray(list) ? list.filter((task) => isSince(task.createdAt, sentAt)) : []
  return (await Promise.all(begun.map(({ id }) => messagesOf(id)))).flatMap((found) => found ?? [])
}

const MOST_TRIES = 10
const TRY_AGAIN_MS = 1000

/** A server that is only starting, or a page that goes, has not said that the message is missing. */
async function messagesOf(id: string): Promise<readonly DisplayMessage[] | null> {
  for (let tries = 0; tries < MOST_TRIES; tries += 1) {
    const result = await fetchSessionResult(id)
    if (result.status !== 'unavailable') return result.status === 'ok' ? result.task.messages : null
    await pause(TRY_AGAIN_MS)
  }
  return null
}
