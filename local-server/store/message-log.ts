import { appendFile, open, readFile } from 'node:fs/promises'
import type { FileHandle } from 'node:fs/promises'
import { dirname } from 'node:path'
import { flushFolder } from '../../node/drafts'
import { orIfMissing, writeWhole } from '../../node/files'
import { linesOf } from '../../node/lines'
import { isRecord, isString, isText, parseJson } from '../../shared/json'
import { oneAtATime } from '../../shared/queues'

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
  /** Those whose line fits, with its bytes read as Latin letters. It takes a fraction of the time. */
  allWhere(fits: RegExp): Promise<readonly Message[]>
  /** Rewrites the log with what the change answers. */
  change(next: (messages: readonly Message[]) => readonly Message[]): Promise<void>
  /** How often it was written since the start. */
  changes(): number
}

const CHUNK = 64 * 1024
/** Of very long messages a page holds fewer, but not less than these. */
const ENOUGH_BYTES = 4 * 1024 * 1024
const FEWEST = 10
const NEWLINE = 10

export function openMessageLog(path: string): MessageLog {
  const inTurn = oneAtATime()
  let whole = false
  let changes = 0
  const bytes = () => orIfMissing(readFile(path), Buffer.alloc(0))

  /** A killed server can leave half a line behind, which the next message must not continue. */
  async function mendTail() {
    const file = await orIfMissing(open(path, 'r+'), null)
    if (!file) return
    try {
      const { size } = await file.stat()
      const end = await endOfLines(file, size)
      if (end < size) await file.truncate(end)
    } finally {
      await file.close()
    }
  }

  const all = async () => messagesIn(await bytes())

  return {
    changes: () => changes,
    append: (message) =>
      inTurn(async () => {
        const isFirst = !whole
        if (isFirst) await mendTail()
        // A full disk takes part of a line, too.
        whole = false
        await appendFile(path, `${JSON.stringify(message)}\n`, { mode: 0o600, flush: true })
        whole = true
        changes += 1
        if (isFirst) await flushFolder(dirname(path))
      }),
    page: (limit, before) => inTurn(() => readPage(path, limit, before)),
    all: () => inTurn(all),
    allWhere: (fits) =>
      inTurn(async () => {
        const lines = linesOf(await bytes()).filter((line) => fits.test(line.toString('latin1')))
        return lines.flatMap((line) => parseLine(line.toString('utf8')))
      }),
    change: (next) =>
      inTurn(async () => {
        const lines = next(await all()).map((message) =>
          Buffer.from(`${JSON.stringify(message)}\n`),
        )
        await writeWhole(path, Buffer.concat(lines))
        whole = true
        changes += 1
      }),
  }
}

const messagesIn = (bytes: Buffer) =>
  linesOf(bytes).flatMap((line) => parseLine(line.toString('utf8')))

function parseLine(line: string): readonly Message[] {
  const value = parseJson(line)
  return isMessage(value) ? [value] : []
}

const isMessage = (value: unknown): value is Message =>
  isRecord(value) && isText(value.id) && isString(value.content)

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

/** Where the last whole line ends. */
async function endOfLines(file: FileHandle, size: number): Promise<number> {
  for (let end = size; end > 0; end -= CHUNK) {
    const start = Math.max(0, end - CHUNK)
    const { buffer } = await file.read(Buffer.alloc(end - start), 0, end - start, start)
    const last = buffer.lastIndexOf(NEWLINE)
    if (last !== -1) return start + last + 1
  }
  return 0
}

/** Reads chunks from the end of the span towards its start until they hold enough whole lines. */
async function readLinesBefore(file: FileHandle, end: number, limit: number) {
  let chunks: Buffer[] = []
  let start = end
  let lineEnds = 0
  const isEnough = () => lineEnds > limit || (end - start >= ENOUGH_BYTES && lineEnds > FEWEST)
  while (start > 0 && !isEnough()) {
    const length = Math.min(CHUNK, start)
    const { buffer } = await file.read(Buffer.alloc(length), 0, length, start - length)
    start -= length
    for (const byte of buffer) if (byte === NEWLINE) lineEnds += 1
    chunks = [buffer, ...chunks]
  }
  let bytes = Buffer.concat(chunks)
  // The first line may have begun before.
  let spare = lineEnds - Math.min(limit, start === 0 ? lineEnds : lineEnds - 1)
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
