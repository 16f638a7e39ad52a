/*
 * Checks how an agent's page is marked for writing, how an edit is cleaned and put back into its
 * source, and which reports of a reader's place are accepted. The editing tests run on one untidy
 * page: they mark it, then replace blocks by id and compare the result with the untouched source.
 * The tests of places lay small changes over one good record and compare what is read.
 */
import { expect, test } from 'vitest'
import {
  blockSlice,
  plainTextOf,
  prepareEditableDocument,
  replaceBlock,
  sanitizeEditedHtml,
} from './html-visual-editor-document'
import { parseViewRecord } from './view-record'

/**
 * Only three blocks here can be edited. The paragraph without an end tag, the div that mixes a
 * block with loose words, the hidden paragraph and the one with just an image must all be passed
 * over.
 */
const PAGE = `<!doctype html>
<HTML><head  lang=en><title>Bread</title></head>
<body class='a'>
<h1 id=top >Bread &amp; butter</h1>
<p tabindex="-1">One <b>loaf</b></p><p>No end
<div><p>Two</p>words</div>
<p hidden>not seen</p><p><img src=a.png></p>
</body></HTML>`

const prepare = (baseUrl = '') =>
  prepareEditableDocument(PAGE, { baseUrl, token: 'secret', script: 'go()' })

test('a page is marked where one can write, and its source is not touched elsewhere', () => {
  const { content, elements } = prepare('https://a.example/x/?a&b')
  const source = { content: PAGE, elements }
  expect(elements.map(({ id }) => blockSlice(source, id))).toEqual([
    'Bread &amp; butter',
    'One <b>loaf</b>',
    'Two',
  ])
  expect(content).toMatch(
    /<head lang="en"><base href="[^"]*a&amp;b"><script data-token="secret">go\(\)<\/script><style>/,
  )
  expect(content).toContain('tabindex="-1" data-brisel-editable-id="brisel-edit-1"')
  expect(prepare('blob:x').content).not.toContain('<base')

  // The first replacement is longer than what it replaces, so everything after it moves. The
  // second goes by id on the returned document, and lands right only if the positions moved along.
  const once = replaceBlock(source, 'brisel-edit-0', 'Bread, <i>butter</i> and more')
  const twice = replaceBlock(once, 'brisel-edit-2', 'Three')
  expect(twice.content).toBe(
    PAGE.replace('Bread &amp; butter', 'Bread, <i>butter</i> and more').replace('Two', 'Three'),
  )
  expect(() => replaceBlock(twice, 'brisel-edit-9', '')).toThrow('no longer available')
})

// Browsers ignore a line break inside a URL's scheme, so the split "javascript:" must lose its
// href as well.
test.each([
  [
    '<b onclick="x" class="c">a</b><script>x</script><div>b</div><!-- c -->',
    '<b class="c">a</b>b<!-- c -->',
  ],
  ['<a href="  JavaScript:x">a</a><a href="#b">b</a>', '<a>a</a><a href="#b">b</a>'],
  ['<a href="java\nscript:x">a</a><a href="\u0001data: text/html,x">b</a>', '<a>a</a><a>b</a>'],
  [
    '<i style="width: expression(x)">a</i><i style="color:red">b</i>',
    '<i>a</i><i style="color:red">b</i>',
  ],
  ['<b data-brisel-editor-selected contenteditable>a</b>', '<b>a</b>'],
  ['a &lt; b<br>c', 'a &lt; b<br>c'],
])('%s becomes %s', (html, expected) => {
  expect(sanitizeEditedHtml(html)).toBe(expected)
})

test('a text is read without its markup', () => {
  expect(plainTextOf(' One\n <b>loaf</b> &amp; two ')).toBe('One loaf & two')
})

const view = {
  type: 'view',
  hash: '#a',
  scrollX: 0,
  scrollY: 12,
  container: null,
  inputs: [],
  overflow: false,
  heading: 'Bread',
}
const click = { type: 'click', path: '#menu/li:2', label: 'Two' }

// Each row holds the change to the message, then the change expected in the result, or null for a
// refusal. Scrolling by 12.4 and -3 reads as 12 and 0, and 61 inputs leave an empty list marked as
// overflowing.
test.each([
  [{}, {}],
  [{ scrollY: 12.4, scrollX: -3 }, {}],
  [{ scrollY: 1e9 }, { scrollY: 10_000_000 }],
  [{ hash: 'a' }, { hash: '' }],
  [{ container: { path: 'div:0/#a', top: 1, left: 1 } }, {}],
  [
    { inputs: [click, { type: 'key', key: 'ArrowRight' }] },
    { inputs: [click, { type: 'key', key: 'ArrowRight', shiftKey: false }] },
  ],
  [{ inputs: [click, { type: 'key', key: 'toString' }] }, null],
  [{ inputs: [{ ...click, path: 'li:12345' }] }, null],
  [{ inputs: Array.from({ length: 61 }, () => click) }, { overflow: true }],
  [{ type: 'size' }, null],
])('a place that is told as %j', (told, read) => {
  expect(parseViewRecord({ ...view, ...told })).toEqual(read && { ...view, ...read })
})
