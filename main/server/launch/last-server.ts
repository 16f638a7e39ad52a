import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { briselHome } from '../../home/brisel-home'

/**
 * The server that was started last. One that outlived a killed app may sit on a port at which nobody
 * would look again, or have none yet.
 */
interface LastServer {
  readonly port: number
  readonly pid: number
}

const recordPath = () => join(briselHome(), '.server_port')

export function lastServer(): LastServer | null {
  try {
    const [port = 0, pid = 0] = readFileSync(recordPath(), 'utf8').split(' ').map(Number)
    return Number.isInteger(port) && port > 0 && port < 65_536 ? { port, pid } : null
  } catch {
    return null
  }
}

export function rememberServer({ port, pid }: LastServer): void {
  try {
    writeFileSync(recordPath(), `${port} ${pid}\n`, { mode: 0o600 })
  } catch {
    // Where nothing can be kept, the next launch looks at its usual port alone.
  }
}
