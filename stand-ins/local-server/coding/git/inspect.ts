import { realpath } from 'node:fs/promises'
import { isFolder, isFile } from '../../../files'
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
  const root = isDirectory ? await askGit(path, ['rev-parse', '--show-toplevel']) : null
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
    repository_root: await realpath(root),
    branch: branch || null,
    revision: revision || null,
    dirty: Boolean(changes),
  }
}
