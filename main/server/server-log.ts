import { createWriteStream, mkdirSync, openSync, renameSync, type WriteStream } from 'node:fs'
import { dirname, join } from 'node:path'
import { folderPath } from '../../shell/application'
import { briselHome, buildKind } from '../home/brisel-home'

export const getServerLogPath = (): string =>
  join(
    buildKind() === 'prod' ? folderPath('logs') : join(briselHome(), 'logs'),
    'brisel-server.log',
  )

/** In characters: enough for the last words of a server that failed. */
const TAIL_LENGTH = 32 * 1024
/** A server runs for weeks. Its file and the one before it take twice as much at most. */
const FILE_LENGTH = 16 * 1024 * 1024

/**
 * What one start attempt's server prints: a tail for the help panel and a file for support. Each
 * attempt has its own, so the late output of a replaced server reaches nobody.
 */
export interface ServerLog {
  readonly tail: () => string
  readonly write: (text: string) => void
  /** A line of the app's own about the server's process. */
  readonly note: (event: string, message: string, fields: Readonly<Record<string, unknown>>) => void
  readonly end: () => void
}

let current: WriteStream | null = null

/** The file is best effort: a full disk or a locked folder never stops a start. */
function openStream(path: string): WriteStream | null {
  current?.end()
  current = null
  try {
    mkdirSync(dirname(path), { recursive: true })
    try {
      renameSync(path, `${path}.1`)
    } catch {
      // A first launch has nothing to keep.
    }
    const stream = createWriteStream(path, { fd: openSync(path, 'w', 0o600) })
    stream.on('error', () => {
      if (current === stream) current = null
    })
    current = stream
  } catch {
    current = null
  }
  return current
}

export function openServerLog(path = getServerLogPath()): ServerLog {
  let stream = openStream(path)
  let length = 0
  let tail = ''
  const toFile = (text: string) => {
    if (stream === null || current !== stream) return
    if (length >= FILE_LENGTH) {
      stream = openStream(path)
      length = 0
    }
    stream?.write(text)
    length += text.length
  }
  return {
    tail: () => tail,
    write(text) {
      tail = (tail + text).slice(-TAIL_LENGTH)
      toFile(text)
    },
    note(event, message, fields) {
      const header = { logged_at: new Date().toISOString(), logger: 'main.server-process' }
      toFile(`${JSON.stringify({ ...header, log_level: 'ERROR', event, message, ...fields })}\n`)
    },
    end() {
      if (stream === null || current !== stream) return
      stream.end()
      current = null
    },
  }
}
