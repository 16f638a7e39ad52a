/*
 * Checks the markdown that readPastedHtml makes of tables with merged cells and of text that looks
 * like markup.
 */
import { expect, test } from 'vitest'
import { readPastedHtml } from './from-html'

test('a table from a spreadsheet keeps its figures in their columns', () => {
  // Region covers two rows and 2026 two columns. The places they cover come out as empty cells, so
  // Q1 and Q2 stay in columns two and three.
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

test.each([
  ['<p>if a&lt;b and c&gt;d', 'if a\\<b and c>d'],
  ['<p>Write &amp;copy; or <code>&lt;b&gt;</code>', 'Write \\&copy; or `<b>`'],
  ['<ul><li>2026. Good<li>- 5 %<li>[1]: Smith', '- 2026\\. Good\n- \\- 5 %\n- \\[1]: Smith'],
  ['<p>Sum<br>---', 'Sum  \n\\---'],
  ['<pre>```\na</pre>', '````\n```\na\n````'],
])('%s stays the text that it is', (html, markdown) => {
  // The fence in the last case grows to four backticks, because the code holds three.
  expect(readPastedHtml(html).markdown).toBe(markdown)
})
