import type { DeliveryItem } from '../../../shared/answers/coding/review'
import { withoutKey } from '../../workbench/git/address'
import { askGit } from '../../workbench/git/git'
import { inspect } from '../../workbench/git/inspect'
import type { Forge } from '../../practice/forge/forge'
import type { PullRequest } from '../../practice/forge/records'
import { DEFAULT_BRANCH } from '../../practice/forge/repositories'
import type { Repository } from '../../practice/forge/repositories'
import type { Session, TaskFolder } from '../../workbench/records'

/** Where one folder of a task stands on its way to the others. */
export interface Place {
  readonly folder: TaskFolder
  readonly status: DeliveryItem['status']
  readonly detail: string
  /** Without whatever somebody has put in it to sign in. */
  readonly remote: string | null
  readonly base: string | null
  readonly branch: string | null
  readonly head: string | null
  readonly repository: Repository | null
  readonly request: PullRequest | null
}

/** What the person works in themselves is theirs to push. */
export const copiesOf = ({ workspaces }: Session): readonly TaskFolder[] =>
  workspaces.filter(({ workspace_kind: kind }) => kind === 'git_worktree')

export const placesOf = (forge: Forge, session: Session): Promise<readonly Place[]> =>
  Promise.all(copiesOf(session).map((folder) => placeOf(forge, folder)))

export async function placeOf(
  { repositories, pullRequests }: Forge,
  folder: TaskFolder,
): Promise<Place> {
  const { workspace_path: cwd, base_branch: wanted, base_revision: begun } = folder
  const [{ branch, revision: head, dirty, is_git: isGit }, address] = await Promise.all([
    inspect(cwd),
    askGit(cwd, ['config', '--get', 'remote.origin.url']),
  ])
  const remote = address ? withoutKey(address) : null
  const repository = remote === null ? null : await repositories.at(remote)
  const known = { folder, remote, branch, head, repository, base: wanted, request: null }
  const blocked = (detail: string): Place => ({ ...known, status: 'unavailable', detail })

  if (!isGit || head === null) return blocked('This folder has no working copy yet.')
  if (remote === null) return blocked('This repository has no address on GitHub.')
  if (!repository)
    return blocked(`Only practice repositories can be delivered here, not ${remote}.`)
  if (branch === null) return blocked('This folder isn’t on a branch.')

  const [hasBase, request] = await Promise.all([
    hasBranch(repository, wanted),
    pullRequests.from(repository, branch),
  ])
  const base = hasBase ? wanted : DEFAULT_BRANCH
  if (branch === base) return blocked(`This folder is on ${base} itself.`)
  const place = { ...known, base, request, detail: '' }
  if (dirty) return { ...place, status: 'needs_commit' }
  if (request && (await holds(repository, request, head))) return { ...place, status: 'published' }
  const old = [`^${begun}`, `^refs/remotes/origin/${base}`]
  const news = ['rev-list', '--max-count=1', '--ignore-missing', head, ...old]
  const isNew = (await askGit(cwd, news)) !== ''
  return { ...place, status: isNew ? 'ready' : 'no_changes' }
}

const hasBranch = async ({ path }: Repository, branch: string | null) =>
  (await askGit(path, ['rev-parse', '-q', '--verify', `refs/heads/${branch}`])) !== null

/** New commits of a task wait for the person's word like the first ones. */
const holds = async ({ path }: Repository, request: PullRequest, head: string) =>
  request.head === head ||
  (await askGit(path, ['merge-base', '--is-ancestor', head, request.head])) !== null
