import { mkdir, readdir, realpath, rm, symlink } from 'node:fs/promises'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { flushDisk, flushFolder, makeFolder } from '../../../node/drafts'
import { isFile, isFolder, namesIn, writeWhole } from '../../../node/files'
import type { TaskFolder } from '../records'
import { askGit, git, GitError, gitToItsEnd } from './git'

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

/**
 * Makes the copy in which a task works, on a branch of its own. It counts as whole only after
 * `noteWhole`: one that was cut off before is made anew. Copies without a note are whole.
 *
 * @returns where the folder of the task is in that copy
 */
export async function addWorktree(folder: TaskFolder, tree: string, signal: AbortSignal) {
  const { source_path: source, repository_root: root, task_branch: branch } = folder
  if (root === null || branch === null) throw new Error(`${source} is in no repository.`)
  const wasCut = await isFile(noteBeside(tree))
  if (wasCut) await forgetCopy(root, tree, branch)
  // In a worktree this is a file that names the repository.
  if (!(await isFile(join(tree, '.git')))) {
    await makeFolder(dirname(tree))
    // Git refuses a folder that holds anything, and a note would have it removed the next time.
    if ((await namesIn(tree)).length === 0) await writeWhole(noteBeside(tree), '')
    const isKnown = await askGit(root, ['rev-parse', '-q', '--verify', `refs/heads/${branch}`])
    const base = folder.base_revision ?? 'HEAD'
    const how = isKnown ? [tree, branch] : ['--no-track', '-b', branch, tree, base]
    await gitToItsEnd(root, ['worktree', 'add', '--quiet', '--force', ...how], signal)
  }
  const place = join(tree, relative(root, await realpath(source)))
  await mkdir(place, { recursive: true })
  return place
}

/** Beside the copies, and not in one: its name is the copy's. */
const noteBeside = (tree: string) => join(dirname(dirname(tree)), 'begun', basename(tree))

/** From now on the copy may hold work that is nowhere else. */
export async function noteWhole(tree: string) {
  const note = noteBeside(tree)
  // Files that a power cut has emptied would count as the task's work, and empty the person's.
  await flushDisk(tree)
  await rm(note, { force: true })
  // A note that came back after a power cut would have the work removed.
  await flushFolder(dirname(note))
}

/** Git alone would go through links, and refuses a copy that was cut off. Then it need only forget it. */
async function forgetCopy(root: string, tree: string, branch: string | null) {
  await rm(tree, { recursive: true, force: true, maxRetries: 3 })
  await askGit(root, ['worktree', 'remove', '--force', '--force', tree])
  if (branch === null) return
  const lock = await askGit(root, ['rev-parse', '--git-path', `refs/heads/${branch}.lock`])
  if (lock) await rm(resolve(root, lock), { force: true })
}

/** Where git finds what a task has handed over, so that it keeps it. */
export const handedRef = (taskId: string, at: number) => `refs/brisel/${taskId}/${at}`

/** The same for what that was compared with. */
export const beginningRef = (taskId: string, at: number) => `refs/brisel/${taskId}/${at}-beginning`

/** Removes the copy. Its branch stays where it holds commits that are nowhere else. */
export async function removeWorktree(
  root: string,
  tree: string,
  branch: string | null,
  taskId: string,
) {
  await forgetCopy(root, tree, branch)
  if (!(await isFolder(root))) return
  const refs = await askGit(root, ['for-each-ref', '--format=%(refname)', `refs/brisel/${taskId}`])
  for (const ref of refs?.split('\n').filter((line) => line !== '') ?? []) {
    await git(root, ['update-ref', '-d', ref])
  }
  if (branch !== null && (await holdsNothingOwn(root, branch))) {
    await git(root, ['branch', '-D', '--', branch]).catch(unlessInUse)
  }
}

/** Who has it checked out in a folder of their own keeps it. */
const unlessInUse = (error: unknown) => {
  const isInUse = error instanceof GitError && /checked out at|used by worktree/.test(error.message)
  if (!isInUse) throw error
}

async function holdsNothingOwn(root: string, branch: string) {
  const others = ['--not', `--exclude=${branch}`, '--branches', '--remotes', '--tags']
  return (await askGit(root, ['rev-list', '--max-count=1', branch, ...others])) === ''
}

/** One folder through which a task reaches all of its folders, by their names. */
export async function linkFolders(desk: string, folders: readonly TaskFolder[]) {
  await mkdir(desk, { recursive: true, mode: 0o700 })
  const known = new Set(await readdir(desk))
  for (const { folder_name: name, workspace_path: path } of folders) {
    if (!known.has(name)) await symlink(path, join(desk, name), 'junction')
  }
}
