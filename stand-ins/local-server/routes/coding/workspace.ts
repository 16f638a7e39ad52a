import { basename } from 'node:path'
import { json } from '../../../http/replies'
import { inspect } from '../../coding/git/inspect'
import { codingRoute } from './coding-route'

/** What the new-task screen asks of a folder before somebody works in it. */
export const workspaceRoutes = () => [
  codingRoute('GET /coding/workspace/inspect', async ({ query }) =>
    json(await inspect(query.get('path') ?? '')),
  ),
  codingRoute('GET /coding/workspace-modes', async ({ query }) =>
    json(await modesOf(query.get('path') ?? '')),
  ),
]

async function modesOf(path: string) {
  const { is_git: isGit, revision, is_directory: isFolder } = await inspect(path)
  if (revision !== null) {
    return { supported: ['in_place', 'worktree'], default: 'worktree', can_initialize_git: false }
  }
  const name = basename(path)
  return {
    supported: ['in_place'],
    default: 'in_place',
    can_initialize_git: isFolder,
    worktree_unavailable_code: isGit ? 'no_commits' : 'not_a_repository',
    worktree_unavailable_folder: name,
    worktree_unavailable_reason: isGit
      ? `${name} has no commits yet.`
      : `${name} is no Git repository.`,
  }
}
