/** What people do with the task that is open. One thing after the other is told of in one place. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { messageOf, wordsOf } from '../../../lib/message-of'
import { createStore, useStore } from '../../../lib/store'
import { codingApi } from '../../api/coding/client'
import type {
  CodingSession,
  PromptReference,
  SourceContext,
} from '../../api/coding/records/session'
import { trackCodeTaskStarted, trackCodeTaskStartFailed } from '../../lib/analytics/code'
import { refreshLiveSession } from '../session/live/use-code-session-live'
import { codeNavigation, selectCodeTask } from './navigation'
import { markNewCodeSession } from '../session/view/new-session-marks'
import { leaveCodeTask, loadCodeTasks, putCodeTask } from './task-list'

/** What was open when each thing that still goes on began. */
const running = createStore<readonly (string | null)[]>([])
/** Why the last thing was not done. Empty where it was. */
export const taskActionError = createStore('')

/** The last of them, as the server worded it: what can be done about it is the same in every language. */
let lastFailure = { told: '', words: '' }

/** @param error as `taskActionError` tells it */
export const serverWordsOf = (error: string): string =>
  error === lastFailure.told ? lastFailure.words : error

const t = sharedTranslator('code')

type Done = PlainTextKey<'code'> & `taskActions.completed.${string}`
type Failed = PlainTextKey<'code'> & `taskActions.${'errors.' | 'operationFailed'}${string}`

/** It was done. Only what is known of it may be old. */
async function bringUpToDate(done: Done, refresh: () => Promise<unknown>): Promise<void> {
  const { selectedId } = codeNavigation.get()
  try {
    await refresh()
  } catch (failure) {
    if (codeNavigation.get().selectedId !== selectedId) return
    const reason = messageOf(failure) || t('taskActions.tryAgainShortly')
    taskActionError.set(t('taskActions.refreshFailed', { completed: t(done), reason }))
  }
}

/** Tells of a failure, unless the person has opened another task. */
async function toldOf<Result>(otherwise: Failed, act: () => Promise<Result>): Promise<Result> {
  const { selectedId } = codeNavigation.get()
  taskActionError.set('')
  try {
    return await act()
  } catch (failure) {
    if (codeNavigation.get().selectedId === selectedId) {
      const told = messageOf(failure) || t(otherwise)
      lastFailure = { told, words: wordsOf(failure) }
      taskActionError.set(told)
    }
    throw failure
  }
}

/** The same, while the workspace shows that something goes on. */
async function whileBusy<Result>(otherwise: Failed, act: () => Promise<Result>): Promise<Result> {
  const { selectedId } = codeNavigation.get()
  running.set([...running.get(), selectedId])
  try {
    return await toldOf(otherwise, act)
  } finally {
    running.set(running.get().toSpliced(running.get().indexOf(selectedId), 1))
  }
}

interface RunOptions {
  /** What is done shows in the list of tasks, too. */
  readonly reloadsList?: boolean
  /** It changes no file of the task. To read them anew takes seconds, in which nothing else can be done. */
  readonly keepsFiles?: boolean
  /** It may take long. What people write meanwhile goes to the server, which keeps the order. */
  readonly letsWrite?: boolean
}

/**
 * Does something with the open task, and shows what came of it. Fails where that was refused, for those
 * who have more to say about it than the notice does.
 */
export const runTaskAction = <Result>(
  act: () => Promise<Result>,
  { reloadsList = false, keepsFiles = false, letsWrite = false }: RunOptions = {},
): Promise<Result> =>
  (letsWrite ? toldOf : whileBusy)('taskActions.operationFailed', async () => {
    const result = await act()
    await bringUpToDate('taskActions.completed.operation', async () => {
      await refreshLiveSession(keepsFiles)
      if (reloadsList) await loadCodeTasks()
    })
    return result
  })

const wasDone = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  )

/** The same for those who leave it at the notice. Answers whether it was done. */
export const tryTaskAction = (...action: Parameters<typeof runTaskAction>): Promise<boolean> =>
  wasDone(runTaskAction(...action))

/** What the screen that begins a task has put together. */
export interface NewTaskRequest {
  readonly prompt: string
  readonly engineId: string
  readonly model: string
  readonly reasoningEffort?: string
  readonly permissionMode: string
  readonly attachments: readonly PromptReference[]
  readonly sourceContexts: readonly SourceContext[]
  readonly resourceIds?: readonly string[]
  readonly computerId?: string
  readonly repositorySetup?: object
  readonly workspaceMode?: string
  readonly workspaceModeIsDefault?: boolean
  readonly taskMode?: 'plan'
  readonly projectId: string | null
  /** Without a project, the folder to work in. */
  readonly path?: string
}

/** Fields without a value are left out on the way. */
const requestBody = (task: NewTaskRequest) => ({
  ...(task.projectId === null
    ? { path: task.path, allow_direct_folder: true }
    : { project_id: task.projectId }),
  resource_ids: task.resourceIds,
  repository_setup: task.repositorySetup,
  computer_id: task.computerId,
  workspace_mode: task.workspaceMode,
  workspace_mode_is_default: (task.workspaceMode && task.workspaceModeIsDefault) || undefined,
  prompt: task.prompt,
  engine_id: task.engineId,
  model: task.model,
  reasoning_effort: task.reasoningEffort,
  permission_mode: task.permissionMode,
  task_mode: task.taskMode,
  attachments: task.attachments,
  source_contexts: task.sourceContexts,
})

async function openStarted(task: CodingSession, done: Done): Promise<void> {
  putCodeTask(task)
  selectCodeTask(task.id)
  await bringUpToDate(done, () => loadCodeTasks({ selectId: task.id }))
}

/**
 * Begins a task, and opens it. Answers whether it has begun.
 * @param onBegun is called as soon as that is certain, before anything shows it
 */
export const createCodeTask = (request: NewTaskRequest, onBegun?: () => void): Promise<boolean> =>
  wasDone(
    whileBusy('taskActions.errors.start', async () => {
      const body = requestBody(request)
      const task = await codingApi.create(body).catch((failure: unknown) => {
        trackCodeTaskStartFailed('new', body, failure)
        throw failure
      })
      onBegun?.()
      trackCodeTaskStarted(task, 'new', request.attachments.length)
      markNewCodeSession(task.id)
      await openStarted(task, 'taskActions.completed.started')
    }),
  )

/** Goes on from a task in another one. */
export const forkCodeTask = (id: string): Promise<boolean> =>
  wasDone(
    whileBusy('taskActions.errors.fork', async () => {
      const task = await codingApi.forkSession(id).catch((failure: unknown) => {
        trackCodeTaskStartFailed('fork', null, failure)
        throw failure
      })
      trackCodeTaskStarted(task, 'fork')
      await openStarted(task, 'taskActions.completed.forked')
    }),
  )

/** Puts a task away, or back where it was. */
export const toggleArchived = ({ id, archived }: CodingSession): Promise<boolean> =>
  wasDone(
    whileBusy('taskActions.errors.update', async () => {
      putCodeTask(await codingApi.setArchived(id, !archived))
      if (archived) {
        await bringUpToDate('taskActions.completed.restored', async () => {
          await loadCodeTasks()
          await refreshLiveSession()
        })
      } else {
        leaveCodeTask(id)
        await bringUpToDate('taskActions.completed.archived', () => loadCodeTasks())
      }
    }),
  )

/** Whether something goes on with what is open, and why the last thing was not done. */
export function useCodeTaskActions() {
  const { selectedId } = useStore(codeNavigation)
  return { isBusy: useStore(running).includes(selectedId), error: useStore(taskActionError) }
}
