import { expect, test } from 'vitest'
import { standInRefused } from './stand-ins'

const call = (name: string, args: Readonly<Record<string, unknown>>) => ({ id: name, name, args })
const read = call('read_file', { file: 'notes.md' })

test.each([
  ['{{read_file.content}}', true],
  ['# Report\n\n<contents of notes.md>\n', true],
  ['$read_file.result', true],
  ['<!-- from notes.md -->', false],
  ['<link href="notes.md">\n[notes](notes.md)\n[notes.md]', false],
  ['{{ content }}', false],
])('where %j is written beside the call that reads, it stands for that: %s', (text, isRefused) => {
  const write = call('change_file', { changes: [{ old: 'a', new: text }] })
  expect(standInRefused(write, [read, write]) !== null).toBe(isRefused)
  expect(standInRefused(write, [write])).toBeNull()
})
