/*
 * Checks which blocks of a page can be edited, how the blocks of two versions are paired, and what
 * `comparePages` puts into the pages it returns.
 */
import { parse } from 'parse5'
import { expect, test } from 'vitest'
import { findEditableBlocks, plainText } from './page-blocks'
import { comparePages } from './page-comparison'

/**
 * Without the source's places no element would count as a block, and each list would be empty.
 */
const blocksOf = (html: string) =>
  findEditableBlocks(parse(html, { sourceCodeLocationInfo: true })).map(
    (block) => `${block.tagName} ${plainText(block)}`,
  )

// In "one, two" the first paragraph has no end tag and is left out, as are both list items in the
// last case. An image within a paragraph rules the whole paragraph out.
test.each<[string, readonly string[]]>([
  ['<p>one<p>two</p>', ['p two']],
  ['<div>a <strong>b</strong></div>', ['div a b']],
  ['<div><p>a</p><p>b</p></div>', ['p a', 'p b']],
  ['<p>a <img src=x></p>', []],
  ['<p hidden>a</p><p aria-hidden=true>b</p><p contenteditable=false>c</p><p> </p>', []],
  ['<ul><li>a<li>b</ul><a href=#>go <b>on</b></a>', ['a go on']],
])('%s has %j', (html, blocks) => expect(blocksOf(html)).toEqual(blocks))

const changesOf = (before: string, after: string) =>
  comparePages(before, after).changes.map((change) => [change.before, change.after])

// In the third case "b" and "c" are both second paragraphs, but their ids differ, so they are not
// paired by place and "b" counts as gone.
test.each<[string, string, string, readonly (readonly string[])[]]>([
  ['a text that changed', '<p>a</p><p>b</p>', '<p>a</p><p>c</p>', [['b', 'c']]],
  ['one that moved and kept its id', '<p id=x>a</p>', '<div><p id=x>a</p></div>', []],
  [
    'one that is gone stands where it was',
    '<p id=a>a</p><p id=b>b</p><p id=c>c</p>',
    '<p id=a>A</p><p id=c>C</p>',
    [
      ['a', 'A'],
      ['b', ''],
      ['c', 'C'],
    ],
  ],
  ['a new one', '<p>a</p>', '<p>a</p><p>b</p>', [['', 'b']]],
])('%s', (_, before, after, changes) => expect(changesOf(before, after)).toEqual(changes))

test('both pages carry the marks of a change, and what helps to show them', () => {
  // The ampersand and the quote show that the address is escaped within the attribute.
  const options = { baseUrl: 'http://a.test/?a&"b', script: 'go()' }
  const { before, after } = comparePages('<p>a</p>', '<p>b</p>', options)
  for (const page of [before, after]) {
    expect(page).toMatch(/<p data-brisel-comparison-change="0">/)
    expect(page).toContain('<head><base href="http://a.test/?a&amp;&quot;b"><script>go()</script>')
  }
})
