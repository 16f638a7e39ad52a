/*
 * Gathers what a new task needs and starts it. Smaller hooks supply prompt, agent, computers,
 * folder and workspace mode; from their answers each render derives a readiness and the request
 * that would be sent. A start stops at the first obstacle, but where something is still loading it
 * notes the prompt and goes on by itself when loading ends. In a project the folders are checked
 * once more before the request leaves, and the request is dropped if it no longer matches what is
 * on the screen.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { onEvent } from '../../../../lib/page/on-event'
import { onWindowVisibilityChange } from '../../../../lib/page/window-visibility'
import { host } from '../../../../platform/host'
import { codingApi } from '../../../api/coding/client'
import type { CodeProject } from '../../../api/coding/records/projects'
import type { SourceContext } from '../../../api/coding/records/session'
import type { NewTaskRequest } from '../../data/task-actions'
import { type AppliedSetup, type RepositorySetup, USUAL_SETUP } from '../drawer/repository-setup'
import { useExecutionTargets } from '../pickers/use-execution-targets'
import type { WorkspaceMode } from '../pickers/workspace-modes'
import { useLoad } from '../../../components/common/use-load'
import { isCodeInView, useRetry } from '../../data/use-retry'
import { useStateOf } from '../use-state-of'
import { checkTaskFolders } from './check-task-folders'
import { readinessOf } from './readiness'
import { useAgentChoice } from './use-agent-choice'
import { useNewTaskPrompt } from './use-new-task-prompt'
import { useTaskFolder } from './use-task-folder'
import { useWorkspaceMode } from './use-workspace-mode'

interface NewTaskDraftOptions {
  /** Null for a task in a folder of its own. */
  readonly project: CodeProject | null
  /** A start goes on, or work is being linked. */
  readonly isBusy: boolean
  /**
   * Only "plan" is sent along; "build" leaves the field of the request undefined.
   */
  readonly taskMode: 'build' | 'plan'
  /** Answers whether it has begun. */
  readonly onCreate: (task: NewTaskRequest) => Promise<boolean>
  /**
   * Called instead of a start when the folders or the workspace mode of a project stand in the
   * way.
   */
  readonly onOpenProjectSettings?: () => void
  readonly onMissingPrompt: () => void
}

const NO_SOURCES: readonly SourceContext[] = []

/** A task before it begins: what it needs, what of that is there, and its start. */
export function useNewTaskDraft(options: NewTaskDraftOptions) {
  const { project, isBusy, taskMode } = options
  const projectId = project?.id ?? null
  const [error, setError] = useState('')
  const [sources, setSources] = useStateOf(projectId ?? '', NO_SOURCES)
  const prompt = useNewTaskPrompt(sources, setError)
  const agent = useAgentChoice(project)
  const targets = useExecutionTargets(project, agent.engineId)
  const folder = useTaskFolder(setError)

  const computerId = project ? targets.computerId : null
  const isWhole = targets.resourceIds.length === project?.resources.length
  // An empty list means all resources: 3 of 3 selected gives [], 2 of 3 gives the two ids. The
  // request says the same by leaving resourceIds undefined.
  const place = {
    projectId,
    computerId,
    folder: project ? null : folder.path || null,
    resourceIds: isWhole ? [] : targets.resourceIds,
  }
  const mode = useWorkspaceMode(place, project?.default_workspace_mode)
  // The resources are part of the subject, so an applied setup is tied to the very list it was
  // made for.
  const setupSubject = JSON.stringify([projectId, computerId, project?.resources])
  const [applied, setApplied] = useStateOf<AppliedSetup | null>(setupSubject, null)
  // A plain setup is passed over while the target cannot be copied, but stays in applied and
  // counts again once copying is possible. Others are kept, and mode.problem then reports that
  // they need a copy.
  const setup = applied?.isPlain && !mode.canCopy ? null : (applied?.setup ?? null)
  const folders = useFolderCheck(project, targets.resourceIds, setup, mode.mode)
  const [isStarting, setIsStarting] = useState(false)

  const modeProblem = mode.problem(setup !== null)
  const readiness = readinessOf({
    hasPrompt: prompt.text.trim() !== '',
    isBusy,
    areAgentsLoading: agent.isLoading,
    isChecking:
      (project ? folders.isLoading || isStarting : folder.isChecking) ||
      mode.isLoading ||
      mode.git.isBusy,
    areComputersLoading: targets.isLoading,
    project: project && {
      hasResources: project.resources.length > 0,
      hasSelection: targets.resourceIds.length > 0,
    },
    hasFolder: folder.path !== '',
    hasComputer: targets.computerId !== null,
    folderProblem: project ? folders.problem : folder.error,
    modeProblem,
    computerProblem: targets.issue,
    engine: agent.engine,
    model: agent.modelOption,
    hasModels: agent.hasModels,
    hasError: error !== '',
    isMobileShell: host.isMobileShell,
  })

  // Put together anew on each render, so two requests can only be compared by content, as
  // isStillWished does. Undefined fields drop out of that comparison.
  const request: NewTaskRequest = {
    projectId,
    ...(project
      ? {
          computerId: computerId ?? undefined,
          resourceIds: isWhole ? undefined : targets.resourceIds,
          repositorySetup: setup ?? undefined,
        }
      : { path: folder.path }),
    workspaceMode: mode.sent,
    workspaceModeIsDefault: mode.sent && !mode.isExplicit,
    prompt: prompt.text.trim(),
    engineId: agent.engineId,
    model: agent.model,
    reasoningEffort: agent.sentEffort,
    permissionMode: agent.permission,
    taskMode: taskMode === 'plan' ? 'plan' : undefined,
    attachments: prompt.references,
    sourceContexts: sources,
  }
  const isStillWished = useComparison(request)

  /** What the person has sent off already, while it was not known yet whether it can begin. */
  const waiting = useRef<string | null>(null)
  // Goes by the values of the render it was called in. What the person has to mend is asked about
  // first; what only takes time is waited for.
  const start = async (): Promise<void> => {
    const hasBlocker = Boolean((project ? folders.problem : folder.error) || modeProblem)
    if (request.prompt === '') return options.onMissingPrompt()
    if (isBusy || isStarting) return
    if (!project && (folder.path === '' || hasBlocker)) {
      // Choosing a folder starts its inspection, so the task cannot begin yet. The prompt is noted
      // and goOn takes over when the inspection is done; leaving the chooser without a folder
      // withdraws the wish.
      waiting.current = (await folder.choose()) ? request.prompt : null
      return
    }
    if (hasBlocker) return options.onOpenProjectSettings?.()
    if (!readiness.isReady) {
      // Where nothing is loading, waiting would not help, and an earlier wish is dropped as well.
      waiting.current = readiness.isLoading ? request.prompt : null
      return
    }
    if (project) {
      setIsStarting(true)
      // Somebody may have moved a folder or deleted a branch since.
      const problem = await folders.refresh()
      setIsStarting(false)
      // If the prompt went from "a" to "b" during the check, the two requests differ and nothing
      // is sent. The same holds when the component has gone, as the latest request is then null.
      if (problem || !isStillWished(request)) return
    }
    const hasBegun = await options.onCreate(request)
    // It may have been moved since it was chosen.
    if (!hasBegun && !project) folder.lookAgain()
  }
  // Reads the newest render, though the effect that calls it depends on isLoading alone. A prompt
  // edited while waiting no longer matches, and the task is not started unasked.
  const goOn = useEffectEvent(() => {
    const isWished = waiting.current === request.prompt
    // Cleared before the start, because a wish counts once: the next end of loading must not begin
    // the task again.
    waiting.current = null
    if (isWished && readiness.isReady) void start()
  })
  // Also runs on mount, where waiting is still null and nothing happens.
  useEffect(() => {
    if (!readiness.isLoading) goOn()
  }, [readiness.isLoading])

  return {
    error: error || agent.error,
    prompt,
    sources,
    setSources,
    agent,
    targets,
    folder,
    mode: {
      ...mode,
      choose: (next: WorkspaceMode) => {
        mode.choose(next)
        // Branches of its own are for copies.
        if (next === 'in_place') setApplied(null)
      },
    },
    setup,
    /** A copy of a folder begins without what was not committed there, and people should know. */
    shownSetup: !project && folder.hasChanges && mode.mode === 'worktree' ? USUAL_SETUP : setup,
    // Null takes the setup away but leaves the mode as it is. A setup needs a copy, and takeCopy
    // sets that without remembering it for later tasks.
    applySetup: (resourceIds: readonly string[], next: AppliedSetup | null) => {
      targets.setResourceIds(resourceIds)
      setApplied(next)
      if (next) mode.takeCopy()
    },
    recheckFolders: folders.refresh,
    readiness,
    start,
  }
}

