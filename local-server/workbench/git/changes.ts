import { copyFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { inPassingFolder, orIfMissing } from '../../../node/files'
import type { TaskFolder } from '../records'
import { PLAIN_LOOK, type Look } from './cautious'
import { askGit, git, GitError } from './git'

/** One changed file of a task, by the names that the page reads. */
export interface ChangedFile {
  readonly folder_id: string
  readonly folder_name: string
  readonly path: string
  readonly status: string
  readonly additions: number
  readonly deletions: number
  readonly binary: boolean
  readonly patch: string
  readonly staged: boolean
  readonly unstaged: boolean
}

/** Packages are no changes, also where nobody told the repository to ignore them. */
export const NEW_FILES = [
  '--',
  '.',
  ':(exclude,glob)**/node_modules/**',
  ':(exclude,glob)**/node_modules',
]

/** All that is different from where the task began: committed, staged, or just written. */
export async function changesOf(
  folder: TaskFolder,
  look = PLAIN_LOOK,
): Promise<readonly ChangedFile[]> {
  const { workspace_path: cwd, base_revision: base } = folder
  if (base === null || cwd === '') return []
  return withOwnIndex(cwd, async (index) => {
    const env = { ...look.env, ...index }
    await git(cwd, ['add', '--intent-to-add', ...NEW_FILES], { env }).catch(unlessNothingThere)
    const compare = ['diff', ...AS_WRITTEN_HERE, ...look.flags]
    const [counts, patches, states] = await Promise.all([
      git(cwd, [...compare, '--numstat', '-z', base, '--', '.'], { env }),
      patchesOf(cwd, [...compare, base, '--', '.'], env),
      statesOf(cwd, look),
    ])
    return counts
      .split('\0')
      .filter((line) => line !== '')
      .map((line) => {
        const [, added = '', deleted = '', path = ''] = /^(\S+)\t(\S+)\t(.*)$/s.exec(line) ?? []
        const patch = patches.get(path) ?? ''
        return {
          folder_id: folder.folder_id,
          folder_name: folder.folder_name,
          path,
          status: /^new file mode/m.test(head(patch))
            ? 'A'
            : /^deleted file/m.test(head(patch))
              ? 'D'
              : 'M',
          additions: Number(added) || 0,
          deletions: Number(deleted) || 0,
          binary: added === '-',
          patch: added === '-' ? '' : patch,
          staged: false,
          unstaged: false,
          ...states.get(path),
        }
      })
  })
}

/** Whatever the person has set up for their own eyes. */
export const AS_WRITTEN_HERE = [
  '--no-renames',
  '--no-ext-diff',
  '--no-textconv',
  '--no-color',
  '--src-prefix=a/',
  '--dst-prefix=b/',
  '--relative',
]

const head = (patch: string) => patch.slice(0, 2000).split('\n@@ ')[0] ?? ''

/** New files are compared through an index of our own: the person's says what they have staged. */
export async function withOwnIndex<T>(
  cwd: string,
  work: (env: Readonly<Record<string, string>>) => Promise<T>,
): Promise<T> {
  const theirs = resolve(
    cwd,
    await git(cwd, ['rev-parse', '--git-path', 'index']).then((path) => path.trimEnd()),
  )
  return inPassingFolder(async (folder) => {
    const index = join(folder, 'index')
    // With what git knows of the files already, it need not read them all.
    await orIfMissing(copyFile(theirs, index), undefined)
    return work({ GIT_INDEX_FILE: index })
  })
}

const unlessNothingThere = (error: unknown) => {
  if (!(error instanceof GitError && /did not match any files/.test(error.message))) throw error
}

/** By path. Empty where there are more than anybody reads: the list with its counts still stands. */
async function patchesOf(
  cwd: string,
  args: readonly string[],
  env: Readonly<Record<string, string>>,
) {
  const all = await git(cwd, ['-c', 'core.quotePath=false', ...args], { env }).catch(
    (error: unknown) => {
      if (error instanceof GitError && error.code === TOO_MUCH) return ''
      throw error
    },
  )
  const patches = all.split(/^(?=diff --git )/m).filter((patch) => patch !== '')
  return new Map(patches.map((patch) => [pathIn(patch), patch]))
}

const TOO_MUCH = 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER'

/** Both names are the same where renames are told as two changes. */
function pathIn(patch: string) {
  const line = patch.slice('diff --git '.length, patch.indexOf('\n'))
  if (!line.startsWith('"')) return line.slice('a/'.length, (line.length - 1) / 2)
  const quoted = line.slice(0, (line.length - 1) / 2)
  return quoted.slice('"a/'.length, -1).replaceAll(/\\([abfnrtv"\\]|\d{3})/g, unescaped)
}

const SIGNS: Readonly<Record<string, string>> = {
  t: '\t',
  n: '\n',
  r: '\r',
  a: '\x07',
  b: '\b',
  f: '\f',
  v: '\v',
}

const unescaped = (_: string, sign: string) =>
  sign.length === 3 ? String.fromCharCode(Number.parseInt(sign, 8)) : (SIGNS[sign] ?? sign)

/** What the person's own index says of each file. */
async function statesOf(cwd: string, { env, flags }: Look) {
  const prefix = ((await askGit(cwd, ['rev-parse', '--show-prefix'])) ?? '').trim()
  const args = ['status', '--porcelain', '-z', '--no-renames', '--untracked-files=all', ...flags]
  const lines = (await git(cwd, [...args, ...NEW_FILES], { env }))
    .split('\0')
    .filter((line) => line !== '')
  return new Map(
    lines.map((line) => {
      const [staged = ' ', unstaged = ' '] = line
      const path = line.slice(3 + prefix.length)
      return [path, { staged: !' ?'.includes(staged), unstaged: unstaged !== ' ' }] as const
    }),
  )
}
