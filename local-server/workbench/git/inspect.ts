import { realpath } from 'node:fs/promises'
import { isFolder, isFile } from '../../../node/files'
import { NEW_FILES } from './changes'
import { askGit } from './git'

/** What there is to know of a folder before somebody works in it. */
export interface Inspection {
  readonly path: string
  readonly exists: boolean
  readonly is_directory: boolean
  readonly is_git: boolean
  readonly repository_root: string | null
  readonly branch: string | null
  readonly revision: string | null
  readonly dirty: boolean
}

export async function inspect(path: string): Promise<Inspection> {
  const isDirectory = path !== '' && (await isFolder(path))
  const root = isDirectory ? await repositoryOf(path) : null
  const none = { repository_root: null, branch: null, revision: null, dirty: false }
  const exists = isDirectory || (path !== '' && (await isFile(path)))
  const known = { path, exists, is_directory: isDirectory, is_git: Boolean(root) }
  if (!root) return { ...known, ...none }
  const [branch, revision, changes] = await Promise.all([
    askGit(path, ['symbolic-ref', '--short', '-q', 'HEAD']),
    askGit(path, ['rev-parse', '-q', '--verify', 'HEAD']),
    askGit(path, ['status', '--porcelain', '-z', ...NEW_FILES]),
  ])
  return {
    ...known,
    repository_root: root,
    branch: branch || null,
    revision: revision || null,
    dirty: Boolean(changes),
  }
}

/**
 * The repository that keeps a folder. Some people have one around their whole home, which knows nothing
 * of the projects in it.
 */
async function repositoryOf(path: string): Promise<string | null> {
  const told = await askGit(path, ['rev-parse', '--show-toplevel'])
  if (!told) return null
  const root = await realpath(told)
  if (root === (await realpath(path))) return root
  // Names what HEAD holds of this folder; without a commit there is no telling.
  return (await askGit(path, ['ls-tree', '--name-only', 'HEAD'])) === '' ? null : root
}
