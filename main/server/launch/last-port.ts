import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { briselHome } from '../../home/brisel-home'
import { replaceFileSync } from '../../system/write-file-atomic'

/**
 * Where the last server listened. One that outlived a killed app may sit on a port at which nobody
 * would look again.
 */
const recordPath = () => join(briselHome(), '.server_port')

export function lastServerPort(): number | null {
  try {
    const port = Number(readFileSync(recordPath(), 'utf8'))
    return Number.isInteger(port) && port > 0 && port < 65_536 ? port : null
  } catch {
    return null
  }
}

export function rememberServerPort(port: number): void {
  if (lastServerPort() === port) return
  try {
    replaceFileSync(recordPath(), `${port}\n`)
  } catch {
    // Where nothing can be kept, the next launch looks at its usual port alone.
  }
}
