/** Starts a task with its first message. */
import { cut } from '../../../lib/cut'
import { makeMessageKey } from '../../../lib/drafts/message-key'
import { sharedTranslator } from '../../../lib/i18n'
import { isTemporaryId, makeTemporaryId } from '../../../lib/temporary-id'
import { allocateConversationId } from '../../api/conversations'
import { streamNewSession, type TurnCallbacks } from '../../api/turns'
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
import { withoutUnsent } from '../../lib/turn/message-rules'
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
import { holdConversationId, releaseConversationId } from '../store/held-ids'
import { enqueueMessage, onItsWay } from '../store/queue'
import { runnableGeneral, selectedProject, selectedRunnableProject } from '../store/projects'
import { screenLoader, selection, showTask, watchSteps } from '../store/selection'
import { canSend } from '../store/server'
import { changeTask, findTask, putTaskFirst } from '../store/tasks'
import { nameOnServer, workOf } from '../store/work'
import { splitAttachmentsForSend, withContext } from './attachments'
import type { FollowUpOptions, NewTaskOptions } from './options'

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
  const ownId = options.id ?? (options.fromComposer && composerMessageId(key, text))
  const messageId = ownId || makeMessageKey()
  if (!(await canSend())) {
    if (!options.background) showUnsentTask(messageId, text, options)
    return false
  }
  const project = options.project ?? selectedRunnableProject() ?? (await ensureGeneralProject())
  const page = options.leaveBrowserPage || options.background ? null : besidePage.get()
  const hasFiles = attachments.some(({ pendingFile }) => pendingFile)
  const id =
    options.conversationId || (hasFiles || page ? allocateConversationId() : makeTemporaryId())
  holdConversationId(id)
  const sent = await splitAttachmentsForSend(project?.name ?? 'general', id, attachments).catch(
    (error: unknown) => {
      releaseConversationId(id)
      throw error
    },
  )
  if (options.fromComposer && !options.background) dropAttachments(key, attachments)

  const prompt = userRow(messageId, text, sent.merged, options)
  const task: TaskRecord = {
    ...newTaskRow(id, text, project, picks),
    status: 'active',
    messages: [prompt],
    harness: options.harness ?? null,
    attachments: sent.merged,
    disabledConnections: normalizeDisabledConnections(
      options.disabledConnections ?? picks.disabledConnections,
    ),
    browserOff: options.browserOff ?? picks.browserOff,
  }
  const work = workOf(id)
  work.isSending = true
  nameOnServer(work, messageId)
  enqueueMessage(id, { ...messageOut(messageId, text, attachments, options), ...onItsWay() })
  putTaskFirst(task)
  if (!options.background && !hasGoneOn()) showTask(id)
  page?.giveTo(id)
  trackStart(text, attachments.length, options)
  const context = page ? [sent.context, pageContext(page.url)].join('\n\n').trim() : sent.context
  void beginFirstTurn(task, prompt, { ...sent, context }, options)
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

function newTaskRow(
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
function showUnsentTask(messageId: string, text: string, options: NewTaskOptions): void {
  const project = options.project ?? selectedRunnableProject() ?? runnableGeneral() ?? null
  const id = options.placeholderId ?? makeTemporaryId()
  enqueueMessage(id, { ...messageOut(messageId, text, [], options), away: 'sent' })
  putTaskFirst({
    ...newTaskRow(id, text, project),
    messages: [
      { ...userRow(messageId, text, [], {}), _unsent: true },
      { role: 'provider_required' },
    ],
  })
  showTask(id)
}

type Sent = Awaited<ReturnType<typeof splitAttachmentsForSend>>

/** The new task is on the screen before anything streams into it. */
async function beginFirstTurn(
  task: TaskRecord,
  prompt: ReturnType<typeof userRow>,
  { attachmentIds, context }: Sent,
  { docContext, output }: NewTaskOptions,
): Promise<void> {
  await screenLoader.get()('task')
  await nextPaint()
  const work = workOf(task.id)
  // The person may have deleted or stopped it already.
  if (!findTask(task.id) || work.stopping) work.isSending = false
  if (!work.isSending) {
    keepUnsent(task.id, prompt)
    return
  }
  changeTask(task.id, (row) => ({
    ...row,
    messages: appendThinkingRow([prompt], sharedTranslator('app')('tasks.creating')),
  }))
  const open = (callbacks: TurnCallbacks) =>
    streamNewSession(withContext(prompt.content, context), {
      ...callbacks,
      conversationId: isTemporaryId(task.id) ? null : task.id,
      projectName: task.projectName,
      projectId: task.projectId,
      model: task.model,
      reasoningEffort: task.reasoningEffort || null,
      harness: task.harness ?? undefined,
      attachmentIds,
      disabledConnections: task.disabledConnections,
      browserOff: task.browserOff,
      output,
      docContext,
      localKey: prompt.local_key,
    })
  runTurn(work, open, prompt.local_key)
}

/** A message as it is kept until the server has it. */
export const messageOut = (
  id: string,
  text: string,
  attachments: readonly MessageAttachment[],
  { disabledConnections = [], docContext, output }: Omit<FollowUpOptions, 'id'>,
): QueuedMessage => ({
  id,
  text,
  attachments,
  disabledConnections,
  ...(docContext && { docContext }),
  ...(output !== undefined && { output }),
})

interface PromptExtras {
  readonly docContext?: NewTaskOptions['docContext']
  readonly output?: unknown
}

export const userRow = (
  key: string,
  content: string,
  attachments: readonly MessageAttachment[],
  { docContext, output }: PromptExtras,
) =>
  ({
    role: 'user',
    content,
    attachments,
    local_key: key,
    ...(docContext && { docContext }),
    ...(output !== undefined && { output }),
  }) as const

/** A stop came before the message had left: it stays to be read. */
export const keepUnsent = (taskId: string, prompt: DisplayMessage): void =>
  changeTask(taskId, (task) => ({
    ...task,
    status: 'idle',
    messages: [...withoutUnsent(task.messages, prompt.local_key), { ...prompt, _unsent: true }],
  }))

/** Starts a task that a screen of the App words for the person. */
export const startAppTask = (text: string, options: NewTaskOptions = {}): Promise<boolean> =>
  withStartVia('app', () => startNewTask(text, options))

/** Takes the files of the composer in view along. */
export const sendFromComposer = (text: string, options: NewTaskOptions = {}): Promise<boolean> =>
  startNewTask(text, { ...options, fromComposer: true })
