/*
 * Tests the text rules of a call from both sides: what has to be recognised, and what looks
 * similar and must be left alone. Farewells are set against ordinary requests, and phone numbers
 * against dates, amounts and addresses. The rest covers shortened answers and the joining of
 * dictated pieces.
 */
import { expect, test } from 'vitest'
import { isGoodbye, joinDictatedText, redactPhoneNumbers, spokenAnswer } from './spoken-text'

test('people take their leave in a few ways, and ask for things in all others', () => {
  const goodbyes = ['Bye', 'OK, thanks, bye!', 'that’s all for today, thank you', 'Tschüss.']
  for (const said of goodbyes) expect(isGoodbye(said), said).toBe(true)
  // Each fails for its own reason: words left over after "bye", a filler without a farewell,
  // nothing at all, a farewell inside a request, and forty repeats that exceed the length limit.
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

// Many of these have as many digits as a phone number, so shape, currency, unit or date has to
// tell them apart.
test.each([
  'Sales 2019-2023 grew',
  'Next run: 2027-01-02 09:00',
  'from 02.01.2027 09:30 to 05.01.2027',
  'on 02.01.27 09:00, 01-02-2027 or 2027.01.02',
  '2027-01-02 09:00:15 12 345 rows',
  'a budget of 12.345.678 € or 1.234.567,89',
  '45 000 000 people, 1 234 567 890 km',
  '$12 345 678, EUR 12 345 678 and 12 345 678,90 €',
  'the machine 192.168.100.200',
])('“%s” holds no phone number', (text) => expect(redactPhoneNumbers(text)).toBe(text))

// Close relatives of the figures above: `2019-2023` alone is a span of years, but `030` before it
// makes the whole a number. The comma and the words around it must survive.
test.each([
  '612 345 678',
  '+45 20 19 20 23',
  '06.12.20.24.30',
  '212.555.1234',
  '(555) 123-4567',
  '+34 612 345 000',
  '030 2019-2023',
  '0049.612.345.678',
  '4915112345678',
])('%s is one', (number) =>
  expect(redactPhoneNumbers(`Call ${number}, please.`)).toBe('Call [phone number], please.'),
)

test('an answer is short, and without its code', () => {
  expect(spokenAnswer('Run this:\n```sh\nls\n```')).toBe('Run this:\n[a block shown in the task]')
  expect(spokenAnswer(' ')).toContain('without a written answer')
  // The limit counts the answer alone, and the note about the rest is added on top.
  expect(spokenAnswer('abcdef', 3)).toBe('abc… (the rest is in the task on screen)')
})

// The flag tells a new phrase, which needs a space, from the rest of a word, which must be
// attached as it is.
test.each([
  ['', 'hello', true, 'hello'],
  ['hello', ' world', true, 'hello world'],
  ['Hi ', 'hello', true, 'Hi hello'],
  ['hel', 'lo', false, 'hello'],
  ['hello', '  ', true, 'hello'],
])('“%s” goes on with “%s”', (text, piece, startsPhrase, joined) => {
  expect(joinDictatedText(text, piece, startsPhrase)).toBe(joined)
})
