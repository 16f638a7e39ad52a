import { accessSync, constants } from 'node:fs'
import { delimiter, isAbsolute, join, resolve } from 'node:path'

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
  const folders = isAbsolute(wanted) ? [''] : (process.env.PATH ?? '').split(delimiter)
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

function endingsFor(name: string): readonly string[] {
  if (process.platform !== 'win32') return ['']
  const isWhole = WINDOWS_ENDINGS.some((ending) => name.toLowerCase().endsWith(ending))
  return isWhole ? [''] : WINDOWS_ENDINGS
}
