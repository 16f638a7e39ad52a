/*
 * Pins down how comma-separated text becomes rows and how cells are escaped for Markdown.
 */
import { expect, test } from 'vitest'
import { csvAsMarkdown, readCsv } from './csv-table'

// Rows whose cells are all empty are dropped, and an unclosed quote runs to the end of the text.
test.each<[string, readonly (readonly string[])[]]>([
  [
    'a,b\n1,2\n',
    [
      ['a', 'b'],
      ['1', '2'],
    ],
  ],
  [
    'a,b\r\n"1,5","say ""hi""\nthere"',
    [
      ['a', 'b'],
      ['1,5', 'say "hi"\nthere'],
    ],
  ],
  ['a,,c\n\n,,\nx', [['a', '', 'c'], ['x']]],
  ['a,"cut off', [['a', 'cut off']]],
  ['', []],
])('%j has its rows', (text, rows) => expect(readCsv(text)).toEqual(rows))

// The short last row is also filled up to the width of the table.
test('what a cell holds stays text', () => {
  expect(csvAsMarkdown('Item,Price\n"*Rye* | <b>",$5\nRoll')).toBe(
    '| Item | Price |\n| --- | --- |\n' +
      '| &#42;Rye&#42; &#124; &#60;b&#62; | &#36;5 |\n| Roll |  |',
  )
})
