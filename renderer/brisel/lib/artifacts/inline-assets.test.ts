import { expect, test, vi } from 'vitest'
import { inlinePreviewAssets, resolvePreviewPath } from './inline-assets'

const files: Readonly<Record<string, string>> = {
  'p/site/look.css':
    '@import url(more.css); body { background: url("img/a (b).png") } i { content: "</style>" }',
  'p/site/img/a (b).png': 'picture',
  'p/site/app.js': 'go("</script><!--")',
  'p/secret.txt': 'secret',
}

const fetchAsset = vi.fn((path: string) =>
  path in files
    ? Promise.resolve(new Response(files[path], { headers: { 'Content-Type': 'text/plain' } }))
    : Promise.reject(new Error('gone')),
)

const inline = (html: string, options = {}) =>
  inlinePreviewAssets(html, 'p/site/index.html', fetchAsset, options)

test('a page takes along what lies beside it', async () => {
  fetchAsset.mockClear()
  const html = await inline(
    `<!doctype html><html><head><script defer src="app.js"></script><link rel="stylesheet" media="print" href="./look.css?v=2">
    <noscript><link rel="stylesheet" href="none.css"></noscript></head><body><picture><source srcset="b.png"><img src="img/a%20(b).png" srcset="b.png 2x"></picture>
    <img src="gone.png"><img src="../secret.txt"><img src="https://a.example/x.png"></body></html>`,
  )
  const picture = `data:text/plain;base64,${btoa('picture')}`
  expect(html).toMatch(/^<!DOCTYPE html><html>/)
  expect(html).toContain(
    `<style media="print">@import url(more.css); body { background: url("${picture}")`,
  )
  expect(html).toContain(String.raw`"<\/style>"`)
  expect(html).toContain(String.raw`<script>go("<\/script><\x21--")</script></body>`)
  expect(html).toContain(`<picture><img src="${picture}"></picture>`)
  expect(html).toContain(
    '<img src="gone.png"><img src="../secret.txt"><img src="https://a.example/x.png">',
  )
  expect(html).not.toContain('none.css')
  expect(fetchAsset.mock.calls.map(([path]) => path).toSorted()).toEqual([
    'p/site/app.js',
    'p/site/gone.png',
    'p/site/img/a (b).png',
    'p/site/look.css',
  ])
})

test('what has no room stays outside, and a page that needs nothing stays as it is', async () => {
  const styled = '<link rel="stylesheet" href="look.css">'
  expect(await inline(styled, { maxInlineChars: 110 })).toContain('url("img/a (b).png")')
  expect(await inline(styled, { maxInlineChars: 10 })).toBe(styled)
  expect(await inline('<P>Text')).toBe('<P>Text')
  expect(await inline('<p>Text', { baseUrl: 'http://a.example/b/c.html?v=1' })).toContain(
    '<head><base href="http://a.example/b/"><script>',
  )
})

test('no reference leads out of the folder', () => {
  expect(resolvePreviewPath('../a%20b.css?v=1#x', 'p/site/c.html')).toBe('p/a b.css')
  expect(resolvePreviewPath('100%.png', 'c.html')).toBe('100%.png')
  expect(() => resolvePreviewPath('../../a.css', 'c.html')).toThrow(
    "climbs above the preview's root",
  )
})
