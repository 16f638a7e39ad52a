import { expect, test } from 'vitest'
import { columnNumbers } from './figures'

test.each<[string, readonly string[], readonly (number | null)[]]>([
  ['a decimal comma', ['1.200', '31,5', '1.200,50 €', '-3', ''], [1200, 31.5, 1200.5, -3, null]],
  ['a decimal point', ['1.200', '31.5', '$1,200.50', '12.50 €'], [1.2, 31.5, 1200.5, 12.5]],
  ['groups alone', ['1.200', '950', '2.480'], [1200, 950, 2480]],
  ['groups beside plain figures', ['14200', '21.000 €'], [14200, 21_000]],
  ['millions', ['1.200.000', '1.200'], [1_200_000, 1200]],
  ['blanks and apostrophes', ['1 200,5', '12 %', "CHF 1'200"], [1200.5, 12, 1200]],
  ['dollars of other countries', ['R$ 1.387,83', 'US$ 9,50'], [1387.83, 9.5]],
  ['other currencies', ['1 234,50 Kč', '9,90 zł', '250 kr', '5 lei'], [1234.5, 9.9, 250, 5]],
  ['signs of the East', ['1,200円', '80 元', '−3,000원'], [1200, 80, -3000]],
  ['no other notation', ['1.200', '2.125', '1,200'], [1.2, 2.125, 1200]],
  ['both', ['1,23', '4.5'], [null, 4.5]],
  ['no figures', ['14.03.2026', 'Roggen 1,5', '030 1234'], [null, null, null]],
  ['emphasis', ['**1,5**', '1.5k'], [null, 1500]],
])('a column with %s', (_, column, numbers) => {
  expect(columnNumbers(column)).toEqual(numbers)
})

test('the rest of a table tells what its figures mean', () => {
  expect(columnNumbers(['1.200', '2.125'], ['Rye', '1.200', '2.125', '0,5'])).toEqual([1200, 2125])
  expect(columnNumbers(['1.200', '2.5'], ['1.200', '2.5', '0,5'])).toEqual([1.2, 2.5])
})
