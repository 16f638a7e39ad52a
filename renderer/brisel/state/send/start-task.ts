/** Starts a task with its first message. */
import { cut } from '../../../lib/cut'
import { sharedTranslator } from '../../../lib/i18n'
import { makeTemporaryId } from '../../../lib/temporary-id'
import { allocateConversationId } from '../../api/conversations'
import { streamMessage, type TurnCallbacks, type TurnOptions } from '../../api/turns'
import { nextPaint } from '../../../lib/page/frame-scheduler'
import {
  trackAgentSessionStarted,
  trackFirstQuery,
  trackNewTaskMessageSent,
  withStartVia,
} from '../../lib/analytics'
import { normalizeDisabledConnections } from '../../lib/disabled-connections'
import { isRunnableProject, type ProjectRecord } from '../../lib/projects'
import { classifyStartKind } from '../../lib/task-modes/start-kinds'
import { appendThinkingRow } from '../../lib/turn/history'
import { withPrompt } from '../../lib/turn/message-rules'
import type {
  DisplayMessage,
  MessageAttachment,
  QueuedMessage,
  TaskRecord,
} from '../../lib/turn/types'
import { ensureGeneralProject } from '../data/projects'
import { runTurn } from '../settle/turn-ends'
import { besidePage } from '../store/beside-page'
import {
  composerAttachments,
  composerKey,
  composerMessageId,
  dropAttachments,
  newTaskPicks,
} from '../store/composer'
import { holdConversationId } from '../store/held-ids'
import { enqueueMessage, leaving, makeMessage } from '../store/queue'
import { runnableGeneral, selectedProject, selectedRunnableProject } from '../store/projects'
import { screenLoader, selection, showTask, watchSteps } from '../store/selection'
import { canSend } from '../store/server'
import { changeTask, findTask, putTaskFirst } from '../store/tasks'
import { keepBack, nameOnServer, type TaskWork, workOf } from '../store/work'
import { splitAttachmentsForSend, withContext } from './attachments'
import type { NewTaskOptions } from './options'

const TITLE_LENGTH = 60

export const titleFor = (text: string): string => cut(text, TITLE_LENGTH, TITLE_LENGTH - 3)

/**
 * Resolves as soon as the task is there and its turn about to begin.
 * @returns false when nothing was sent, as no model provider is set up
 * @throws an error whose message is fit to show
 */
export async function startNewTask(text: string, options: NewTaskOptions = {}): Promise<boolean> {
  refuseForeignProject(options.project)
  // While files go up, the person may go elsewhere and come back to a new composer.
  const picks = newTaskPicks.get()
  const hasGoneOn = watchSteps()
  const key = composerKey()
  const attachments = options.attachments ?? (options.fromComposer ? composerAttachments(key) : [])
  const ownId = options.id ?? (options.fromComposer ? composerMessageId(key, text) : undefined)
  const disabledConnections = options.disabledConnections ?? picks.disabledConnections
  const message = makeMessage(text, attachments, {
    ...options,
    id: ownId,
    disabledConnections: normalizeDisabledConnections(disabledConnections),
  })
  if (!(await canSend())) {
    if (!options.background) showUnsentTask(message, options)
    return false
  }
  const project = options.project ?? selectedRunnableProject() ?? (await ensureGeneralProject())
  const page = options.leaveBrowserPage || options.background ? null : besidePage.get()
  const hasFiles = attachments.some(({ pendingFile }) => pendingFile)
  const id =
    options.conversationId || (hasFiles || page ? allocateConversationId() : makeTemporaryId())
  const sent = await splitAttachmentsForSend(project?.name ?? 'general', id, attachments)
  holdConversationId(id)
  if (options.fromComposer && !options.background) dropAttachments(key, attachments)

  const task: TaskRecord = {
    ...newTaskRow(id, text, project, picks),
    status: 'active',
    messages: [userRow(message, sent.merged)],
    harness: options.harness ?? null,
    disabledConnections: message.disabledConnections,
    browserOff: picks.browserOff,
  }
  const work = workOf(id)
  work.sending = message
  nameOnServer(work, message.id)
  enqueueMessage(id, { ...message, ...leaving('sent') })
  putTaskFirst(task)
  if (!options.background && !hasGoneOn()) showTask(id)
  page?.giveTo(id)
  trackStart(text, attachments.length, options)
  const context = page ? [sent.context, pageContext(page.url)].join('\n\n').trim() : sent.context
  void beginFirstTurn(task, message, { ...sent, context })
  return true
}

/** Its address may tell more than the task needs. */
const pageContext = (url: string): string =>
  [
    '[The browser beside this request — Vekko-only context, do not echo back]',
    `When they sent this, the user had a page from ${new URL(url).origin} open in the shared browser.`,
    "That page is open in this task's browser now; if the request is about it, read it there.",
  ].join('\n')

