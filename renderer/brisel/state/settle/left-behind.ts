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
  getComposerDraft,
  saveComposerDrafts,
} from '../../../lib/drafts/composer-drafts'
import {
  adoptUnsentMessages,
  keepUnsentMessages,
  type UnsentMessage,
} from '../../../lib/drafts/unsent-messages'
import { endAll } from '../../../lib/end-all'
import { pause } from '../../../lib/pause'
import { isTemporaryId } from '../../../lib/temporary-id'
import { fetchSessionResult } from '../../api/conversations'
import { fetchInFlightStatus } from '../../api/turns'
import { isUploaded } from '../../lib/turn/attachments'
import { messageTime } from '../../lib/turn/message-rules'
import { parseTime } from '../../lib/turn/parse-time'
import type { DisplayMessage, MessageAttachment } from '../../lib/turn/types'
import { composerAttachments, dropAttachments } from '../store/composer'
import { messageQueue } from '../store/queue'
import { sentPrompts } from '../store/sent-prompts'
import { tasks, tasksStatus } from '../store/tasks'
import { addToDraft } from './redirect'

type Held = UnsentMessage & { readonly attachments: readonly MessageAttachment[] }

const filesOf = (id: string): string => `unsent:${id}`

const unsentMessages = (): readonly Held[] => [
  ...sentPrompts.get().map(({ work, ...prompt }) => ({ ...prompt, taskId: work.id })),
  ...[...messageQueue.get()].flatMap(([taskId, queue]) =>
    queue.map(({ id, text, attachments }) => ({ id, taskId, text, attachments, sentAt: null })),
  ),
]

/** Begins when the App mounts. Gives back how to end it. */
export function watchUnsent(): () => void {
  let held: readonly Held[] = []
  const keep = () => {
    const next = unsentMessages()
    keepUnsentMessages(
      next.map(({ id, taskId, text, sentAt, isTaken }) => ({ id, taskId, text, sentAt, isTaken })),
    )
    for (const { id, attachments } of next) {
      setDraftAttachments(
        filesOf(id),
        attachments.map((one) => ({ ...one })),
      )
    }
    for (const { id } of held) {
      if (!next.some((message) => message.id === id)) clearDraftAttachments(filesOf(id))
    }
    saveDraftAttachments()
    held = next
  }
  adoptUnsentMessages(putBack)
  return endAll([sentPrompts.subscribe(keep), messageQueue.subscribe(keep)])
}

async function putBack(messages: readonly UnsentMessage[]): Promise<void> {
  for (const message of messages) {
    const { id, taskId, text } = message
    // A task that the server never named is gone with its page, and a new one can take its text.
    const key = isTemporaryId(taskId) ? 'new' : taskId
    if (await isDelivered(message)) {
      clearDraftAttachments(filesOf(id))
      // The page may have gone before it forgot what it had sent.
      if (getComposerDraft(key).trim() === text) deleteComposerDraft(key)
      continue
    }
    if (!holdsText(getComposerDraft(key), text)) addToDraft(key, text)
    moveDraftAttachments(filesOf(id), key)
    if (key !== taskId) moveToNewTask(taskId)
  }
  // Only then is the other copy forgotten.
  saveComposerDrafts()
  saveDraftAttachments()
}

/** The page may have gone after the text was stored elsewhere, and before it was forgotten here. */
const holdsText = (draft: string, text: string): boolean => `\n${draft}\n`.includes(`\n${text}\n`)

/** What was being written in a task that is gone goes into the field of a new one. */
export function moveToNewTask(taskId: string): void {
  const text = getComposerDraft(taskId)
  if (text) addToDraft('new', text)
  deleteComposerDraft(taskId)
  // What the server held for the task is gone with it.
  dropAttachments(taskId, composerAttachments(taskId).filter(isUploaded))
  moveDraftAttachments(taskId, 'new')
}

// --- What the server has after all ----------------------------------------------------------

const LISTED_WITHIN_MS = 10_000
/** Of one machine's clock, as the server rounds it. */
const CLOCK_STEP_MS = 2000

async function isDelivered({ taskId, text, sentAt, isTaken }: UnsentMessage): Promise<boolean> {
  if (sentAt === null) return false
  if (isTaken && (await fetchInFlightStatus(taskId)).in_flight) return true
  const isIt = (message: DisplayMessage): boolean =>
    message.role === 'user' &&
    message.content?.trim() === text &&
    (parseTime(messageTime(message)) ?? 0) > sentAt - CLOCK_STEP_MS
  const isIn = async (id: string): Promise<boolean> => (await messagesOf(id)).some(isIt)
  if (!isTemporaryId(taskId)) return isIn(taskId)
  await untilListed()
  const begun = tasks
    .get()
    .filter(({ createdAt }) => (parseTime(createdAt) ?? 0) > sentAt - CLOCK_STEP_MS)
  return (await Promise.all(begun.map(({ id }) => isIn(id)))).includes(true)
}

const MOST_TRIES = 10
const TRY_AGAIN_MS = 1000

/** A server that is only starting, or a page that goes, has not said that the message is missing. */
async function messagesOf(id: string): Promise<readonly DisplayMessage[]> {
  for (let tries = 0; tries < MOST_TRIES; tries += 1) {
    const result = await fetchSessionResult(id)
    if (result.status === 'ok') return result.task.messages
    if (result.status === 'not_found') return []
    await pause(TRY_AGAIN_MS)
  }
  return []
}

function untilListed(): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (tasksStatus.get() === 'loading') return
      end()
      clearTimeout(timer)
      resolve()
    }
    const timer = setTimeout(() => {
      end()
      resolve()
    }, LISTED_WITHIN_MS)
    const end = tasksStatus.subscribe(look)
    look()
  })
}
