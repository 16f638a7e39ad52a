import { realpath } from 'node:fs/promises'
import { homedir, userInfo } from 'node:os'
import { dirname, relative } from 'node:path'
import { leadsInside } from './files'

/** Windows' git takes paths of up to 260 characters, unless it is told otherwise. */
export const LONG_PATHS: readonly string[] =
  process.platform === 'win32' ? ['-c', 'core.longpaths=true'] : []

/** A repository can come from anybody, and names programs that run as soon as somebody looks at it. */
export const QUIETLY: readonly string[] = [
  '-c',
  'core.fsmonitor=',
  '-c',
  'core.hooksPath=/dev/null',
  // Nor may a file be refused for its line ends.
  '-c',
  'core.safecrlf=false',
  // A commit with a signature would have the repository's program check it.
  '-c',
  'log.showSignature=false',
  '-c',
  'format.pretty=medium',
  // Git would compare inside of submodules with the programs that they name.
  '-c',
  'diff.submodule=short',
]

/** Some people's filters are modules of Python, which would take them, and all that they use, from the folder around it. */
export const QUIET_VARIABLES: Readonly<Record<string, string>> = { PYTHONSAFEPATH: '1' }

/** Packages are no changes, also where nobody told the repository to ignore them. */
export const NEW_FILES: readonly string[] = [
  '--',
  '.',
  ':(exclude,glob)**/node_modules/**',
  ':(exclude,glob)**/node_modules',
]

/** A first commit of the home folder, or of one around it, would take in keys and all else that a person has. */
export async function holdsMoreThanProject(folder: string): Promise<boolean> {
  const [path = folder, ...homes] = await Promise.all(
    [folder, ...homeFolders()].map((one) => realpath(one).catch(() => one)),
  )
  return path === dirname(path) || homes.some((home) => leadsInside(relative(path, home)))
}

/** This program can have been given another one than the person's. */
function homeFolders(): readonly string[] {
  try {
    return [homedir(), userInfo().homedir]
  } catch {
    return [homedir()]
  }
}
