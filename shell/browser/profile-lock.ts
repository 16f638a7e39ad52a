import { spawnSync } from 'node:child_process'
import { readFileSync, readlinkSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** How long a browser may take to end after its app was killed, or while its app is quitting. */
const patienceMs = 60_000

/**
 * The browser marks its profile with a link that ends in the number of its process. One left over from
 * a crash would keep it from starting; a living browser means that the app runs already.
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

/** Another program may have the number by now, so its command must name the profile. */
function isInUse(userData: string): boolean {
  try {
    const [, pid] = /-(\d+)$/.exec(readlinkSync(join(userData, 'SingletonLock'))) ?? []
    return pid !== undefined && commandOf(pid).includes(userData)
  } catch {
    return false
  }
}

const commandOf = (pid: string): string =>
  process.platform === 'linux'
    ? readFileSync(`/proc/${pid}/cmdline`, 'utf8')
    : spawnSync('ps', ['-o', 'command=', '-p', pid], { encoding: 'utf8' }).stdout
