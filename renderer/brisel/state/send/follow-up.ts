/** Sends a message in a task that exists, now or when its running turn has ended. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { streamMessage } from '../../api/turns'
import { trackAddonQueued } from '../../lib/analytics'
import { isDocsEnabled } from '../../lib/feature-flags'
import { connectFormContextText } from '../../lib/data-vault/reply'
import { isRunnableProject } from '../../lib/projects'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import { addonEligibility, holdsDocumentRequest } from '../../lib/turn/addons/offer'
import { appendThinkingRow, isPlaceholder } from '../../lib/turn/history'
import type { DisplayMessage, MessageAttachment, TaskRecord } from '../../lib/turn/types'
import { refreshSettledConversation } from '../data/history'
import { ensureGeneralProject } from '../data/projects'
import { getFormValuesSnapshot } from '../store/data-vault-forms'
import { reattachInFlightTurn, runTurn } from '../settle/turn-ends'
import { composerAttachments, dropAttachments, returnAttachments } from '../store/composer'
import { returnDocContext, takeDocContext } from '../store/doc-views'
import { notify } from '../store/toasts'
import { projectOfTask, projects } from '../store/projects'
import {
  enqueueMessage,
  firstRunnable,
  makeItemId,
  messageQueue,
  putBackInQueue,
  takeFromQueue,
} from '../store/queue'
import { forgetPrompts, holdPrompt, holdTaken, letGoOfPrompt } from '../store/sent-prompts'
import { canSend, isServerOnline } from '../store/server'
import { shownTask } from '../store/shown-conversation'
import { onTaskFree, taskFree } from '../store/task-free'
import { changeTask, findTask } from '../store/tasks'
import {
  addId,
  currentIdOf,
  hasLiveTurnHere,
  inFlightIds,
  isBusy,
  isTurnEnding,
  liveSteps,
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
import { keepUnsent, userRow } from './start-task'
import { tellUnsent } from './tell-unsent'

/** What became of a message. */
type Sent = 'sent' | 'waiting' | 'answered' | 'refused'

interface Message {
  readonly work: TaskWork
  readonly text: string
  readonly attachments: readonly MessageAttachment[]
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
  try {
    const sent = await send({ work, text, attachments: taken, options: { ...options, docContext } })
    if (sent === 'answered') keepUnsentFiles(work, attachments ?? [], taken.length)
    const takesFiles = sent === 'sent' || sent === 'waiting'
    if (takesFiles && attachments === null) dropAttachments(work.id, taken)
    if (sent === 'refused') returnDocContext(work.id, docContext)
    return sent !== 'refused'
  } catch (error) {
    returnDocContext(work.id, docContext)
    taskFree(work.id)
    throw error
  }
}

/** The text answered the agent's question, which takes no files. */
function keepUnsentFiles(work: TaskWork, given: readonly MessageAttachment[], count: number): void {
  if (count === 0) return
  returnAttachments(work.id, given)
  const title = sharedTranslator('app')('attachments.notSent', { count })
  notify({ type: 'warning', title })
}

async function send(message: Message): Promise<Sent> {
  const { work, text, options } = message
  const task = findTask(work.id)
  if (!task || isForeign(task)) return 'refused'
  if (!(await canSend())) {
    askForProvider(message)
    return 'refused'
  }
  // One after the other would fail: what waits is safe where it is.
  if (message.wasQueued && !isServerOnline.get()) return 'refused'
  if (!options.skipPendingAnswer && (await answersQuestion(work, text))) return 'answered'
  // While a lost turn is looked for, the server may still be at it: it would refuse the message, or never get it.
  if (isBusy(work) || work.isRecovering) {
    joinOrQueue(message)
    return 'waiting'
  }
  await startTurn(message)
  return 'sent'
}

/** Whether the task lies in a project of another member, who alone can run tasks there. */
function isForeign(task: TaskRecord): boolean {
  const project = projects
    .get()
    .find(({ id, name }) => (task.projectId ? id === task.projectId : name === task.projectName))
  return project !== undefined && !isRunnableProject(project)
}

function askForProvider({ work, text, wasQueued }: Message): void {
  const unsent = { role: 'user', content: text, attachments: [], _unsent: true } as const
  changeTask(work.id, (task) => ({
    ...task,
    status: 'idle',
    updatedAt: Date.now(),
    messages: [...task.messages, ...(wasQueued ? [] : [unsent]), { role: 'provider_required' }],
  }))
}

async function answersQuestion(work: TaskWork, text: string): Promise<boolean> {
  const closed = work.turn?.closedQuestions
  const steps = liveSteps(work).filter(
    (step) => step.badge !== 'AskUser' || !closed?.has(step.data.question_id),
  )
  const route = await routeAskUserAnswer(steps, work.id, text)
  if (route.action === 'refused') throw new Error(route.message)
  if (route.action === 'send' && route.closedQuestion) closed?.add(route.closedQuestion)
  if (route.action !== 'consumed') return false
  holdTaken(work, text)
  return true
}

