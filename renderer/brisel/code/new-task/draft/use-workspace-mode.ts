import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { codingApi } from '../../../api/coding/client'
import {
  chooseWorkspaceMode,
  FALLBACK_MODES,
  inPlaceReason,
  rememberedWorkspaceMode,
  rememberWorkspaceMode,
  type WorkspaceMode,
  worktreeReason,
} from '../pickers/workspace-modes'
import { type Seen, useLoad } from '../../../components/common/use-load'
import { useRetry } from '../../data/use-retry'
import { useStateOf } from '../use-state-of'

/** Where a task would work. */
export interface WorkTarget {
  readonly projectId: string | null
  /** Of a task in a project. */
  readonly computerId: string | null
  /** Of a task without one. */
  readonly folder: string | null
  /** Of the project's, those that the task takes. Empty for all. */
  readonly resourceIds: readonly string[]
}

const seenModes: Seen<Awaited<ReturnType<typeof codingApi.workspaceModes>>> = new Map()

const AT_REST = { isBusy: false, error: '' }

/** How a task can work in its folders, and what the person likes. */
export function useWorkspaceMode(target: WorkTarget, projectDefault: string | undefined) {
  const t = useTexts('code')
  const { projectId, computerId, folder, resourceIds } = target
  const subject = JSON.stringify([projectId, computerId, folder])
  const isSomewhere = projectId !== null || folder !== null
  const load = useLoad(
    isSomewhere ? subject : null,
    resourceIds.join(),
    () => codingApi.workspaceModes(projectId, computerId, folder, resourceIds),
    seenModes,
  )
  // Without an answer, nothing would say that the task works in the person's own folder.
  useRetry(load.error !== undefined, load.refresh)
  const [explicit, setExplicit] = useStateOf<WorkspaceMode | null>(subject, null)
  const [remembered, setRemembered] = useState(rememberedWorkspaceMode)
  const [git, setGit] = useStateOf(subject, AT_REST)

  const isKnown = load.value !== undefined
  const options = load.value ?? FALLBACK_MODES
  const mode = chooseWorkspaceMode(options, { explicit, projectDefault, remembered })
  const hasChoice = options.supported.length > 1

  const initializeGit = async () => {
    if (folder === null || git.isBusy) return
    setGit({ isBusy: true, error: '' })
    try {
      load.replace(await codingApi.initializeGit(folder))
      setGit(AT_REST)
    } catch (failure) {
      const error = messageOf(failure, t('workspaceMode.initializeFailed'))
      setGit({ isBusy: false, error })
    }
  }
  return {
    mode,
    hasChoice,
    canCopy: options.supported.includes('worktree'),
    isLoading: load.isLoading,
    /** What the task is begun with. The server decides where nobody asked for anything. */
    sent: isKnown && (hasChoice || mode === 'in_place') ? mode : undefined,
    isExplicit: explicit !== null,
    worktreeReason: isKnown ? worktreeReason(options) : '',
    /** @param needsCopy the task begins on branches of its own */
    problem(needsCopy: boolean): string {
      const isPossible = needsCopy
        ? options.supported.includes('worktree')
        : options.supported.length > 0
      if (!isKnown || isPossible) return ''
      return worktreeReason(options) || inPlaceReason(options) || t('workspaceMode.unavailable')
    },
    choose(next: WorkspaceMode) {
      setExplicit(next)
      setRemembered(next)
      rememberWorkspaceMode(next)
    },
    /** For this task alone. */
    takeCopy: () => setExplicit('worktree'),
    canInitializeGit: projectId === null && options.can_initialize_git,
    initializeGit,
    git,
  }
}
