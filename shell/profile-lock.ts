import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** How long a browser may take to end after its app was killed, or while its app is quitting. */
const patienceMs = 15_000

/**
 * The browser marks its profile with a link that names the machine and process. One left over from a
 * crash, or copied from another machine, would keep it from starting; a living one means that the
 * app runs already.
 */
export async function freeProfile(userData: string): Promise<void> {
  const until = Date.now() + patienceMs
  while (isInUse(userData)) {
    if (Date.now() > until) throw new Error(`Another running app uses the folder ${userData}.`)
    await sleep(50)
  }
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    rmSync(join(userData, name), { force: true })
}

function isInUse(userData: string): boolean {
  const owner = readLink(join(userData, 'SingletonLock'))
  const [, host, pid] = /^(.*)-(\d+)$/.exec(owner) ?? []
  if (host !== hostname() || !pid) return false
  try {
    process.kill(Number(pid), 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

function readLink(path: string): string {
  try {
    return readlinkSync(path)
  } catch {
    return ''
  }
}