/** A turn runs: the message joins it where it can, and waits for its end otherwise. */
function joinOrQueue({ work, text, attachments, options }: Message): void {
  const { output, docContext, targetTask, skipPendingAnswer } = options
  const disabledConnections = mutedFor(work, options)
  const isAboutDocument = isDocsEnabled() && holdsDocumentRequest({ output, docContext })
  let queuedReason: string | undefined
  if (!targetTask && !skipPendingAnswer && !isAboutDocument && hasLiveTurnHere(work)) {
    const eligible = addonEligibility({
      conversationId: work.id,
      text,
      attachments,
      hasLiveStream: work.turn !== null,
      isTurnEnding: isTurnEnding(work),
    })
    if (eligible.ok) {
      void offerAddon(work.id, text, disabledConnections)
      return
    }
    queuedReason = eligible.reason
    trackAddonQueued(queuedReason)
  }
  const id = enqueueMessage(work.id, {
    text,
    attachments,
    disabledConnections,
    ...(queuedReason && { queuedReason }),
    ...(output !== undefined && { output }),
    ...(docContext && { docContext }),
  })
  options.onQueued?.(id)
}

const mutedFor = (work: TaskWork, { disabledConnections }: FollowUpOptions) =>
  disabledConnections ?? findTask(work.id)?.disabledConnections ?? []

// --- Starting a turn ------------------------------------------------------------------------

async function startTurn(message: Message): Promise<void> {
  const { work, text, attachments, options } = message
  work.isSending = true
  holdPrompt(work, text, attachments)
  const { generation } = work
  addId(inFlightIds, work.id)
  try {
    const place = await placeFor(work, attachments)
    const sent = await splitAttachmentsForSend(place.projectName, work.id, attachments)
    const prompt = userRow(text, sent.merged, options)
    // Stopped while its files were on their way: another message may be on its own by now.
    if (work.stopping) work.isSending = false
    if (!work.isSending || work.generation !== generation) {
      keepUnsent(work.id, prompt)
      return
    }
    changeTask(work.id, (task) => ({
      ...task,
      status: 'active',
      updatedAt: Date.now(),
      attachments: [...(task.attachments ?? []), ...sent.merged],
      messages: appendThinkingRow([...task.messages, prompt]),
    }))
    const task = findTask(work.id)
    const input = withContext(
      text,
      sent.context,
      connectFormContextText(getFormValuesSnapshot(work.id)),
      takePageProblems(work.id),
    )
    runTurn(
      work,
      (callbacks) =>
        streamMessage(work.id, input, {
          ...callbacks,
          ...place,
          ...picksFor(task, options),
          attachmentIds: sent.attachmentIds,
          disabledConnections: mutedFor(work, options),
          browserOff: task?.browserOff,
          output: options.output,
          docContext: options.docContext,
        }),
      () => void waitForOther({ ...message, attachments: sent.merged }, prompt),
    )
  } catch (error) {
    work.isSending = false
    // Whoever sent it still has it.
    letGoOfPrompt(work)
    removeId(inFlightIds, work.id)
    throw messageOf(error) ? error : new Error(sharedTranslator('app')('attachments.sendFailed'))
  }
}

/** Another screen's message was faster: this one waits for the end of its turn, as it would here. */
async function waitForOther(message: Message, prompt: DisplayMessage): Promise<void> {
  const { work, text, attachments, options } = message
  const { output, docContext } = options
  const disabledConnections = mutedFor(work, options)
  changeTask(work.id, (task) => ({
    ...task,
    messages: task.messages.filter((row) => row !== prompt && !isPlaceholder(row)),
  }))
  const id = makeItemId()
  putBackInQueue(work.id, { id, text, attachments, disabledConnections, output, docContext })
  letGoOfPrompt(work)
  // Its own message is in the history alone.
  await refreshSettledConversation(work.id)
  if (await reattachInFlightTurn(work.id)) return
  removeId(inFlightIds, work.id)
  taskFree(work.id)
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
function picksFor(task: TaskRecord | undefined, options: FollowUpOptions) {
  const { modelOverride, effortOverride } = options
  const resetPicks = [
    ...(!modelOverride && task?.model === MODEL_ROUTER_ID ? ['model'] : []),
    ...(effortOverride === undefined && task?.reasoningEffort === '' ? ['reasoning_effort'] : []),
  ]
  return {
    model: modelOverride ?? task?.model ?? null,
    reasoningEffort: (effortOverride ?? task?.reasoningEffort) || null,
    resetPicks,
  }
}

// --- The queue ------------------------------------------------------------------------------

const draining = new Set<TaskWork>()

const canTakeNext = (work: TaskWork): boolean =>
  !isBusy(work) && !work.isRecovering && !draining.has(work)

/** Sends the next message that waited, in the preferred task if there is one. */
function drainNextQueuedMessage(preferred: string | null): void {
  const ids = [...(preferred ? [currentIdOf(preferred)] : []), ...messageQueue.get().keys()]
  const id = ids.find((one) => firstRunnable(one) && canTakeNext(workOf(one)))
  const item = id === undefined ? undefined : firstRunnable(id)
  const task = findTask(id)
  if (!task || !item || item.addonPending) return
  const work = workOf(task.id)
  const { text, attachments, disabledConnections, output, docContext } = item
  const options = { targetTask: task, disabledConnections, output, docContext }
  holdPrompt(work, text, attachments)
  takeFromQueue(task.id, item)
  draining.add(work)
  void send({ work, text, attachments, options, wasQueued: true })
    .catch((error: unknown): Sent => {
      tellUnsent(error)
      return 'refused'
    })
    .then((sent) => {
      draining.delete(work)
      if (sent !== 'refused') return
      // It stays for the person to send again, with its files.
      putBackInQueue(work.id, { ...item, paused: true, unconfirmed: true })
      forgetPrompts(work, text)
      settleWaiters(work, { ok: false, error: 'not sent' })
    })
}

/** Sends what waits as soon as it can go. Gives back how to end it. */
export const watchQueue = (): (() => void) => onTaskFree(drainNextQueuedMessage)
