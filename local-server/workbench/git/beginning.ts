import type { TaskFolder } from '../records'
import { askGit } from './git'

/**
 * What a task's changes are compared with. A copy can take in what others have done since it was made, by
 * `git pull` or a rebase. The person gets that by their own branch, so it is no work of the task's.
 *
 * @param base the commit that its copy was made from
 * @returns a commit, or a tree where no commit holds just that
 */
export async function beginningOf(folder: TaskFolder, base: string): Promise<string> {
  const { workspace_path: cwd, workspace_kind: kind, base_branch: branch } = folder
  if (kind !== 'git_worktree' || branch === null) return base
  // A merge can still be going on.
  const here = ['--ignore-missing', 'HEAD', 'MERGE_HEAD', `^${base}`]
  const since = linesOf(await askGit(cwd, ['rev-list', '--topo-order', '--parents', ...here]))
  if (since.length === 0) return base
  const known = (await tipsOf(cwd, branch)).map((tip) => `^${tip}`)
  const unshared = await askGit(cwd, ['rev-list', ...here, ...known])
  const own = new Set(linesOf(unshared))
  if (unshared === null || own.size === since.length) return base
  // What the task has pushed is still what it did.
  for (const commit of await madeIn(cwd)) own.add(commit)
  const [newest, ...others] = newestOf(since, own)
  if (newest === undefined) return base
  // Who has amended the commit that the task began at has no use for the old one.
  const dropped = ['rev-list', '--max-count=1', '--ignore-missing', base, '^HEAD', ...known]
  const isDropped = (await askGit(cwd, dropped)) !== ''
  return together(cwd, [newest, ...others, ...(isDropped ? [] : [base])])
}

const linesOf = (output: string | null): readonly string[] =>
  output?.split('\n').filter((line) => line !== '') ?? []

/** Where the person's branch is, here and on each remote. */
async function tipsOf(cwd: string, branch: string): Promise<readonly string[]> {
  const places = [`refs/heads/${branch}`, `refs/remotes/*/${branch}`]
  const told = await askGit(cwd, ['for-each-ref', '--format=%(refname)%0a%(upstream)', ...places])
  return [...new Set(linesOf(told))]
}

/** How git's log of a folder names steps that made a commit, and did not only go to one. */
const MADE =
  /^(commit|cherry-pick|revert|am)\b|\((pick|reword|edit|squash|fixup|continue)\): |: Merge made by /

async function madeIn(cwd: string): Promise<readonly string[]> {
  const steps = linesOf(await askGit(cwd, ['log', '--walk-reflogs', '--format=%H %gs', 'HEAD']))
  return steps.flatMap((step) => {
    const at = step.indexOf(' ')
    return MADE.test(step.slice(at + 1)) ? [step.slice(0, at)] : []
  })
}

/** Of the others' commits those that no other one of them holds. */
function newestOf(since: readonly string[], own: ReadonlySet<string>): readonly string[] {
  const held = new Set<string>()
  const newest: string[] = []
  for (const line of since) {
    const [commit = '', ...parents] = line.split(' ')
    const isHeld = held.has(commit)
    if (!isHeld && own.has(commit)) continue
    if (!isHeld) newest.push(commit)
    for (const parent of parents) held.add(parent)
  }
  return newest
}

/** The person may have commits that they have not pushed, beside those of the others. */
async function together(cwd: string, [newest, ...more]: readonly [string, ...string[]]) {
  const apart = linesOf(await askGit(cwd, ['merge-base', '--independent', newest, ...more]))
  const [one = newest, other] = apart
  if (other === undefined) return one
  // Both have changed the same lines, or git is older than this question.
  return (await askGit(cwd, ['merge-tree', '--write-tree', one, other])) ?? newest
}
