import { expect, test } from 'vitest'
import { readBlocks } from '../read-document'
import { blocksHtml } from './html'
import { blocksMarkdown } from './markdown'

const written = (src: string) =>
  blocksHtml({ blocks: readBlocks([{ id: 'b', type: 'image', src, alt: 'Loaf' }]) }, () => '')

test.each([
  'https://a.test/p.png',
  '//a.test/p',
  '\\\\a.test\\p',
  'http:a.test',
  'ftp://a',
  'javascript:a',
])('a document that was taken along loads nothing from %s', (src) => {
  expect(written(src)).toContain('Loaf')
  expect(written(src)).not.toMatch(/<img|href="(?!https?:)/)
})

test.each(['loaf.png', 'pictures/loaf.png', 'data:image/png;base64,AA=='])(
  'and shows %s',
  (src) => {
    expect(written(src)).toContain(`<img src="${src}"`)
  },
)

test('steps count on behind those that lie within one of them', () => {
  const item = (text: string, indent = 0, type = 'numbered') => ({ id: text, type, text, indent })
  const blocks = readBlocks([
    item('a'),
    item('b'),
    item('b1', 1),
    item('b2', 2, 'bullet'),
    item('c'),
    { id: 'p', type: 'paragraph', text: 'End' },
  ])
  expect(blocksHtml({ blocks }, () => '').replaceAll(/ id="[^"]*"/g, '')).toBe(
    '<ol><li>a</li><li>b<ol><li>b1<ul><li>b2</li></ul></li></ol></li><li>c</li></ol><p>End</p>',
  )
})

test('a chart that is copied alone takes the figures of its table along', () => {
  const [table, chart] = readBlocks([
    {
      id: 't',
      type: 'table',
      columns: [
        { id: 'a', name: 'Brot', kind: 'text' },
        { id: 'b', name: 'Umsatz', kind: 'number' },
      ],
      rows: [{ id: 'r', cells: { a: '**Roggen**', b: '1.200 €' } }],
    },
    { id: 'c', type: 'chart', title: 'Juli', source: { table: 't', x: 'Brot', y: ['Umsatz'] } },
  ])
  if (!table || !chart) throw new Error('Both can be read.')
  const copied = { blocks: [chart] }
  const html = blocksHtml(copied, () => '', [table, chart])
  expect(html).toMatch(/<td><strong>Roggen<\/strong><\/td><td>1\.200 €<\/td>/)
  expect(blocksMarkdown(copied, [table, chart])).toContain('| **Roggen** | 1.200 € |')
  expect(blocksHtml(copied, () => '')).not.toContain('<table>')
})
