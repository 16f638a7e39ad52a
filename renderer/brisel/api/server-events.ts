import { parseRecord, type JsonRecord } from '../../../shared/json'

const LINE_END = /\r\n|\r|\n/

/**
 * Reads a stream of server-sent events from its text, as the pieces arrive: any line ends, and data on any
 * number of lines.
 * @param names of the events that count. Each carries one JSON object.
 */
export function createEventReader(
  names: readonly string[],
): (text: string) => readonly JsonRecord[] {
  // The line that has not ended yet. Only what is new is searched for its end, however long it gets.
  let begun = ''
  let endsInReturn = false
  let name = ''
  let data: string[] = []
  const takeField = (line: string) => {
    const colon = line.indexOf(':')
    const field = colon < 0 ? line : line.slice(0, colon)
    const value = colon < 0 ? '' : line.slice(colon + 1).replace(/^ /, '')
    if (field === 'event') name = value
    if (field === 'data') data.push(value)
  }
  const takeEvent = () => {
    const event = names.includes(name) ? parseRecord(data.join('\n')) : null
    name = ''
    data = []
    return event
  }
  return (text) => {
    if (text === '') return []
    const events: JsonRecord[] = []
    // The two halves of one line end may come in two pieces.
    const [rest = '', ...lines] = text
      .slice(endsInReturn && text[0] === '\n' ? 1 : 0)
      .split(LINE_END)
    endsInReturn = text.endsWith('\r')
    begun += rest
    for (const next of lines) {
      const event = begun === '' ? takeEvent() : takeField(begun)
      if (event) events.push(event)
      begun = next
    }
    return events
  }
}
