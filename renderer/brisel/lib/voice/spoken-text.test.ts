import { expect, test } from 'vitest'
import { isGoodbye, joinDictatedText, redactPhoneNumbers, spokenAnswer } from './spoken-text'

test('people take their leave in a few ways, and ask for things in all others', () => {
  const goodbyes = ['Bye', 'OK, thanks, bye!', 'that’s all for today, thank you', 'Tschüss.']
  for (const said of goodbyes) expect(isGoodbye(said), said).toBe(true)
  const others = [
    'bye the way, open my task',
    'thanks',
    '',
    'say goodbye to Ann',
    'bye '.repeat(40),
  ]
  for (const said of others) expect(isGoodbye(said), said).toBe(false)
})

test('phone numbers are not read aloud, other figures are', () => {
  expect(redactPhoneNumbers('call me at +1 555-123-4567 on 2024-05-01')).toBe(
    'call me at [phone number] on 2024-05-01',
  )
  expect(redactPhoneNumbers('3.14159 and 12 loaves for (030) 1234 5678')).toBe(
    '3.14159 and 12 loaves for [phone number]',
  )
})

test('an answer is short, and without its code', () => {
  expect(spokenAnswer('Run this:\n```sh\nls\n```')).toBe('Run this:\n[a block shown in the task]')
  expect(spokenAnswer(' ')).toContain('without a written answer')
  expect(spokenAnswer('abcdef', 3)).toBe('abc… (the rest is in the task on screen)')
})

test.each([
  ['', 'hello', true, 'hello'],
  ['hello', ' world', true, 'hello world'],
  ['Hi ', 'hello', true, 'Hi hello'],
  ['hel', 'lo', false, 'hello'],
  ['hello', '  ', true, 'hello'],
])('“%s” goes on with “%s”', (text, piece, startsPhrase, joined) => {
  expect(joinDictatedText(text, piece, startsPhrase)).toBe(joined)
})
