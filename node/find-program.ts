import { accessSync, constants, readdirSync } from 'node:fs'
import { delimiter, isAbsolute, join, parse, resolve } from 'node:path'

/** What Windows starts. A file without such an ending is a script for other systems, as npm puts beside its own. */
const WINDOWS_ENDINGS = ['.exe', '.cmd', '.bat', '.com']

/**
 * Where a program of this computer is.
 *
 * @param cwd the folder that a name with a slash counts from
 */
export function findProgram(name: string, cwd?: string): string | undefined {
  if (name === '') return undefined
  const wanted = cwd !== undefined && /[/\\]/.test(name) ? resolve(cwd, name) : name
  const folders = isAbsolute(wanted) ? [''] : foldersOnPath()
  const endings = endingsFor(wanted)
  return folders
    .flatMap((folder) => endings.map((ending) => join(folder, wanted + ending)))
    .find((path) => {
      try {
        accessSync(path, constants.X_OK)
        return true
      } catch {
        return false
      }
    })
}

/**
 * How git is started in a folder. Windows looks for programs there first, where a stranger's may lie, so
 * that it gets the whole path.
 */
export function gitProgram(platform: NodeJS.Platform = process.platform): string {
  if (platform !== 'win32') return 'git'
  const path = findProgram('git.exe')
  if (path === undefined || !isAbsolute(path)) throw new Error('Git is not installed here.')
  return path
}

/**
 * What a command line of Windows needs in a folder that a stranger may have filled. Its interpreter looks there
 * first: a `git.cmd` would run in place of Git. A folder without such a namesake keeps its own ways, as scripts
 * that say `build.bat`.
 */
export function preferInstalled(
  folder: string,
  platform: NodeJS.Platform = process.platform,
): Readonly<Record<string, string>> {
  if (platform !== 'win32') return {}
  const programs = namesIn(folder)
    .map((name) => parse(name))
    .filter(({ ext }) => WINDOWS_ENDINGS.includes(ext.toLowerCase()))
  const hasNamesake = programs.some(({ name }) => findProgram(name) !== undefined)
  return hasNamesake ? { NoDefaultCurrentDirectoryInExePath: '1' } : {}
}

function namesIn(folder: string): readonly string[] {
  try {
    return readdirSync(folder)
  } catch {
    // Whatever is to run there will tell.
    return []
  }
}

/** On Windows an entry that is no whole path would lead to the working folder. */
const foldersOnPath = (): readonly string[] =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .filter((folder) => process.platform !== 'win32' || isAbsolute(folder))

function endingsFor(name: string): readonly string[] {
  if (process.platform !== 'win32') return ['']
  const isWhole = WINDOWS_ENDINGS.some((ending) => name.toLowerCase().endsWith(ending))
  return isWhole ? [''] : WINDOWS_ENDINGS
}
