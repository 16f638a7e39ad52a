import { expect, test } from 'vitest'
import { readPastedHtml } from './from-html'

test('a table from a spreadsheet keeps its figures in their columns', () => {
  const { markdown } = readPastedHtml(`<table>
    <tr><td rowspan=2>Region</td><td colspan=2>2026</td></tr><tr><td>Q1</td><td>Q2</td></tr>
    <tr><td rowspan=2>South</td><td>5</td><td>6</td></tr>
    <tr><td>9</td><td><table><tr><td>in</td><td>it</td></tr></table></td></tr></table>`)
  expect(markdown.split('\n')).toEqual([
    '| Region | 2026 |  |',
    '| --- | --- | --- |',
    '|  | Q1 | Q2 |',
    '| South | 5 | 6 |',
    '|  | 9 | in it |',
  ])
})
