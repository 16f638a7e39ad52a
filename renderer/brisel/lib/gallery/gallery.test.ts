/*
 * Checks how a gallery manifest is read, fetched and searched, and how an example's answer becomes
 * Markdown. The small builders below make records that pass the reader, so a case changes one
 * thing and looks at what is left. Ids and modes have to name samples the app knows, since the
 * reader drops other records. Fetching runs against a reply function handed in, so nothing goes
 * over the network.
 */
import { expect, test } from 'vitest'
import { answerMarkdown } from './answer-markdown'
import { fetchGalleryManifest, parseGalleryManifest } from './manifest'
import { ALL_CATEGORIES, filterGalleryEntries } from './search'

const URL_ = 'https://console.test/gallery-examples/manifest.json'
/**
 * Holds the least that the reader accepts; `more` is spread last, so a case can replace a field.
 */
const entry = (id: string, mode: string, more = {}) => ({
  id,
  mode,
  title: id,
  thumbnail: 'a.svg',
  example: { src: 'a.html' },
  ...more,
})
const snake = entry('classic-snake-game', 'games', { category: 'Games', title: 'Snäke game' })
const store = entry('build-an-online-store-for-a-small-business', 'website')
const parse = (body: object) => parseGalleryManifest({ version: 1, ...body }, URL_, 'desktop')

// The snake stays beside the changed store because a manifest without entries parses to null,
// which would hide which record was dropped.
test.each([
  ['another place', { thumbnail: 'https://other.test/a.svg' }],
  ['no picture', { thumbnail: '' }],
  ['nothing to show', { example: {} }],
  ['a place of its own that is not safe', { example: { viewUrl: 'http://a.test' } }],
  ['another surface', { surfaces: ['web'] }],
  ['an unknown message', { id: 'unheard-of' }],
])('an example with %s is left out', (_, change) => {
  expect(parse({ entries: [snake, { ...store, ...change }] })?.entries).toHaveLength(1)
})

// The third record repeats the snake's id, and the first title wins. The store stands in no
// section and has no category, so it lands in "More".
test('examples keep their order, their sections, and where they lead', () => {
  const found = parse({
    entries: [store, snake, { ...snake, title: 'Again' }],
    sections: [
      { category: 'Play', ids: ['gone', snake.id] },
      { category: 'None', ids: [] },
    ],
    startHere: [snake.id, 'gone'],
  })
  expect(found).toMatchObject({
    entries: [{ id: store.id }, { title: 'Snäke game' }],
    sections: [
      { category: 'Play', ids: [snake.id] },
      { category: 'More', ids: [store.id] },
    ],
    startHere: [snake.id],
  })
  expect(found?.entries[0]?.address).toBe('https://console.test/gallery-examples/a.html')
  expect(found?.entries[0]?.sample.prompt).toMatch(/store|shop/i)
})

// 90 seconds are 1.5 minutes and round to 2; 20 would round to 0 and are lifted to 1. A missing or
// textual time stays unknown.
test.each([
  [90, 2],
  [20, 1],
  [null, 1],
  [undefined, null],
  ['90', null],
])('a run of %j seconds took %j minutes', (seconds, minutes) => {
  expect(parse({ entries: [{ ...snake, run: { seconds } }] })?.entries[0]?.minutes).toBe(minutes)
})

// "play" and "site" come from the keywords of the mode, not from the titles. "…" holds no letter
// or digit, so it counts as no search.
test.each([
  ['', 2, 1],
  ['snake PLAY', 1, 0],
  ['site', 1, 0],
  ['nake', 0, 0],
  ['…', 2, 1],
])('%j finds what has words that begin so', (query, all, startHere) => {
  const manifest = parse({ entries: [snake, store], startHere: [store.id] })
  const found = manifest && filterGalleryEntries(manifest, { query, category: ALL_CATEGORIES })
  expect([found?.entries.length, found?.startHere.length]).toEqual([all, startHere])
})

test.each(['売上', '매출'])('%s is found where no blank stands before it', (query) => {
  const manifest = parse({ entries: [{ ...store, title: '四半期の売上と매출' }, snake] })
  const found = manifest && filterGalleryEntries(manifest, { query, category: ALL_CATEGORIES })
  expect(found?.entries).toHaveLength(1)
})

test('why there are no examples is told apart', async () => {
  const answer = (reply: () => Promise<Response>) =>
    fetchGalleryManifest('https://console.test/', reply, { surface: 'web' })
  const say =
    (body: string, status = 200) =>
    async () =>
      new Response(body, { status })
  expect(await answer(() => Promise.reject(new Error('offline')))).toEqual({ failure: 'network' })
  expect(await answer(say('', 503))).toEqual({ failure: 'http' })
  expect(await answer(say('<html>'))).toEqual({ failure: 'invalid' })
  expect(await answer(say('{"version":2}'))).toEqual({ failure: 'invalid' })
  // The right version with no entries is told apart from a body that cannot be read.
  expect(await answer(say('{"version":1,"entries":[]}'))).toEqual({ failure: 'empty' })
})

// The row has one cell for two columns, so an empty one is added.
test('an answer shows its marks as they are written', () => {
  const text = answerMarkdown([
    { type: 'heading', text: 'A\n b' },
    { type: 'paragraph', text: '1. *x*' },
    { type: 'list', ordered: true, items: ['- y', 'z'] },
    { type: 'table', columns: ['a', 'b'], rows: [['|']] },
  ])
  expect(text).toBe(
    String.raw`### A b

1\. \*x\*

1. \- y
2. z

| a | b |
| --- | --- |
| \| |  |`,
  )
})
