import { existsSync } from 'node:fs'
import { readFile, realpath, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { flushDisk, flushFolder, makeFolder } from './drafts'
import { isFile, namesIn, orIfMissing, removeClosed, writeWhole } from './files'

/** Runs git in a folder, as each program here does it. It fails where git refuses. */
type RunGit = (cwd: string, args: readonly string[]) => Promise<string>

/** A working copy of a repository for one task, on a branch of its own. */
export interface TaskCopy {
  /** The repository, or a folder in it. */
  readonly root: string
  readonly tree: string
  /** Null where the branch is not ours to touch. */
  readonly branch: string | null
  /** A file that stands as long as the copy is being made. */
  readonly note: string
}

const ask = (git: RunGit, cwd: string, args: readonly string[]) =>
  git(cwd, args).then(
    (output) => output.trimEnd(),
    () => null,
  )

/**
 * Makes a copy where there is none. It counts as whole only after `noteWhole`: one that was cut off before is
 * made anew. Copies without a note are whole. Where the branch is known, the copy goes on with what it holds.
 *
 * @param toItsEnd for what takes long
 * @returns whether its branch is new
 */
export async function makeCopy(
  copy: TaskCopy & { readonly branch: string },
  base: string,
  git: RunGit,
  toItsEnd: (cwd: string, args: readonly string[]) => Promise<unknown> = git,
): Promise<boolean> {
  const { root, tree, branch, note } = copy
  if (await isFile(note)) await forgetCopy(copy, git)
  if ((await findAgain(copy, git)) || existsSync(join(tree, '.git'))) return false
  await makeFolder(dirname(tree))
  // Git refuses a folder that holds anything, and a note would have it removed the next time.
  if ((await namesIn(tree)).length === 0) await writeWhole(note, '')
  const isKnown = await ask(git, root, ['rev-parse', '-q', '--verify', `refs/heads/${branch}`])
  const how = isKnown ? [tree, branch] : ['--no-track', '-b', branch, tree, base]
  await toItsEnd(root, ['worktree', 'add', '--quiet', '--force', ...how])
  return !isKnown
}

/** From now on the copy may hold work that is nowhere else. */
export async function noteWhole({ tree, note }: Pick<TaskCopy, 'tree' | 'note'>): Promise<void> {
  // Files that a power cut has emptied would count as the task's work, and empty the person's.
  await flushDisk(tree)
  await rm(note, { force: true })
  // A note that came back after a power cut would have the work removed.
  await flushFolder(dirname(note))
}

/** Git alone would go through links, and refuses a copy that was cut off. Then it need only forget it. */
async function forgetCopy({ root, tree, branch }: TaskCopy, git: RunGit): Promise<void> {
  await removeClosed(tree)
  await ask(git, root, ['worktree', 'remove', '--force', '--force', tree])
  if (branch === null) return
  const lock = await ask(git, root, ['rev-parse', '--git-path', `refs/heads/${branch}.lock`])
  if (lock) await rm(resolve(root, lock), { force: true })
}

/** Removes a copy. Its branch stays where it holds commits that are nowhere else. */
export async function removeCopy(copy: TaskCopy, git: RunGit): Promise<void> {
  const { root, branch, note } = copy
  // Git forgets only what it finds where it believes it to be.
  await findAgain(copy, git)
  await forgetCopy(copy, git)
  await rm(note, { force: true })
  if (branch === null || !(await holdsNothingOwn(root, branch, git))) return
  await git(root, ['branch', '-D', '--', branch]).catch(unlessInUse)
}

async function holdsNothingOwn(root: string, branch: string, git: RunGit): Promise<boolean> {
  const others = ['--not', `--exclude=${branch}`, '--branches', '--remotes', '--tags']
  return (await ask(git, root, ['rev-list', '--max-count=1', branch, ...others])) === ''
}

/** Who has it checked out in a folder of their own keeps it. */
const unlessInUse = (error: unknown) => {
  const isInUse = error instanceof Error && /checked out at|used by worktree/.test(error.message)
  if (!isInUse) throw error
}

/** Where the repository keeps what it knows of a copy, as that says itself. Null where it doesn't. */
export async function entryOf(tree: string): Promise<string | null> {
  const link = await readFile(join(tree, '.git'), 'utf8').catch(() => '')
  const [, entry] = /^gitdir: (.+)/.exec(link) ?? []
  return entry === undefined ? null : resolve(tree, entry)
}

/** Where the repository believes a copy to be. */
export async function treeKnownTo(entry: string): Promise<string | null> {
  const link = await orIfMissing(readFile(join(entry, 'gitdir'), 'utf8'), null)
  return link === null ? null : dirname(resolve(entry, link.trim()))
}

/** Also on Windows Git writes slashes, and knows a copy by `/.git` at the end. */
const asGitWrites = (path: string) => path.replaceAll(sep, '/')

/**
 * Leads a copy and its repository to each other. Git's own way to mend that would also lead other copies here, such
 * as those of a home that this one was copied from.
 */
export async function connectCopy(tree: string, entry: string): Promise<void> {
  const link = join(tree, '.git')
  await writeWhole(join(entry, 'gitdir'), `${asGitWrites(link)}\n`)
  await writeWhole(link, `gitdir: ${asGitWrites(entry)}\n`)
}

/**
 * Connects a copy with its repository where it leads elsewhere, as after both were moved, or has lost the file that
 * leads there.
 *
 * @returns whether the repository knows the copy
 */
export async function findAgain(
  { root, tree }: Pick<TaskCopy, 'root' | 'tree'>,
  git: RunGit,
): Promise<boolean> {
  const real = await realpath(tree).catch(() => null)
  const common = real && (await ask(git, root, ['rev-parse', '--git-common-dir']))
  if (!common) return false
  const entries = join(await realpath(resolve(root, common)), 'worktrees')
  const former = await entryOf(tree)
  const known = former === null ? await entryFor(real, entries) : join(entries, basename(former))
  if (known === null || (await treeKnownTo(known)) === null) return false
  const isThere = former !== null && (await realpath(former).catch(() => null)) === known
  if (!isThere) await connectCopy(real, known)
  return true
}

async function entryFor(tree: string, entries: string): Promise<string | null> {
  for (const name of await namesIn(entries)) {
    if ((await treeKnownTo(join(entries, name))) === tree) return join(entries, name)
  }
  return null
}
