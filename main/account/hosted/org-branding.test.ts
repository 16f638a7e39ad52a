import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadDesktopBrandImages, loadOrgIconDataUris } from './org-branding'

const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const address = (query: string) => `https://auth.example/icon${query}`

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'brisel-brand-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const sourceOf = (body: Uint8Array<ArrayBuffer>) => ({
  authHost: 'auth.example',
  cacheRoot: join(folder, 'cache'),
  download: vi.fn(async () => new Response(body)),
})

test('an image is fetched once, and a new upload takes its place', async () => {
  const source = sourceOf(new Uint8Array(PNG))
  const icon = `data:image/png;base64,${PNG.toString('base64')}`
  for (const query of ['?v=1', '?v=1', '?v=2']) {
    expect(await loadOrgIconDataUris({ a: address(query) }, source)).toEqual({ a: icon })
  }
  expect(source.download).toHaveBeenCalledTimes(2)
  expect(readdirSync(source.cacheRoot)).toHaveLength(2)
})

test.each([
  ['no image', new TextEncoder().encode('<svg/>')],
  ['nothing', new Uint8Array()],
  ['too much', new Uint8Array(Buffer.concat([PNG, Buffer.alloc(1_000_000)]))],
])('%s is refused', async (_, body) => {
  const source = sourceOf(body)
  expect(await loadOrgIconDataUris({ a: address('') }, source)).toEqual({})
  expect(existsSync(source.cacheRoot)).toBe(false)
})

test('strangers are not asked, and only the newest wish counts', async () => {
  const source = sourceOf(new Uint8Array(PNG))
  const images = { iconUrl: address(''), logoUrl: 'https://else.example/a', logoDarkUrl: null }
  const showIcon = vi.fn()
  const [first, second] = await Promise.all([
    loadDesktopBrandImages(images, showIcon, source),
    loadDesktopBrandImages(images, showIcon, source),
  ])
  expect(first).toBeNull()
  expect(second).toMatchObject({ iconUrl: expect.stringMatching(/^data:/), logoUrl: null })
  expect(await loadDesktopBrandImages(null, showIcon, source)).toBeNull()
  expect(showIcon.mock.calls).toEqual([[second?.iconUrl], [null]])
  expect(source.download).toHaveBeenCalledTimes(2)
})

test('the next start begins with the icon of the organisation, until somebody signs out', async () => {
  const source = sourceOf(new Uint8Array(PNG))
  const images = { iconUrl: address(''), logoUrl: null, logoDarkUrl: null }
  const nextStart = async () => {
    vi.resetModules()
    const app = await import('./org-branding')
    const showIcon = vi.fn()
    await app.restoreAppIcon(showIcon, source)
    return { ...app, shown: showIcon.mock.calls.flat() }
  }
  const first = await nextStart()
  await first.loadDesktopBrandImages(images, vi.fn(), source)
  const second = await nextStart()
  expect([first.shown, second.shown]).toEqual([[], [expect.stringMatching(/^data:/)]])
  await second.loadDesktopBrandImages(null, vi.fn(), source)
  expect((await nextStart()).shown).toEqual([])
})
