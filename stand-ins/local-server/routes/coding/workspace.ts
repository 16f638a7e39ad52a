import { basename } from 'node:path'
import { text } from '../../../http/calls'
import { json } from '../../../http/replies'
import type { Coding } from '../../coding/coding'
import { initializeGit } from '../../coding/git/commit'
import { inspect } from '../../coding/git/inspect'
import { Refusal } from '../../coding/refusal'
import { codingRoute } from './coding-route'

/** What the new-task screen asks of a folder before somebody works in it. */
export const workspaceRoutes = ({ cleanUp }: Coding) => [
  codingRoute('GET /coding/workspace/inspect', async ({ query }) =>
    json(await inspect(query.get('path') ?? '')),
  ),
  codingRoute('GET /coding/workspace-modes', async ({ query }) =>
    json(await modesOf(query.get('path') ?? '')),
  ),
  codingRoute('POST /coding/workspace/initialize-git', async (call) => {
    const path = text((await call.json()).path)
    const { is_directory: isFolder, revision } = await inspect(path)
    if (!isFolder) throw new Refusal(404, 'This folder is not there any more.')
    if (revision === null) await initializeGit(path)
    return json(await modesOf(path))
  }),
  codingRoute('GET /coding/workspace-cleanup', () => json(cleanUp.state())),
  codingRoute('POST /coding/workspace-cleanup/retry', () => {
    cleanUp.retry()
    return json(cleanUp.state())
  }),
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
