import { NEW_FILES } from '../../../node/git'
import type { TaskFolder } from '../records'
import { bytesOf, listed } from './file-names'
import { askGit, git, gitBytes } from './git'

/** A folder whose files are looked at or committed. */
export type Tree = Pick<TaskFolder, 'workspace_path' | 'workspace_kind' | 'base_revision'>

type Environment = Readonly<Record<string, string>>

/**
 * Adds all that stands in a folder to an index, in a task's copy also what lies in repositories that came
 * into being there: they go with the copy. Those in a person's own folder stay what they are, and so do
 * submodules everywhere.
 */
export async function addAll(tree: Tree, env: Environment = {}, onlyNames = false) {
  const { workspace_path: cwd } = tree
  const isCopy = tree.workspace_kind === 'git_worktree'
  const submodules = (await submodulesIn(tree, env)).map(without)
  if (!onlyNames) await git(cwd, ['add', '--update', '--', '.', ...submodules], { env })
  const doors = isCopy ? await openRepositories(cwd, env) : []
  const closed = isCopy ? [] : (await repositoriesIn(cwd, env)).map(without)
  const how = onlyNames ? ['--intent-to-add'] : []
  try {
    await git(cwd, ['add', ...how, ...NEW_FILES, ...submodules, ...closed], { env })
  } finally {
    await forget(cwd, doors, env)
  }
}

const without = (path: string) => `:(exclude,literal)${path}`

/** Repositories below a folder that the one around them doesn't know, as `git clone` makes them. */
export async function repositoriesIn(cwd: string, env: Environment = {}) {
  const args = ['ls-files', '--others', '--exclude-standard', '-z', ...NEW_FILES]
  return listed(await gitBytes(cwd, args, { env }))
    .filter((path) => path.endsWith('/'))
    .map((path) => path.slice(0, -1))
}

/**
 * Git goes into another repository only where it knows a file in it already: one that is in the index
 * alone opens it.
 */
const DOOR = '.brisel-door'

async function openRepositories(cwd: string, env: Environment) {
  const doors: string[] = []
  for (;;) {
    // One can lie in another.
    const found = (await repositoriesIn(cwd, env)).map((path) => `${path}/${DOOR}`)
    const fresh = found.filter((door) => !doors.includes(door))
    if (fresh.length === 0) return doors
    const empty = (await gitBytes(cwd, ['hash-object', '--stdin'], { input: '' })).toString('utf8')
    const prefix = (await git(cwd, ['rev-parse', '--show-prefix'])).trimEnd()
    const entries = fresh.map((door) => `100644 ${empty.trim()}\t${prefix}${door}`)
    await git(cwd, ['update-index', '-z', '--index-info'], { env, input: lines(entries) })
    doors.push(...fresh)
  }
}

/** As git reads them with `-z`. */
export const lines = (names: readonly string[]) =>
  Buffer.concat(names.flatMap((name) => [bytesOf(name), Buffer.of(0)]))

/** Takes files out of an index, and leaves them where they are. */
async function forget(cwd: string, paths: readonly string[], env: Environment) {
  if (paths.length === 0) return
  await git(cwd, ['update-index', '--force-remove', '-z', '--stdin'], { env, input: lines(paths) })
}

/**
 * Commits of other repositories that this one names. One that was named in a task's copy, and in no
 * `.gitmodules`, is a mistake that would lose its files, and is taken back.
 */
async function submodulesIn(tree: Tree, env: Environment): Promise<readonly string[]> {
  const { workspace_path: cwd, base_revision: base } = tree
  const pointers = (await submodulesOf(cwd, env)).map(({ path }) => path)
  if (pointers.length === 0 || tree.workspace_kind !== 'git_worktree') return pointers
  const files = base === null ? Buffer.of() : await gitBytes(cwd, ['ls-tree', '-r', '-z', base])
  const begun = pointersIn(files).map(({ path }) => path)
  const declared = await declaredSubmodules(cwd)
  const isMeant = (path: string) => begun.includes(path) || declared.includes(path)
  const mistaken = pointers.filter((path) => !isMeant(path))
  await forget(cwd, mistaken, env)
  return pointers.filter(isMeant)
}

/** What an index names of other repositories. */
export const submodulesOf = async (cwd: string, env: Environment = {}) =>
  pointersIn(await gitBytes(cwd, ['ls-files', '--stage', '-z'], { env }))

/** Both kinds of list have the mode first, and the path after a tab. */
const pointersIn = (entries: Buffer) =>
  listed(entries)
    .filter((entry) => entry.startsWith('160000 '))
    .map((entry) => ({
      path: entry.slice(entry.indexOf('\t') + 1),
      commit: /[\da-f]{40,}/.exec(entry)?.[0] ?? '',
    }))

/** By their paths below the folder. */
async function declaredSubmodules(cwd: string): Promise<readonly string[]> {
  const up = (await git(cwd, ['rev-parse', '--show-cdup'])).trimEnd()
  const prefix = (await git(cwd, ['rev-parse', '--show-prefix'])).trimEnd()
  const how = ['config', '--file', `${up}.gitmodules`, '-z', '--get-regexp', String.raw`\.path$`]
  const told = (await askGit(cwd, how))?.split('\0') ?? []
  return told
    .map((line) => line.slice(line.indexOf('\n') + 1))
    .filter((path) => path !== '' && path.startsWith(prefix))
    .map((path) => path.slice(prefix.length))
}
