import { type JsonRecord, parseRecord } from './json'

/**
 * Reads the events of a stream from its text, as the pieces arrive. A frame ends at an empty line
 * and carries one JSON object in its first `data:` line; anything else is no event.
 */
export function createFrameReader(): (text: string) => readonly JsonRecord[]
/** @param parse reads what stands in a frame, where that is not to be done at once */
export function createFrameReader<Event>(
  parse: (data: string) => Event | null,
): (text: string) => readonly Event[]
export function createFrameReader(
  parse: (data: string) => unknown = parseRecord,
): (text: string) => readonly unknown[] {
  // The frame that has not ended yet. It only grows, and is looked at once, however long it gets.
  let begun = ''
  let endsInLineFeed = false
  return (text) => {
    if (text === '') return []
    const events: unknown[] = []
    const finish = (end: string) => {
      const data = dataOf(begun + end)
      const event = data === null ? null : parse(data)
      if (event) events.push(event)
      begun = ''
    }
    let from = 0
    if (endsInLineFeed && text.startsWith('\n')) {
      finish('')
      from = 1
    }
    for (let end = text.indexOf('\n\n', from); end >= 0; end = text.indexOf('\n\n', from)) {
      finish(text.slice(from, end))
      from = end + 2
    }
    begun += text.slice(from)
    endsInLineFeed = from < text.length && text.endsWith('\n')
    return events
  }
}

function dataOf(frame: string): string | null {
  const start = frame.startsWith('data:') ? 0 : frame.indexOf('\ndata:') + 1
  if (start === 0 && !frame.startsWith('data:')) return null
  const end = frame.indexOf('\n', start)
  return frame.slice(start + 'data:'.length, end < 0 ? undefined : end)
}
