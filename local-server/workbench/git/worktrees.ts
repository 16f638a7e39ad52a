import { existsSync } from 'node:fs'
import { mkdir, readdir, realpath, symlink } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import { findAgain, makeCopy, noteWhole, removeCopy } from '../../../node/git-copies'
import type { TaskFolder } from '../records'
import { askGit, git, gitToItsEnd } from './git'

const OWN_BRANCHES = 'brisel'

/** For a task whose branch nobody has named. Where a branch has the name of a folder, git makes none in that. */
export async function ownBranchName(name: string, folders: readonly TaskFolder[]) {
  const roots = folders.map(({ repository_root: root }) => root ?? '')
  const branch = ['rev-parse', '-q', '--verify', `refs/heads/${OWN_BRANCHES}`]
  const found = await Promise.all(roots.map((root) => askGit(root, branch)))
  return `${OWN_BRANCHES}${found.some(Boolean) ? '-' : '/'}${name}`
}

/** People may begin theirs with the same word, but not end them like these. */
export const isOwnBranch = (name: string) =>
  new RegExp(`^${OWN_BRANCHES}[/-].+-[\\da-f]{8}(-\\d+)?$`).test(name)

/** The note lies beside the copies, and not in one: its name is the copy's. */
const copyFor = <Branch extends string | null>(root: string, tree: string, branch: Branch) => ({
  root,
  tree,
  branch,
  note: join(dirname(dirname(tree)), 'begun', basename(tree)),
})

/**
 * Makes the copy in which a task works, on a branch of its own. It counts as whole only once the returned function
 * has come back.
 */
export async function addWorktree(folder: TaskFolder, tree: string, signal: AbortSignal) {
  const { source_path: source, repository_root: root, task_branch: branch } = folder
  if (root === null || branch === null) throw new Error(`${source} is in no repository.`)
  const copy = copyFor(root, tree, branch)
  await makeCopy(copy, folder.base_revision ?? 'HEAD', git, (cwd, args) =>
    gitToItsEnd(cwd, args, signal),
  )
  const place = join(tree, relative(root, await realpath(source)))
  await mkdir(place, { recursive: true })
  return { place, finish: () => noteWhole(copy) }
}

/** Programs can take away the file that leads from a copy to its repository. Its work would be lost to the person. */
export async function keepConnected(folder: TaskFolder) {
  const { source_path: source, workspace_path: place, repository_root: root } = folder
  if (folder.workspace_kind !== 'git_worktree' || root === null) return
  const within = await realpath(source).catch(() => null)
  const tree = within && join(place, relative(within, root))
  if (tree && !existsSync(join(tree, '.git'))) await findAgain({ root, tree }, git)
}

/** Where git finds what a task has handed over, so that it keeps it. */
export const handedRef = (taskId: string, at: number) => `refs/brisel/${taskId}/${at}`

/** The same for what that was compared with. */
export const beginningRef = (taskId: string, at: number) => `refs/brisel/${taskId}/${at}-beginning`

/** Removes the copy with all that its repository keeps for the task. */
export async function removeWorktree(
  root: string,
  tree: string,
  branch: string | null,
  taskId: string,
) {
  await removeCopy(copyFor(root, tree, branch), git)
  const refs = await askGit(root, ['for-each-ref', '--format=%(refname)', `refs/brisel/${taskId}`])
  for (const ref of refs?.split('\n').filter((line) => line !== '') ?? []) {
    await git(root, ['update-ref', '-d', ref])
  }
}

/** One folder through which a task reaches all of its folders, by their names. */
export async function linkFolders(desk: string, folders: readonly TaskFolder[]) {
  await mkdir(desk, { recursive: true, mode: 0o700 })
  const known = new Set(await readdir(desk))
  for (const { folder_name: name, workspace_path: path } of folders) {
    if (!known.has(name)) await symlink(path, join(desk, name), 'junction')
  }
}
