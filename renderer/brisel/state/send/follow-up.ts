/** Sends a message in a task that exists, now or when its running turn has ended. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { trackAddonQueued } from '../../lib/analytics'
import { isDocsEnabled } from '../../lib/feature-flags'
import { connectFormContextText } from '../../lib/data-vault/reply'
import { isRunnableProject } from '../../lib/projects'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import { addonEligibility, holdsDocumentRequest } from '../../lib/turn/addons/offer'
import type { MessageAttachment, QueuedMessage, TaskRecord } from '../../lib/turn/types'
import { ensureGeneralProject } from '../data/projects'
import { getFormValuesSnapshot } from '../store/data-vault-forms'
import { recoverDroppedTurn } from '../settle/turn-ends'
import {
  composerAttachments,
  composerMessageId,
  dropAttachments,
  returnAttachments,
} from '../store/composer'
import { returnDocContext, takeDocContext } from '../store/doc-views'
import { notify } from '../store/toasts'
import { projectOfTask, projects } from '../store/projects'
import {
  enqueueMessage,
  firstRunnable,
  leaving,
  makeMessage,
  outgoing,
  outgoingOf,
  removeFromQueue,
  updateQueueItem,
} from '../store/queue'
import { canSend, isServerOnline } from '../store/server'
import { shownTask } from '../store/shown-conversation'
import { onTaskFree, taskFree } from '../store/task-free'
import { renameTask, serverIdOf } from '../store/task-id'
import { dropUnsentRow, findTask } from '../store/tasks'
import {
  addId,
  currentIdOf,
  hasLiveTurnHere,
  inFlightIds,
  isTurnEnding,
  keepBack,
  liveSteps,
  mustWait,
  nameOnServer,
  removeId,
  settleWaiters,
  workOf,
  type TaskWork,
} from '../store/work'
import { offerAddon } from '../settle/addons'
import { takePageProblems } from '../store/page-problems'
import { splitAttachmentsForSend, withContext } from './attachments'
import type { FollowUpOptions } from './options'
import { routeAskUserAnswer } from '../settle/questions'
import { NEEDS_PROVIDER, beginTurn, showUnsent, userRow } from './start-task'
import { tellUnsent } from './tell-unsent'

/** What became of a message. One that waits for the end of a turn is sent, too. */
type Sent = 'sent' | 'answered' | 'refused'

interface Message {
  readonly work: TaskWork
  readonly item: QueuedMessage
  readonly options: FollowUpOptions
  /** It comes from the queue, which keeps it when it cannot be sent. */
  readonly wasQueued?: boolean
}

/**
 * @param attachments null takes those of the task's composer, and clears them once they are on the way
 * @returns whether the message has gone anywhere: to the agent, as the answer that it waits for, or
 * into the queue
 * @throws an error whose message is fit to show
 */
export async function sendInTask(
  text: string,
  attachments: readonly MessageAttachment[] | null,
  options: FollowUpOptions = {},
): Promise<boolean> {
  const target = options.targetTask ?? shownTask()
  if (!target) return false
  const work = workOf(target.id)
  const taken = attachments ?? composerAttachments(work.id)
  const { docContext = takeDocContext(work.id) } = options
  const disabledConnections = findTask(work.id)?.disabledConnections
  const id = options.id ?? (attachments ? undefined : composerMessageId(work.id, text))
  const item = makeMessage(text, taken, { ...options, id, disabledConnections, docContext })
  try {
    const sent = await send({ work, item, options })
    if (sent === 'sent' && attachments === null) dropAttachments(work.id, taken)
    if (sent === 'refused') returnDocContext(work.id, docContext)
    return sent !== 'refused'
  } catch (error) {
    // Whoever sent it still has it.
    removeFromQueue(item.id)
    returnDocContext(work.id, docContext)
    taskFree(work.id)
    throw error
  }
}

async function send(message: Message): Promise<Sent> {
  const { work, item, options } = message
  const task = findTask(work.id)
  if (!task || isForeign(task)) return 'refused'
  if (!(await canSend())) {
    showUnsent(work.id, message.wasQueued ? null : userRow(item), NEEDS_PROVIDER)
    return 'refused'
  }
  // One after the other would fail: what waits is safe where it is.
  if (message.wasQueued && !isServerOnline.get()) return 'refused'
  if (!options.skipPendingAnswer && (await answersQuestion(message))) return 'answered'
  if (work.sending !== item && mustWait(work)) joinOrQueue(message)
  else await startTurn(message)
  return 'sent'
}

/** Whether the task lies in a project of another member, who alone can run tasks there. */
function isForeign(task: TaskRecord): boolean {
  const project = projects
    .get()
    .find(({ id, name }) => (task.projectId ? id === task.projectId : name === task.projectName))
  return project !== undefined && !isRunnableProject(project)
}

