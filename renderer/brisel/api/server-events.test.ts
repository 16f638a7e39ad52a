/*
 * Feeds one stream to `createEventReader`, first whole and then cut into pieces, with each of
 * three line ends, and expects the same two events every time.
 */
import { expect, test } from 'vitest'
import { createEventReader } from './server-events'

/**
 * The final empty entry ends the last `data` line, but no blank line follows, so "not ended" must
 * not come out.
 */
const stream = (end: string) =>
  [
    ': a comment',
    'id: 7',
    'event: step',
    'data: {"text":',
    'data:"one: two"}',
    '',
    'event: other',
    'data: {"text": "unheard"}',
    '',
    'data: {"text": "without a name"}',
    '',
    'event: step',
    'data: {broken',
    '',
    'event: step',
    'data: {"text": "last"}',
    '',
    'event: step',
    'data: {"text": "not ended"}',
    '',
  ].join(end)

test.each([['\n'], ['\r\n'], ['\r']])('events are read with lines that end in %j', (end) => {
  const text = stream(end)
  const events = [{ text: 'one: two' }, { text: 'last' }]
  expect(createEventReader(['step'])(text)).toEqual(events)
  for (const size of [1, 2, 7]) {
    // A reader keeps unfinished lines and fields between calls, so each size needs its own.
    const read = createEventReader(['step'])
    const pieces = text.match(new RegExp(`[^]{1,${size}}`, 'g')) ?? []
    expect(pieces.flatMap(read)).toEqual(events)
  }
})
