import { realpath } from 'node:fs/promises'
import { isFolder, isFile } from '../../../node/files'
import { NEW_FILES } from '../../../node/git'
import type { ChangedFile } from '../../../shared/answers/coding/review'
import type { Inspection } from '../../../shared/answers/coding/computers'
import { changesOf } from './changes'
import { cautiousLook, PLAIN_LOOK, type Look } from './cautious'
import { askGit, git, GitError } from './git'

export async function inspect(path: string): Promise<Inspection> {
  const isDirectory = path !== '' && (await isFolder(path))
  const { env, flags } = isDirectory ? await cautiousLook(path) : PLAIN_LOOK
  const root = isDirectory ? await repositoryOf(path, env) : null
  const none = { repository_root: null, branch: null, revision: null, dirty: false }
  const refusal = isDirectory && !root ? await refusalOf(path, env) : null
  const exists = isDirectory || (path !== '' && (await isFile(path)))
  const known = { path, exists, is_directory: isDirectory, is_git: Boolean(root), refusal }
  if (!root) return { ...known, ...none }
  const [branch, revision, changes] = await Promise.all([
    askGit(path, ['symbolic-ref', '--short', '-q', 'HEAD'], { env }),
    askGit(path, ['rev-parse', '-q', '--verify', 'HEAD'], { env }),
    askGit(path, ['status', ...AS_LIST, ...flags, ...NO_SUBMODULES, ...NEW_FILES], { env }),
  ])
  return {
    ...known,
    repository_root: root,
    branch: branch || null,
    revision: revision || null,
    dirty: Boolean(changes),
  }
}

/** Some have told git not to name new files. A task's work can be all new. */
export const AS_LIST = ['--porcelain', '-z', '--untracked-files=normal']

/** No commit here takes up what is new in them. */
const NO_SUBMODULES = ['--ignore-submodules=all']

/** What has changed in a person's folder since their last commit, told as if it were a task's. */
export async function changesIn(folder: {
  readonly id: string
  readonly name: string
  readonly path: string
}): Promise<readonly ChangedFile[]> {
  const { id, name, path } = folder
  const asTask = {
    folder_id: id,
    folder_name: name,
    source_path: path,
    workspace_path: path,
    workspace_kind: 'direct_folder' as const,
    repository_root: null,
    base_revision: (await inspect(path)).revision,
    base_branch: null,
    task_branch: null,
    source_dirty: false,
  }
  return changesOf(asTask, await cautiousLook(path))
}

/** Such as that it is damaged. Null where there is no repository. */
const refusalOf = (path: string, env: Look['env']) =>
  git(path, ['rev-parse', '--show-toplevel'], { env }).then(
    () => null,
    (error: unknown) =>
      error instanceof GitError && !/not a git repository|safe\.bareRepository/i.test(error.message)
        ? inFewerWords(error.message)
        : null,
  )

/** Git's advice for a repository of another user is a page of text. What helps is its last line. */
function inFewerWords(refusal: string): string {
  const command = /git config .*safe\.directory .+/.exec(refusal)?.[0]
  return command === undefined
    ? refusal
    : `This repository belongs to another user, so Git leaves it alone. If you trust it, run: ${command}`
}

/**
 * The repository that keeps a folder. Some people have one around their whole home, which knows nothing
 * of the projects in it.
 */
async function repositoryOf(path: string, env: Look['env']): Promise<string | null> {
  const told = await askGit(path, ['rev-parse', '--show-toplevel'], { env })
  if (!told) return null
  const root = await realpath(told)
  if (root === (await realpath(path))) return root
  // Names what HEAD holds of this folder; without a commit there is no telling.
  return (await askGit(path, ['ls-tree', '--name-only', 'HEAD'], { env })) === '' ? null : root
}
