import { askGit } from './git'
import { withSettings } from './settings'

/** How git is asked about a folder: its environment, and words for `status` and `diff`. */
export interface Look {
  readonly env: Readonly<Record<string, string>>
  readonly flags: readonly string[]
}

/** Git itself passes by what is new in submodules. */
export const PLAIN_LOOK: Look = { env: {}, flags: ['--ignore-submodules=none'] }

/**
 * A look at a folder in which nobody works yet, and which may be a stranger's: git would run the filters
 * that its repository names, those of the repositories in it, and whatever is to fetch what is missing.
 * The person's own filters stay, such as those for large files.
 */
export async function cautiousLook(folder: string): Promise<Look> {
  const how = ['--includes', '--name-only', '-z', '--get-regexp', String.raw`^filter\.`]
  const told = await Promise.all(
    ['--local', '--worktree'].map((scope) => askGit(folder, ['config', scope, ...how])),
  )
  const names = told.flatMap((list) => list?.split('\0') ?? []).filter((name) => name !== '')
  const filters = new Set(names.map((name) => name.slice(0, name.lastIndexOf('.'))))
  const off = [...filters].flatMap((filter) => [
    [`${filter}.clean`, ''] as const,
    [`${filter}.smudge`, ''] as const,
    [`${filter}.process`, ''] as const,
    [`${filter}.required`, 'false'] as const,
  ])
  return {
    env: { ...withSettings(...off), GIT_ALLOW_PROTOCOL: 'none' },
    flags: ['--ignore-submodules=dirty'],
  }
}
