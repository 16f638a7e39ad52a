import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { briselHome } from '../../home/brisel-home'
import { replaceFileSync } from '../../../node/write-file-atomic'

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
    // The line's end tells that nothing of it is missing.
    const [, port, pid] = /^(\d+) (\d+)\n$/.exec(readFileSync(recordPath(), 'utf8')) ?? []
    return port === undefined || Number(port) > 65_535
      ? null
      : { port: Number(port), pid: Number(pid) }
  } catch {
    return null
  }
}

export function rememberServer({ port, pid }: LastServer): void {
  try {
    replaceFileSync(recordPath(), `${port} ${pid}\n`)
  } catch {
    // Where nothing can be kept, the next launch looks at its usual port alone.
  }
}
