import { useEffect } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { lookAgain } from '../../../lib/page/look-again'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { codingApi } from '../../api/coding/client'
import type { StartedProjectAction } from '../../api/coding/operations/review'
import type { ProjectAction } from '../../api/coding/records/review'
import { readTerminalShellPreference } from '../../lib/settings/code-mode-preference'

const PENDING_POLL_MS = 1500
const PREVIEW_POLL_MS = 10_000

interface ProjectActions {
  readonly taskId: string | null
  /** Commands of the project that the person can start. */
  readonly actions: readonly ProjectAction[]
  readonly isBusy: boolean
  /** Where a page that the project serves can be looked at. */
  readonly previewUrl: string | null
  readonly isPreviewPending: boolean
}

const NONE: ProjectActions = {
  taskId: null,
  actions: [],
  isBusy: false,
  previewUrl: null,
  isPreviewPending: false,
}

const projectActions = createStore(NONE)
const change = changerOf(projectActions)
const run = createLatest()

/** Reads again what the open task offers. */
export async function refreshProjectActions(): Promise<void> {
  const { taskId } = projectActions.get()
  if (taskId === null) return
  const answer = await codingApi.projectActions(taskId)
  if (projectActions.get().taskId !== taskId) return
  change({
    actions: answer.items,
    previewUrl: answer.preview_url ?? null,
    isPreviewPending: answer.preview_pending,
  })
}

/** Starts a command of the project. Answers with the terminal that it runs in. */
export async function runProjectAction(action: ProjectAction): Promise<StartedProjectAction> {
  const { taskId } = projectActions.get()
  if (taskId === null) throw new Error(sharedTranslator('code')('projectActions.noTask'))
  const isLatest = run()
  const isCurrent = () => isLatest() && projectActions.get().taskId === taskId
  change({ isBusy: true })
  try {
    const started = await codingApi.runProjectAction(taskId, {
      resource_id: action.resource_id,
      command_id: action.id,
      shell: readTerminalShellPreference(),
    })
    const { preview_url: previewUrl = null, preview_pending: isPreviewPending } = started
    if (isCurrent()) change({ previewUrl, isPreviewPending })
    return started
  } finally {
    if (isCurrent()) change({ isBusy: false })
  }
}

/** What the project of a task can do, as far as it is known. */
export function useKnownProjectActions(taskId: string | null): ProjectActions {
  const state = useStore(projectActions)
  return state.taskId === taskId ? state : { ...NONE, taskId }
}

/** Reads that for the open task, and follows it while a page of the project is shown or about to be. */
export function useProjectActions(taskId: string | null, active = true): ProjectActions {
  useEffect(() => {
    projectActions.set({ ...NONE, taskId })
    refreshProjectActions().catch(() => undefined)
  }, [taskId])
  const state = useKnownProjectActions(taskId)
  const { isPreviewPending, previewUrl } = state
  const hasPreview = isPreviewPending || previewUrl !== null
  useEffect(() => {
    if (!active || !hasPreview) return undefined
    const look = () => refreshProjectActions().catch(() => undefined)
    return lookAgain(look, isPreviewPending ? PENDING_POLL_MS : PREVIEW_POLL_MS)
  }, [active, hasPreview, isPreviewPending])
  return state
}
