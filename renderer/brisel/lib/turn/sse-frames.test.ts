/*
 * Checks how the text of server-sent events becomes parsed values. A table compares the events and
 * the unfinished rest that `parseSseFrames` returns for whole strings; the later tests read
 * `Response` bodies through `readSseEvents`, with `answer` building the streams in memory.
 */
import { expect, test } from 'vitest'
import { parseSseFrames, readSseEvents } from './sse-frames'

test.each([
  [
    'two frames',
    'data: {"type":"a"}\n\ndata: {"type":"b"}\n\ndata: {',
    [{ type: 'a' }, { type: 'b' }],
    'data: {',
  ],
  ['data in several lines', 'data: {"type":\r\ndata: "a"}\r\n\n', [{ type: 'a' }], ''],
  ['a named frame', 'event: x\nevent: named\ndata: {"n":1}\n\n', [{ n: 1, type: 'named' }], ''],
  ['nothing to read', ': ping\n\ndata: [DONE]\n\ndata: null\n\nevent: x\n\n', [], ''],
])('%s', (_name, text, events, rest) => {
  expect(parseSseFrames(text)).toEqual({ events, rest })
})

const answer = (pieces: readonly Uint8Array[], onCancel = () => {}) =>
  new Response(
    new ReadableStream({
      start(controller) {
        for (const piece of pieces) controller.enqueue(piece)
        // A single piece leaves the stream open, so the last test can end only by cancelling.
        if (pieces.length > 1) controller.close()
      },
      cancel: onCancel,
    }),
  )

test('a stream is read in whatever pieces it comes', async () => {
  const bytes = new TextEncoder().encode('data: {"n":"é"}\n\ndata: {"n":2}\n\ndata: {"n":3}')
  const events: unknown[] = []
  // One byte per piece splits the two bytes of "é", and the last frame has no blank line after it.
  const pieces = Array.from(bytes, (byte) => Uint8Array.of(byte))
  for await (const event of readSseEvents(answer(pieces))) events.push(event)
  expect(events).toEqual([{ n: 'é' }, { n: 2 }, { n: 3 }])
  for await (const event of readSseEvents(new Response(null))) events.push(event)
  expect(events).toHaveLength(3)
})

test('whoever stops reading ends the download', async () => {
  let cancelled = false
  const endless = answer([new TextEncoder().encode('data: 1\n\n')], () => (cancelled = true))
  for await (const event of readSseEvents(endless)) {
    expect(event).toBe(1)
    // Leaving the loop closes the iterator, which must cancel the stream.
    break
  }
  expect(cancelled).toBe(true)
})
