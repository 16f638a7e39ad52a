import { realpath, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { runsWhenOpened } from '../../shared/runs-when-opened'

/** Whether the system may run what lies there, by its real name and not by that of a link to it. */
export async function startsProgram(path: string): Promise<boolean> {
  const real = await realpath(path).catch(() => path)
  if (runsWhenOpened(basename(real))) return true
  const info = await stat(real).catch(() => null)
  // A Mac opens these in a terminal.
  return extname(real) === '' && info?.isFile() === true && (info.mode & 0o111) !== 0
}
