/*
 * Runs the build steps for policy and brand on the real `renderer/index.html`, so an edit to that
 * template can fail these tests. The steps take and return strings, which lets all tests share one
 * copy of it. Scripts meant for the browser run in a `node:vm` context that holds only the few
 * globals they touch.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { TITLE_SNIPPET, withDeploymentBrand } from './deployment-brand'
import {
  galleryImageOrigins,
  orgBrandImageOrigins,
  withDraftLinkFrameSources,
  withGalleryImageSources,
  withOrgBrandImageSources,
  withOwnHostFrames,
  withSignInSources,
} from './policy'

const template = readFileSync(join(import.meta.dirname, '../../renderer/index.html'), 'utf8')
/**
 * Reads up to the next `;` or quote, so it works on a whole page and on a bare policy alike. A
 * missing directive gives an empty list.
 */
const sourcesOf = (page: string, directive: string) =>
  new RegExp(`${directive} ([^;"]+)`).exec(page)?.[1]?.split(' ') ?? []

test('the page of every environment may show its pictures, once each', () => {
  // The default hosts are already in the template, so `widen` has nothing to add and returns the
  // page unchanged.
  expect(withGalleryImageSources(template)).toBe(template)
  expect([galleryImageOrigins(' Staging '), galleryImageOrigins('qa')]).toEqual([
    ['https://console.staging.verdile.example'],
    ['https://console.verdile.example', 'https://console.staging.verdile.example'],
  ])
  const gallery = (page: string) =>
    withGalleryImageSources(page, galleryImageOrigins('development'))
  const brand = (page: string) =>
    withOrgBrandImageSources(page, orgBrandImageOrigins('development'))
  const page = brand(gallery(template))
  // For development both services resolve to the same wildcard host. Whichever step runs second
  // finds it listed, so the order does not matter.
  expect(page).toBe(gallery(brand(template)))
  const wildcard = 'https://*.dev.verdile.example'
  expect(sourcesOf(page, 'img-src').filter((source) => source === wildcard)).toHaveLength(1)
})

test('a hosted page reaches its identity server, and frames of its own server', () => {
  const page = withSignInSources(template, 'https://auth.a.example')
  expect(sourcesOf(page, 'connect-src')).toContain('https://auth.a.example')
  expect(sourcesOf(page, 'frame-src')).toContain("'self'")
  expect(sourcesOf(page, 'child-src')).toContain("'self'")
  expect(page.replace(/content="default-src[^"]+"/, '')).toBe(
    template.replace(/content="default-src[^"]+"/, ''),
  )
})

test('a hosted page takes frames from other ports of its host, whatever its name', () => {
  // Draft hosts go in first: `withOwnHostFrames` copies the frame lists into its script at that
  // moment.
  const page = withOwnHostFrames(withDraftLinkFrameSources(template))
  const script = /<script>([^]*?)<\/script>/.exec(page)?.[1] ?? ''
  // The fake `createElement` hands out this very object, so what the script writes can be read
  // back here.
  const policy = { httpEquiv: '', content: '' }
  const document = { createElement: () => policy, head: { append: () => {} } }
  const location = { protocol: 'https:', hostname: 'bakery.example' }
  runInNewContext(script, { document, location })
  expect(policy.httpEquiv).toBe('Content-Security-Policy')
  for (const directive of ['frame-src', 'child-src']) {
    const allowed = sourcesOf(policy.content, directive)
    expect(allowed).toContain('https://bakery.example:*')
    expect(allowed).toContain('https://drafts.verdile.example')
    // The bare scheme belongs in the template's tag only. A frame must pass both policies, so the
    // narrow list has to be in this one.
    expect(allowed).not.toContain('https:')
  }
})

const tag = (policy: string) => `<meta http-equiv="Content-Security-Policy" content="${policy}" />`

// Messages match as substrings. With frames but no children, the `frame-src` step succeeds and the
// `child-src` step throws.
test.each([
  ['no policy', '<head></head>', 'exactly one Content-Security-Policy meta tag'],
  ['two policies', tag('img-src a') + tag('img-src a'), 'exactly one Content-Security-Policy'],
  ['no frames', tag('child-src a'), 'exactly one frame-src directive to take the draft hosts.'],
  ['frames but no children', tag('frame-src a'), 'exactly one child-src directive'],
  ['the draft hosts already', withDraftLinkFrameSources(template), 'already lists https://drafts'],
])('a template with %s fails the build', (_name, page, message) => {
  expect(() => withDraftLinkFrameSources(page)).toThrow(message)
})

test('the brand’s script comes before the page’s code, and its styles after all others', () => {
  const page = withDeploymentBrand(template)
  const places = ['brand:start', '<title>', 'brand:end', 'brand.js', 'brand.css', 'main.ts'].map(
    (part) => page.indexOf(part),
  )
  // `toSorted` returns a copy, so the positions are compared with their own ascending order.
  expect(places).toEqual(places.toSorted((a, b) => a - b))
  expect(() => withDeploymentBrand(page)).toThrow('must not already contain')
  expect(() => withDeploymentBrand(template.replace('</head>', '<title></title></head>'))).toThrow(
    'exactly one <title>',
  )
})

// The croissant takes two UTF-16 units: 64 of them have a `length` of 128, yet `Array.from` counts
// 64 and the name passes.
test.each([
  ['  Bakery  ', 'Bakery'],
  ['🥐'.repeat(64), '🥐'.repeat(64)],
  ['🥐'.repeat(65), 'stock'],
  ['   ', 'stock'],
  [7, 'stock'],
])('a product name of %j titles the tab %j', (productName, title) => {
  const document = { title: 'stock' }
  runInNewContext(TITLE_SNIPPET, {
    document,
    window: { BRISEL_DEPLOYMENT_BRAND: { productName } },
  })
  expect(document.title).toBe(title)
})
