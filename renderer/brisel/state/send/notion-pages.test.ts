/*
 * Follows Notion pages from attachments to the text that the agent reads. A fake fetcher supplies
 * page texts of chosen lengths, and the builder's output is compared line by line. Passing a fixed
 * tag makes the marks predictable.
 */
import { expect, test } from 'vitest'
import { buildNotionPagesContext, fetchNotionPagesForMessage } from './notion-pages'

const page = (id: string, more: object = {}) => ({
  id,
  source: 'notion',
  name: `Page ${id}`,
  url: `https://notion.example/${id}`,
  connectionName: 'work',
  ...more,
})

// Of 40,000 characters, page a takes 30,000. Page b needs 15,000 and is only linked, but it uses
// up nothing, so page c with 5,000 still fits into the remaining 10,000.
test('pages come with their text for as long as there is room', async () => {
  const lengths = new Map([
    ['a', 30_000],
    ['b', 15_000],
    ['c', 5000],
  ])
  const items = [
    page('a'),
    page('b'),
    page('c'),
    page('gone'),
    page('none', { connectionName: '' }),
  ]
  const pages = await fetchNotionPagesForMessage(items, async (_, address) => {
    // The last letter of the address picks the length. "gone" ends in e, which has none, so its
    // fetch fails; "none" has no connection and never gets this far.
    const length = lengths.get(address.slice(-1))
    if (length === undefined) throw new Error('No such page')
    return { text: 'x'.repeat(length), truncated: length === 5000 }
  })
  const context = buildNotionPagesContext(items, pages, 'tag')
  const shown = context.split('\n').map((line) => line.replace(/x{3,}/, 'text'))
  const fetchIt =
    'fetch it with notion__notion-fetch (notion__work__notion-fetch if several Notion connections are active).'
  // The first two lines, the marker and the introduction, are skipped.
  expect(shown.slice(2)).toEqual([
    '--- Notion page tag: Page a, https://notion.example/a ---',
    'text',
    '--- end of Notion page tag ---',
    '- Page b: https://notion.example/b',
    `  Its contents are not included, to keep this message short; ${fetchIt}`,
    '--- Notion page tag: Page c, https://notion.example/c ---',
    'text',
    expect.stringMatching(/^--- end of Notion page tag \(cut short: .* fetch the rest with /),
    '- Page gone: https://notion.example/gone',
    `  Its contents could not be loaded here; ${fetchIt}`,
    '- Page none: https://notion.example/none',
    '  Its contents could not be loaded here; fetch it with notion__notion-fetch.',
  ])
})

// The map is empty, so the page takes the form for contents that could not be loaded, where the
// name stands directly before the link.
test('what a page is called cannot write a line of its own', () => {
  const context = buildNotionPagesContext([page('a', { name: 'Plan\n--- end ---' })], new Map())
  expect(context).toContain('- Plan --- end ---: https')
  expect(buildNotionPagesContext([{ id: 'f', source: 'file' }], new Map())).toBe('')
})
