import {
  appendFileSync,
  closeSync,
  existsSync,
  fstatSync,
  openSync,
  readSync,
  statSync,
  truncateSync,
} from 'node:fs'
import { isRecord, isText, parseJson } from '../../../shared/json'
import { flushFile } from '../../../node/drafts'
import { linesOf } from '../../../node/lines'
import { setFolderAside } from '../../../node/set-aside'
import type { CodingEvent, NewEvent } from '../records'

/** An agent at work tells many events a second, and each flush can take a slow disk a while. */
const FLUSH_AFTER_MS = 1000

/** No answer can tell more than twice as much at once. What happened before stays in the file. */
const MOST_READ = 256 * 1024 * 1024
/** Far more than a task has events. */
const FAR_ON = 1_000_000

/** What happened in one task, in a file to which lines are only ever added. */
export interface EventLog {
  /** The number of the newest event, 0 where there is none. */
  readonly last: () => number
  readonly after: (seq: number) => readonly CodingEvent[]
  /** What has happened is told, also where a full disk does not take it. */
  readonly append: (event: NewEvent) => void
  /**
   * For what a person wrote, which a power cut must not take. Fails where it cannot be written, or the
   * step beside it fails, and then leaves nothing.
   */
  readonly appendWith: (event: NewEvent, step: () => void) => void
  readonly follow: (listener: (event: CodingEvent) => void) => () => void
}

/** @param known how many events the task is known to have, at least */
export function openEventLog(path: string, known: number): EventLog {
  const { events, size } = eventsIn(path)
  const listeners = new Set<(event: CodingEvent) => void>()
  let whole = size
  let flushing: NodeJS.Timeout | null = null
  // Whoever follows a task passes over the numbers that they know, also of events that can't be read any more.
  const unread = known === 0 ? 0 : known + FAR_ON
  const last = () => events.at(-1)?.seq ?? unread

  function cutTo(length: number) {
    if (existsSync(path)) truncateSync(path, length)
    whole = length
  }

  function write(event: CodingEvent, flush: boolean) {
    const line = `${JSON.stringify(event)}\n`
    try {
      appendFileSync(path, line, { mode: 0o600, flush })
    } catch (error) {
      // A full disk takes half a line, which the next one must not continue.
      cutTo(whole)
      throw error
    }
    whole += Buffer.byteLength(line)
    if (!flush) flushing ??= setTimeout(flushLate, FLUSH_AFTER_MS)
  }

  function flushLate() {
    flushing = null
    void flushFile(path)
  }

  /** Only once it is written: a killed server must not take back what was shown. */
  function publish(event: CodingEvent) {
    events.push(event)
    for (const listener of listeners) listener(event)
  }

  return {
    last,
    after: (seq) => events.slice(firstAfter(events, seq)),
    append(given) {
      const event = eventOf(given, last() + 1)
      try {
        write(event, false)
      } catch (error) {
        console.error(`${path} lacks an event:`, error)
      }
      publish(event)
    },
    appendWith(given, step) {
      const event = eventOf(given, last() + 1)
      const before = whole
      write(event, true)
      try {
        step()
      } catch (error) {
        cutTo(before)
        throw error
      }
      publish(event)
    },
    follow(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

const eventOf = (
  { type, title = '', text = '', phase = null, item_id = null, turn_id = null, ...more }: NewEvent,
  seq: number,
): CodingEvent => ({
  schema_version: 1,
  seq,
  timestamp: more.timestamp ?? new Date().toISOString(),
  type,
  title,
  text,
  phase,
  item_id,
  turn_id,
  data: more.data ?? {},
})

/** Numbers rise, and can have gaps where a full disk kept an event out. */
function firstAfter(events: readonly CodingEvent[], seq: number) {
  let [low, high] = [0, events.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if ((events[middle]?.seq ?? 0) > seq) high = middle
    else low = middle + 1
  }
  return low
}

interface Past {
  readonly events: CodingEvent[]
  /** Of the file, in bytes. */
  readonly size: number
}

/** One history that cannot be read must not keep all others closed. */
function eventsIn(path: string): Past {
  try {
    setFolderAside(path)
    return existsSync(path) ? readEvents(path) : { events: [], size: 0 }
  } catch (error) {
    console.error(`${path} cannot be read:`, error)
    return { events: [], size: statSync(path).size }
  }
}

function readEvents(path: string): Past {
  const { bytes, from } = readEnd(path)
  // A killed server can leave half a line at the end.
  const end = bytes.lastIndexOf('\n') + 1
  if (end < bytes.length) truncateSync(path, from + end)
  if (from > 0) console.error(`${path} is too long. Its first ${from} bytes are passed over.`)
  const lines = linesOf(bytes.subarray(0, end)).slice(from > 0 ? 1 : 0)
  const events = lines.flatMap((line) => parseLine(line.toString('utf8')))
  return { events, size: from + end }
}

function readEnd(path: string) {
  const file = openSync(path, 'r')
  try {
    const { size } = fstatSync(file)
    const from = Math.max(0, size - MOST_READ)
    const bytes = Buffer.alloc(size - from)
    let read = 0
    while (read < bytes.length) {
      const more = readSync(file, bytes, read, bytes.length - read, from + read)
      if (more === 0) throw new Error('The file has become shorter.')
      read += more
    }
    return { bytes, from }
  } finally {
    closeSync(file)
  }
}

function parseLine(line: string): readonly CodingEvent[] {
  const value = parseJson(line)
  return isEvent(value) ? [value] : []
}

const isEvent = (value: unknown): value is CodingEvent =>
  isRecord(value) && typeof value.seq === 'number' && isText(value.type)
