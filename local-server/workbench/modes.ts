import { inspect } from './git/inspect'
import type { Inspection, Source, WorkspaceMode } from './records'

/** Where a task can work, and why not elsewhere. */
export interface WorkspaceModes {
  readonly supported: readonly WorkspaceMode[]
  readonly default: WorkspaceMode
  readonly canInitializeGit: boolean
  readonly reasons: Readonly<Partial<Record<WorkspaceMode, Reason>>>
}

interface Reason {
  /** The page has words of its own for it. */
  readonly code: string
  readonly text: string
  readonly folder?: string
}

export async function workspaceModes(sources: readonly Source[]): Promise<WorkspaceModes> {
  const found = await Promise.all(
    sources.map(async (source) => ({ source, ...(await inspect(source.path)) })),
  )
  // A clone is fetched when a task begins.
  const without = found.find(({ source, revision }) => revision === null && !source.isClone)
  const clone = found.find(({ source }) => source.isClone)
  const roots = found.map((one) => one.repository_root).filter((root) => root !== null)
  const inPlace = clone
    ? noCheckout(clone.source.name)
    : new Set(roots).size < roots.length
      ? SHARED
      : null
  const worktree = without && whyNoCopy(without, without.source.name)
  const supported: WorkspaceMode[] = []
  if (!inPlace) supported.push('in_place')
  if (!worktree) supported.push('worktree')
  return {
    supported,
    default: worktree ? 'in_place' : 'worktree',
    canInitializeGit:
      without?.is_directory === true && without.refusal === null && sources.length === 1,
    reasons: { ...(inPlace && { in_place: inPlace }), ...(worktree && { worktree }) },
  }
}

export function whyNoCopy({ is_git: isGit, refusal }: Inspection, folder: string): Reason {
  if (refusal !== null) return { code: 'git_refused', text: refusal, folder }
  return isGit ? noCommits(folder) : noRepository(folder)
}

const noCheckout = (folder: string): Reason => ({
  code: 'no_local_checkout',
  text: `${folder} has no checkout on this computer.`,
  folder,
})

const noCommits = (folder: string): Reason => ({
  code: 'no_commits',
  text: `${folder} has no commits yet.`,
  folder,
})

const noRepository = (folder: string): Reason => ({
  code: 'not_a_repository',
  text: `${folder} isn’t a Git repository.`,
  folder,
})

const SHARED: Reason = {
  code: 'shared_repository',
  text: 'Two folders of this project are in the same repository.',
}
