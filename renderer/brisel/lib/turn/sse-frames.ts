/**
 * Reads streams of server-sent events whose frames may have names and several lines of data. The
 * turn's own stream is read by the API client, which needs less of the format.
 */
import { isRecord, parseJson } from '../../../../shared/json'

const FRAME_END = '\n\n'

export interface ParsedFrames {
  readonly events: readonly unknown[]
  /** What came after the last whole frame. */
  readonly rest: string
}

/** Cuts the whole frames off the front of a text. */
export function parseSseFrames(text: string): ParsedFrames {
  const events: unknown[] = []
  let from = 0
  for (let end = text.indexOf(FRAME_END); end !== -1; end = text.indexOf(FRAME_END, from)) {
    const event = readFrame(text.slice(from, end))
    if (event) events.push(event)
    from = end + FRAME_END.length
  }
  return { events, rest: text.slice(from) }
}

function readFrame(frame: string): unknown {
  let name = ''
  const data: string[] = []
  for (const line of frame.split('\n')) {
    if (line.startsWith('event:')) name = line.slice('event:'.length).trim()
    else if (line.startsWith('data:')) data.push(line.slice('data:'.length).trim())
  }
  const value = parseJson(data.join('\n'))
  return isRecord(value) && !value.type && name !== '' ? { ...value, type: name } : value
}

/** The events of a streamed answer, as they arrive. The caller may stop at any time. */
export async function* readSseEvents(response: Response): AsyncGenerator<unknown, void, undefined> {
  const reader = response.body?.getReader()
  if (!reader) return
  const decoder = new TextDecoder()
  let buffer = ''
  try {
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      const seen = buffer.length
      buffer += decoder.decode(piece.value, { stream: true })
      // A long frame comes in many pieces: only what is new can end it.
      if (!buffer.includes(FRAME_END, Math.max(0, seen - 1))) continue
      const { events, rest } = parseSseFrames(buffer)
      buffer = rest
      yield* events
    }
    buffer += decoder.decode()
    if (buffer.trim() !== '') yield* parseSseFrames(buffer + FRAME_END).events
  } finally {
    // Also ends the download when the caller left in the middle of it.
    await reader.cancel().catch(() => undefined)
    reader.releaseLock()
  }
}