export type NewTaskDraft = ReturnType<typeof useNewTaskDraft>

/** Answers whether a request, put together earlier, is what the person still wants by now. */
function useComparison(request: NewTaskRequest): (earlier: NewTaskRequest) => boolean {
  // A ref, so that a comparison made in an older render, and called after an await, still sees the
  // newest request.
  const latest = useRef<NewTaskRequest | null>(null)
  useLayoutEffect(() => {
    latest.current = request
  })
  // Kept apart from the effect above: with no dependencies its cleanup runs at unmount, not
  // between renders.
  useLayoutEffect(
    () => () => {
      latest.current = null
    },
    [],
  )
  return (earlier) => JSON.stringify(latest.current) === JSON.stringify(earlier)
}

/** What is wrong with the folders of a project. It is looked at again whenever the person comes back. */
function useFolderCheck(
  project: CodeProject | null,
  resourceIds: readonly string[],
  setup: RepositorySetup | null,
  mode: WorkspaceMode,
) {
  const t = useTexts('code')
  const projectId = project?.id ?? null
  const subject = JSON.stringify([projectId, resourceIds, setup, mode])
  // The selection, setup and mode are part of the subject, since the verdict depends on them.
  // Without a project it is null, as there are no folders to look at.
  const load = useLoad(projectId === null ? null : subject, '', async () => {
    const checks = await codingApi.projectFolders(projectId ?? '')
    // Folders that the task leaves out cannot block it: with a, b and c in the project and a and c
    // selected, b is ignored.
    const own = checks.filter(({ folder }) => resourceIds.includes(folder.id))
    return checkTaskFolders(projectId ?? '', own, setup, mode)
  })
  // A check that failed counts as a problem and blocks the start. One without an answer yet gives
  // an empty text, so isLoading must be read beside it.
  const problem =
    load.error === undefined
      ? (load.value ?? '')
      : messageOf(load.error, t('newTaskDraft.foldersCheckFailed'))
  const lookAgain = useEffectEvent(() => {
    if (!load.isLoading && isCodeInView()) void load.refresh()
  })
  // The listeners depend on the project alone; lookAgain is an effect event and sees the current
  // load without being bound anew.
  useEffect(() => {
    if (projectId === null) return
    const ends = [onEvent(window, 'focus', lookAgain), onWindowVisibilityChange(lookAgain)]
    return () => {
      for (const end of ends) end()
    }
  }, [projectId])
  // Any problem is tried again, not just a failed check, so one that was mended outside the page
  // can clear.
  useRetry(problem !== '', load.refresh)
  return { problem, isLoading: load.isLoading, refresh: load.refresh }
}
