import { rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import type { TaskFolder } from '../records'
import { Refusal } from '../refusal'
import { NEW_FILES } from './changes'
import { askGit, git, LITERALLY } from './git'
import { inspect } from './inspect'
import { OWN_BRANCHES } from './worktrees'

/** Commits all that stands in the folder, with what the person wrote themselves. */
export async function commitAll(
  { workspace_path: cwd }: Pick<TaskFolder, 'workspace_path'>,
  message: string,
  env: Readonly<Record<string, string>>,
): Promise<boolean> {
  await git(cwd, ['add', '--update', '--', '.'])
  await git(cwd, ['add', ...NEW_FILES])
  const isStaged = (await askGit(cwd, ['diff', '--cached', '--quiet'])) === null
  if (isStaged)
    await git(cwd, ['commit', '--quiet', `--message=${message}`], { env, withHooks: true })
  return isStaged
}

/** Git itself knows: one that begins like an option is none. */
export async function checkBranchName(cwd: string, name: string) {
  const isName = (await askGit(cwd, ['check-ref-format', '--branch', name])) === name
  if (!isName) throw new Refusal(400, `“${name}” is no name for a branch.`)
}

export async function switchToNewBranch(
  { workspace_path: cwd, task_branch: old }: TaskFolder,
  name: string,
) {
  await checkBranchName(cwd, name)
  await git(cwd, ['switch', '--quiet', '--create', name])
  // The new one holds all that this had.
  if (old?.startsWith(OWN_BRANCHES)) await askGit(cwd, ['branch', '-D', '--', old])
}

export const FILE_ACTIONS = ['stage', 'unstage', 'discard'] as const
export type FileAction = (typeof FILE_ACTIONS)[number]

/** @param path of a file that was seen to be changed, below the folder */
export async function reviewFile(
  { workspace_path: cwd }: TaskFolder,
  path: string,
  action: FileAction,
) {
  const on = (...args: readonly string[]) => git(cwd, [LITERALLY, ...args, '--', path])
  const isCommitted = (await askGit(cwd, ['cat-file', '-e', `HEAD:./${path}`])) !== null
  switch (action) {
    case 'stage':
      await on('add', '--all')
      return
    case 'unstage':
      await on('reset', '--quiet')
      return
    case 'discard':
      if (isCommitted) {
        await on('restore', '--source=HEAD', '--staged', '--worktree')
        return
      }
      await on('rm', '--cached', '--quiet', '--force', '--ignore-unmatch')
      await rm(join(cwd, path), { force: true })
  }
}

/** For the first commit of a folder whose person has told git no name. */
const NOBODY = ['-c', 'user.name=Brisel', '-c', 'user.email=brisel@localhost'] as const

/** Makes a repository of a folder, with a first commit: copies for tasks need one to begin from. */
export async function initializeGit(folder: string) {
  const path = resolve(folder)
  if (path === homedir() || path === dirname(path)) {
    throw new Refusal(409, 'This folder holds far more than a project. Choose the project’s own.')
  }
  const { is_git: isRepository } = await inspect(path)
  if (!isRepository) await git(path, ['init', '--quiet'])
  await git(path, ['add', ...NEW_FILES])
  const isKnown = (await askGit(path, ['config', 'user.email'])) !== null
  const commit = ['commit', '--quiet', '--no-verify', '--allow-empty', '--message=First commit']
  await git(path, [...(isKnown ? [] : NOBODY), ...commit])
}
