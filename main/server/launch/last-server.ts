import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { folderNumber } from '../../../shell/folder-number'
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

function readRecord(): (LastServer & { readonly folder: string | undefined }) | null {
  try {
    // The line's end tells that nothing of it is missing. Older versions name no folder.
    const [, port, pid, folder] =
      /^(\d+) (\d+)(?: (\d+))?\n$/.exec(readFileSync(recordPath(), 'utf8')) ?? []
    return port === undefined || Number(port) > 65_535
      ? null
      : { port: Number(port), pid: Number(pid), folder }
  } catch {
    return null
  }
}

/** Whether the server that is noted here is that of the home from which this one was copied. It may be at work. */
export function isCopiedHome(): boolean {
  const folder = readRecord()?.folder
  return folder !== undefined && folder !== folderNumber(briselHome())
}

export function lastServer(): LastServer | null {
  const record = isCopiedHome() ? null : readRecord()
  return record && { port: record.port, pid: record.pid }
}

export function rememberServer({ port, pid }: LastServer): void {
  try {
    replaceFileSync(recordPath(), `${port} ${pid} ${folderNumber(briselHome())}\n`)
  } catch {
    // Where nothing can be kept, the next launch looks at its usual port alone.
  }
}
