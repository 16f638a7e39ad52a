import { appendFile, open, readFile, truncate } from 'node:fs/promises'
import type { FileHandle } from 'node:fs/promises'
import { dirname } from 'node:path'
import { flushFolder } from '../../node/drafts'
import { orIfMissing, writeWhole } from '../../node/files'
import { oneAtATime } from '../../shared/turns'

/**
 * A conversation's messages, one JSON line each. New ones are appended, and pages are read from the
 * end of the file, so the newest page costs the same however long the conversation has become.
 */
export interface Message {
  readonly id: string
  readonly role: 'user' | 'assistant'
  readonly content: string
  readonly created_at: string
  readonly [field: string]: unknown
}

export interface MessagePage {
  readonly items: readonly Message[]
  readonly hasMore: boolean
  readonly nextBefore: string | null
}

export interface MessageLog {
  append(message: Message): Promise<void>
  page(limit: number, before: string | null): Promise<MessagePage>
  all(): Promise<readonly Message[]>
  /** All of them, or none where the file's bytes, read as Latin letters, don't fit. That takes a tenth of the time. */
  allWhere(fits: RegExp): Promise<readonly Message[]>
  /** Rewrites the log with what the change answers. */
  change(next: (messages: readonly Message[]) => readonly Message[]): Promise<void>
}

const CHUNK = 64 * 1024
const NEWLINE = 10

export function openMessageLog(path: string): MessageLog {
  const inTurn = oneAtATime()
  let whole = false
  const bytes = () => orIfMissing(readFile(path), Buffer.alloc(0))

  /** A killed server can leave half a line behind, which the next message must not continue. */
  async function mendTail() {
    const known = await bytes()
    const end = known.lastIndexOf(NEWLINE) + 1
    if (end < known.length) await truncate(path, end)
  }

  const all = async () => messagesIn(await bytes())

  return {
    append: (message) =>
      inTurn(async () => {
        const isFirst = !whole
        if (isFirst) await mendTail()
        // A full disk takes part of a line, too.
        whole = false
        await appendFile(path, `${JSON.stringify(message)}\n`, { mode: 0o600, flush: true })
        whole = true
        if (isFirst) await flushFolder(dirname(path))
      }),
    page: (limit, before) => inTurn(() => readPage(path, limit, before)),
    all: () => inTurn(all),
    allWhere: (fits) =>
      inTurn(async () => {
        const known = await bytes()
        return fits.test(known.toString('latin1')) ? messagesIn(known) : []
      }),
    change: (next) =>
      inTurn(async () => {
        const lines = next(await all()).map((message) => `${JSON.stringify(message)}\n`)
        await writeWhole(path, lines.join(''))
        whole = true
      }),
  }
}

const messagesIn = (bytes: Buffer) => bytes.toString('utf8').split('\n').flatMap(parseLine)

function parseLine(line: string): readonly Message[] {
  if (line === '') return []
  try {
    return [JSON.parse(line)]
  } catch {
    return []
  }
}

async function readPage(path: string, limit: number, before: string | null): Promise<MessagePage> {
  const none = { items: [], hasMore: false, nextBefore: null }
  const file = await orIfMissing(open(path, 'r'), null)
  if (!file) return none
  try {
    const end = before === null ? (await file.stat()).size : await findCursor(file, before)
    if (end === null) return none
    const { lines, start } = await readLinesBefore(file, end, limit)
    const items = lines.flatMap(parseLine)
    const first = items[0]
    const hasMore = start > 0 && first !== undefined
    return { items, hasMore, nextBefore: hasMore ? `${start}~${first.id}` : null }
  } finally {
    await file.close()
  }
}

/** Reads chunks from the end of the span towards its start until they hold enough whole lines. */
async function readLinesBefore(file: FileHandle, end: number, limit: number) {
  let chunks: Buffer[] = []
  let start = end
  let lineEnds = 0
  while (start > 0 && lineEnds <= limit) {
    const length = Math.min(CHUNK, start)
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, start - length)
    start -= length
    for (const byte of buffer) if (byte === NEWLINE) lineEnds += 1
    chunks = [buffer, ...chunks]
  }
  let bytes = Buffer.concat(chunks)
  let spare = lineEnds - limit
  while (spare > 0) {
    const cut = bytes.indexOf(NEWLINE) + 1
    bytes = bytes.subarray(cut)
    start += cut
    spare -= 1
  }
  return { lines: bytes.toString('utf8').split('\n'), start }
}

/**
 * A cursor names a place and the message that began there. When the log was rewritten since, the
 * message is looked for; when it is gone, there is no page.
 */
async function findCursor(file: FileHandle, cursor: string): Promise<number | null> {
  const [place = '', id = ''] = cursor.split(/~(.*)/s)
  const opening = Buffer.from(`{"id":${JSON.stringify(id)},`)
  const offset = Number(place)
  if (Number.isSafeInteger(offset) && offset >= 0) {
    const { buffer } = await file.read(Buffer.alloc(opening.length), 0, opening.length, offset)
    if (buffer.equals(opening)) return offset
  }
  const bytes = await file.readFile()
  if (bytes.subarray(0, opening.length).equals(opening)) return 0
  const found = bytes.indexOf(Buffer.concat([Buffer.from('\n'), opening]))
  return found === -1 ? null : found + 1
}
