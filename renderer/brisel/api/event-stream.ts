import { createFrameReader } from '../../../shared/event-frames'
import { parseRecord, type JsonRecord } from '../../../shared/json'
import { BASE, authFetch } from './core'
import { createEventReader } from './server-events'

export interface StreamHandlers {
  /** What it gives back is waited for: nothing more is read until then. */
  readonly onEvent: (event: JsonRecord) => Promise<void> | undefined | void
  /** Only events of these names count, in a stream as the standard has it. Without, each frame is one line. */
  readonly names?: readonly string[]
  /** Reads an event from its text, where that may take a while. */
  readonly parse?: (data: string) => JsonRecord | null | Promise<JsonRecord | null>
  /** The stream is back after a failure. What happened meanwhile was missed. */
  readonly onReconnect?: () => void
  /** The stream has begun, for the first time or again. */
  readonly onOpen?: () => void
  /** The connection is gone. Tells whether the stream will be asked for again by itself. */
  readonly onLost?: (goesOn: boolean) => void
}

const FIRST_WAIT_MS = 500
const LONGEST_WAIT_MS = 10_000
const MOST_DOUBLINGS = 5
/** A stream that fails so often before it ever began is not there. */
const FIRST_TRIES = 3
const PASSING_REFUSALS: readonly number[] = [408, 429]

const isFinal = (status: number): boolean =>
  status >= 400 && status < 500 && !PASSING_REFUSALS.includes(status)

/** Reads one connection to its end. Answers whether it is worth another try. */
async function readStream(
  path: string,
  signal: AbortSignal,
  onOpen: () => void,
  { onEvent, names, parse = parseRecord }: StreamHandlers,
): Promise<boolean> {
  const response = await authFetch(BASE + path, {
    headers: { Accept: 'text/event-stream' },
    signal,
  })
  if (!response.ok || !response.body) return !isFinal(response.status)
  onOpen()
  const read = names ? createEventReader(names) : createFrameReader(parse)
  const decoder = new TextDecoder()
  const reader = response.body.getReader()
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return true
    for (const found of read(decoder.decode(value, { stream: true }))) {
      const event = found instanceof Promise ? await found : found
      if (signal.aborted) return false
      if (!event) continue
      const taken = onEvent(event)
      if (taken) await taken
    }
  }
}

/**
 * Follows a stream, over any number of connections, until the returned function is called.
 * @param path a function where it tells from where the stream goes on
 */
export function followEventStream(
  path: string | (() => string),
  handlers: StreamHandlers,
): () => void {
  const stopped = new AbortController()
  const { signal } = stopped
  let failures = 0
  let hasBegun = false
  const onOpen = () => {
    if (failures > 0) handlers.onReconnect?.()
    failures = 0
    hasBegun = true
    handlers.onOpen?.()
  }
  const follow = async () => {
    while (!signal.aborted) {
      const address = typeof path === 'string' ? path : path()
      const isWorthIt = await readStream(address, signal, onOpen, handlers).catch(() => true)
      if (signal.aborted) return
      failures += 1
      const goesOn = isWorthIt && (hasBegun || failures < FIRST_TRIES)
      handlers.onLost?.(goesOn)
      if (!goesOn) return
      const wait = Math.min(
        FIRST_WAIT_MS * 2 ** Math.min(failures, MOST_DOUBLINGS),
        LONGEST_WAIT_MS,
      )
      await pause(wait, signal)
    }
  }
  void follow()
  return () => stopped.abort()
}

const pause = (ms: number, signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    const done = () => {
      clearTimeout(timer)
      resolve()
    }
    const timer = setTimeout(done, ms)
    signal.addEventListener('abort', done, { once: true })
  })
