import type { TaskFolder } from '../records'
import { TurnFailure } from '../turn'
import { addAll, type Tree } from './add-all'
import { withOwnIndex } from './changes'
import { git } from './git'
import { withSettings } from './settings'

/** For commits that only this server ever sees. Nobody has a key to sign them with. */
export const NOBODY = {
  GIT_AUTHOR_NAME: 'Brisel',
  GIT_AUTHOR_EMAIL: 'brisel@localhost',
  GIT_COMMITTER_NAME: 'Brisel',
  GIT_COMMITTER_EMAIL: 'brisel@localhost',
  ...withSettings(['commit.gpgSign', 'false']),
} as const

/** All files of a folder as they are now, as git keeps them. */
export const treeOf = (folder: Tree) =>
  withOwnIndex(folder.workspace_path, async (env) => {
    await addAll(folder, env)
    return (await git(folder.workspace_path, ['write-tree'], { env })).trim()
  })

/** Puts what is not committed in one folder into a fresh copy, which need not begin at the same place. */
export async function bringChanges(folder: Tree, { workspace_path: to }: TaskFolder) {
  const from = folder.workspace_path
  const tree = await treeOf(folder)
  const about = ['commit-tree', tree, '-p', 'HEAD', '-m', 'Changes that are not committed']
  const commit = (await git(from, about, { env: NOBODY })).trim()
  if ((await git(from, ['diff', '--name-only', 'HEAD', commit])) === '') return
  // Nobody has worked in the copy: what stands there is from a server that was killed just here.
  await git(to, ['reset', '--quiet', '--hard'])
  await git(to, ['clean', '--quiet', '--force', '-d', '--exclude=node_modules', '--', ':/'])
  await git(to, ['cherry-pick', '--no-commit', commit]).catch((error: unknown) => {
    const reason = error instanceof Error ? error.message : ''
    const words = `What is not committed in ${from} doesn’t fit onto the branch of this task.`
    throw new TurnFailure('local_changes_conflict', words, reason)
  })
  await git(to, ['reset', '--quiet'])
}
