import { spawn } from 'node:child_process'
import { realpath } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { AWAY_FROM_STRANGERS } from '../node/programs'
import { runsWhenOpened } from '../shared/runs-when-opened'

const OPENERS: Readonly<Partial<Record<NodeJS.Platform, string>>> = {
  darwin: 'open',
  win32: 'explorer.exe',
}

/** Opens a file, or an address, with the program that the person has chosen for its kind. One that is a program is shown. */
export async function openOnDesktop(path: string) {
  const real = await realpath(path).catch(() => path)
  if (runsWhenOpened(basename(real))) return showOnDesktop(path)
  return start([process.platform === 'win32' ? `"${path}"` : path])
}

/** Shows a file in its folder. Linux has no common way to select it, so the folder opens. */
export function showOnDesktop(path: string) {
  if (process.platform === 'darwin') return start(['-R', path])
  if (process.platform === 'win32') return start([`/select,"${path}"`])
  return start([dirname(path)])
}

/** A program that still runs by then has taken the file; it may run as long as its window. */
const TAKEN_MS = 3_000

/** Resolves false where there is no such program, or where it found none for this kind of file. */
const start = (args: readonly string[]) =>
  new Promise<boolean>((resolve) => {
    const opener = OPENERS[process.platform] ?? 'xdg-open'
    const child = spawn(opener, args, {
      ...AWAY_FROM_STRANGERS,
      detached: true,
      stdio: 'ignore',
      // Explorer reads its one argument by rules of its own, quotes included.
      windowsVerbatimArguments: true,
    })
    child.once('error', () => resolve(false))
    child.once('spawn', () => {
      child.unref()
      // Explorer ends with 1 whatever it did.
      setTimeout(resolve, process.platform === 'win32' ? 0 : TAKEN_MS, true).unref()
    })
    child.once('exit', (code) => resolve(code === 0 || process.platform === 'win32'))
  })
