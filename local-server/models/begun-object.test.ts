import { expect, test } from 'vitest'
import { readArgs, readBegunObject } from './begun-object'

const WHOLE = String.raw`{"file": "a.html", "list": [{"text": "{\"a\\b\u00fc\ud83d\ude00 c"}]}`

test('an object that broke off anywhere holds what had come until then', () => {
  const content = JSON.parse(WHOLE).list[0].text as string
  const start = WHOLE.indexOf('"text": "') + '"text": "'.length
  for (let length = start; length <= WHOLE.length; length += 1) {
    const begun = readBegunObject(WHOLE.slice(0, length))
    const [{ text }] = begun['list'] as readonly [{ text: string }]
    expect(begun['file']).toBe('a.html')
    expect(content.startsWith(text)).toBe(true)
    // Half a sign would come back as another.
    expect(Buffer.from(text).toString()).toBe(text)
    if (length >= WHOLE.length - 4) expect(text).toBe(content)
  }
  expect(readBegunObject('{"file": "a.html", "con')).toEqual({})
})

test.each([
  ['line breaks as they are', '{"content":"a\n\tb"}', { content: 'a\n\tb' }],
  ['backslashes as they are', String.raw`{"content":"it\'s \d+\n"}`, { content: "it's \\d+\n" }],
  ['a comma after the last entry', '{"content":"a,}",}', { content: 'a,}' }],
  ['one brace too many', '{"content":"a"}}', { content: 'a' }],
  ['a fence', '```json\n{"content":"a"}\n```', { content: 'a' }],
  ['a mark behind them', '{"content":"a"}\n</tool_call>', { content: 'a' }],
  ['the object twice', '{"content":"a"}{"content":"a"}', { content: 'a' }],
  ['the object as a text', JSON.stringify('{"content":"a\\nb"}'), { content: 'a\nb' }],
])('arguments are read that hold %s', (_, written, args) => {
  expect(readArgs(written)).toEqual({ args })
})

test('of two objects, none is taken for both', () => {
  expect(readArgs('{"content":"a"}{"content":"b"}').args).toEqual({})
})