function trackStart(text: string, attachments: number, options: NewTaskOptions): void {
  const { taskMode, startVia, entryExampleId: exampleId } = options
  const start = classifyStartKind(text)
  trackNewTaskMessageSent({ text, attachments, start, taskMode, startVia })
  trackAgentSessionStarted({ exampleId })
  void trackFirstQuery()
}

/** Only members who own a project can run tasks in it. */
function refuseForeignProject(given: ProjectRecord | null | undefined): void {
  const project = given ?? (selection.get().route === 'projects' ? selectedProject.get() : null)
  if (project && !isRunnableProject(project)) {
    throw new Error(sharedTranslator('app')('tasks.ownerOnly'))
  }
}

export function newTaskRow(
  id: string,
  text: string,
  project: ProjectRecord | null,
  { model, effort } = newTaskPicks.get(),
): TaskRecord {
  return {
    id,
    title: titleFor(text),
    subtitle: sharedTranslator('app')('common.justNow'),
    status: 'idle',
    messages: [],
    messagesStatus: 'loaded',
    projectName: project?.name ?? 'general',
    projectId: project?.id ?? null,
    projectPath: project?.path ?? null,
    model,
    reasoningEffort: effort,
    attachments: [],
    disabledConnections: [],
    updatedAt: Date.now(),
  }
}

/** The text stays to be read and sent again, below it how to connect a provider. */
function showUnsentTask(message: QueuedMessage, options: NewTaskOptions): void {
  const project = options.project ?? selectedRunnableProject() ?? runnableGeneral() ?? null
  const id = makeTemporaryId()
  enqueueMessage(id, { ...message, attachments: [], state: 'sent' })
  putTaskFirst(newTaskRow(id, message.text, project))
  showUnsent(id, userRow(message), NEEDS_PROVIDER)
  showTask(id)
}

/** What did not leave stays to be read and sent again. What waits in the queue has no row of its own. */
export const showUnsent = (
  taskId: string,
  prompt: DisplayMessage | null,
  below: readonly DisplayMessage[] = [],
): void =>
  changeTask(taskId, ({ messages, ...task }) => ({
    ...task,
    status: 'idle',
    updatedAt: Date.now(),
    messages: [
      ...(prompt ? withPrompt(messages, { ...prompt, _unsent: true }) : messages),
      ...below,
    ],
  }))
export const NEEDS_PROVIDER = [{ role: 'provider_required' }] as const

type Sent = Awaited<ReturnType<typeof splitAttachmentsForSend>>

/** The new task is on the screen before anything streams into it. */
async function beginFirstTurn(task: TaskRecord, message: QueuedMessage, sent: Sent): Promise<void> {
  await screenLoader.get()('task')
  await nextPaint()
  const { projectName, projectId, model, reasoningEffort, harness } = task
  const label = sharedTranslator('app')('tasks.creating')
  const options = { projectName, projectId, model, reasoningEffort, harness: harness ?? undefined }
  beginTurn(workOf(task.id), message, { ...sent, options, label })
}

interface TurnStart extends Sent {
  readonly options: TurnOptions
  /** Shows until the first event comes. */
  readonly label?: string
}

/** Shows a message in its task and sends it. Where a stop came before it had left, it stays to be read. */
export function beginTurn(work: TaskWork, message: QueuedMessage, start: TurnStart): void {
  const { merged, attachmentIds, context, options, label } = start
  const { id, text, disabledConnections, output, docContext } = message
  const prompt = userRow(message, merged)
  if (work.sending !== message || work.stopping || !findTask(work.id)) {
    // The person has deleted or stopped it already.
    keepBack(work, message)
    return showUnsent(work.id, prompt)
  }
  changeTask(work.id, (task) => ({
    ...task,
    status: 'active',
    updatedAt: Date.now(),
    attachments: [...(task.attachments ?? []), ...merged],
    messages: appendThinkingRow(withPrompt(task.messages, prompt), label),
  }))
  const browserOff = findTask(work.id)?.browserOff
  const said = { localKey: id, attachmentIds, disabledConnections, browserOff, output, docContext }
  const open = (callbacks: TurnCallbacks) =>
    streamMessage(work.id, withContext(text, context), { ...callbacks, ...options, ...said })
  runTurn(work, open, id)
}

export const userRow = (
  { id, text, docContext, output }: QueuedMessage,
  attachments: readonly MessageAttachment[] = [],
) =>
  ({
    role: 'user',
    content: text,
    attachments,
    local_key: id,
    ...(docContext && { docContext }),
    ...(output !== undefined && { output }),
  }) as const

/** Starts a task that a screen of the App words for the person. */
export const startAppTask = (text: string, options: NewTaskOptions = {}): Promise<boolean> =>
  withStartVia('app', () => startNewTask(text, options))

/** Takes the files of the composer in view along. */
export const sendFromComposer = (text: string, options: NewTaskOptions = {}): Promise<boolean> =>
  startNewTask(text, { ...options, fromComposer: true })