async function answersQuestion({ work, item }: Message): Promise<boolean> {
  const closed = work.turn?.closedQuestions
  const steps = liveSteps(work).filter(
    (step) => step.badge !== 'AskUser' || !closed?.has(step.data.question_id),
  )
  const route = await routeAskUserAnswer(steps, work.id, item.text)
  if (route.action === 'refused') throw new Error(route.message)
  if (route.action === 'send' && route.closedQuestion) closed?.add(route.closedQuestion)
  if (route.action !== 'consumed') return false
  enqueueMessage(work.id, { ...item, attachments: [], ...leaving('answer') })
  const { length: count } = item.attachments
  if (count === 0) return true
  // An answer takes no files.
  returnAttachments(work.id, item.attachments)
  notify({ type: 'warning', title: sharedTranslator('app')('attachments.notSent', { count }) })
  return true
}

/** A turn runs: the message joins it where it can, and waits for its end otherwise. */
function joinOrQueue({ work, item, options }: Message): void {
  dropUnsentRow(work.id, item.id)
  const { text, attachments } = item
  const isRepeated = outgoingOf(work.id).some(({ id }) => id === item.id)
  const isAboutDocument = isDocsEnabled() && holdsDocumentRequest(item)
  const isFree = !options.targetTask && !options.skipPendingAnswer && !isRepeated
  if (!isFree || isAboutDocument || !hasLiveTurnHere(work)) return enqueueMessage(work.id, item)
  const eligible = addonEligibility({
    conversationId: work.id,
    text,
    attachments,
    hasLiveStream: work.turn !== null,
    isTurnEnding: isTurnEnding(work),
  })
  if (eligible.ok) return void offerAddon(work.id, item)
  trackAddonQueued(eligible.reason)
  enqueueMessage(work.id, { ...item, queuedReason: eligible.reason })
}

// --- Starting a turn ------------------------------------------------------------------------

async function startTurn({ work, item, options }: Message): Promise<void> {
  const { attachments } = item
  work.sending = item
  enqueueMessage(work.id, { ...item, ...leaving('sent') })
  addId(inFlightIds, work.id)
  try {
    const place = await placeFor(work, attachments)
    const sent = await splitAttachmentsForSend(place.projectName, work.id, attachments)
    updateQueueItem(item.id, { attachments: sent.merged })
    // Whatever became of its first message, the next ones go to the same task.
    if (!work.idOnServer) nameOnServer(work, item.id)
    renameTask(work, serverIdOf(work))
    const form = connectFormContextText(getFormValuesSnapshot(work.id))
    const context = withContext(form, sent.context, takePageProblems(work.id)).trim()
    const picks = picksFor(findTask(work.id), options.modelOverride)
    beginTurn(work, item, { ...sent, context, options: { ...place, ...picks } })
  } catch (error) {
    keepBack(work, item)
    removeId(inFlightIds, work.id)
    throw messageOf(error) ? error : new Error(sharedTranslator('app')('attachments.sendFailed'))
  }
}

/** The project that the task names, completed by what the list knows of it. */
async function placeFor(work: TaskWork, attachments: readonly MessageAttachment[]) {
  const task = findTask(work.id)
  const known = task && projectOfTask(task)
  const projectName = task?.projectName ?? known?.name
  const needsPlace = !projectName && attachments.some(({ pendingFile }) => pendingFile)
  const project = needsPlace ? await ensureGeneralProject() : known
  return {
    projectName: projectName ?? project?.name ?? null,
    projectId: task?.projectId ?? project?.id ?? null,
  }
}

/** The server keeps a task's picks: going back to "let it choose" has to be said. */
function picksFor(task: TaskRecord | undefined, wanted?: string) {
  const { model = null, reasoningEffort } = task ?? {}
  const resetPicks = [
    ...(!wanted && model === MODEL_ROUTER_ID ? ['model'] : []),
    ...(reasoningEffort === '' ? ['reasoning_effort'] : []),
  ]
  return { model: wanted ?? model, reasoningEffort: reasoningEffort || null, resetPicks }
}

// --- The queue ------------------------------------------------------------------------------

const canTakeNext = (work: TaskWork): boolean =>
  firstRunnable(work.id)?.state === 'waiting' && !mustWait(work)

/** Sends the next message that waited, in the preferred task if there is one. */
function drainNextQueuedMessage(preferred: string | null): void {
  if (preferred) void recoverDroppedTurn(workOf(preferred))
  const waiting = outgoing.get().map((message) => message.taskId)
  const ids = preferred ? [currentIdOf(preferred), ...waiting] : waiting
  const taskId = ids.find((one) => canTakeNext(workOf(one)))
  const item = taskId === undefined ? undefined : firstRunnable(taskId)
  const task = findTask(taskId)
  if (!task || !item) return
  const work = workOf(task.id)
  updateQueueItem(item.id, { state: 'sent' })
  work.sending = item
  void send({ work, item, options: { targetTask: task }, wasQueued: true })
    .catch((error: unknown): Sent => {
      tellUnsent(error)
      return 'refused'
    })
    .then((sent) => {
      if (sent !== 'refused') return
      keepBack(work, item)
      // It stays for the person to send again, with its files.
      updateQueueItem(item.id, { state: 'unconfirmed' })
      settleWaiters(work, { ok: false, error: 'not sent' })
    })
}

/** Sends what waits as soon as it can go. Gives back how to end it. */
export const watchQueue = (): (() => void) => onTaskFree(drainNextQueuedMessage)
