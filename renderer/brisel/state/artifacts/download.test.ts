import { beforeEach, expect, test, vi } from 'vitest'
import { tryApi } from '../../api/testing'

const trial = tryApi()
const saved: string[] = []
/** The DOM imitation has none. */
const blobUrls = { createObjectURL: () => 'blob:file', revokeObjectURL: () => undefined }

beforeEach(() => {
  saved.length = 0
  vi.stubGlobal('URL', Object.assign(class extends URL {}, blobUrls))
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    saved.push(this.download)
  })
  vi.spyOn(window, 'open').mockImplementation((address) => {
    saved.push(String(address))
    return null
  })
})

test.each([
  [
    { path: '/p/menu.html', serveUrl: '/api/v1/previews/t/menu.html?v=2' },
    'menu.html',
    '?v=2&download=1',
  ],
  [{ title: 'Menu', draftUrl: '/api/v1/drafts/menu' }, 'Menu', '/drafts/menu?download=1'],
  // Somebody else's server gets no key of this one.
  [
    { path: '/p/menu.html', serveUrl: 'https://pages.example.com/menu' },
    'https://pages.example.com/menu',
    null,
  ],
])('%# a file is saved under its name, as it was made', async (artifact, name, asked) => {
  trial.answer((_, response) => response.writeHead(200).end('text'))
  const { downloadArtifact } = await import('./download')
  expect(await downloadArtifact({ artifact, entry: 'list' })).toBe(true)
  expect(saved).toEqual([name])
  if (asked === null) expect(trial.asked).toEqual([])
  else expect(trial.asked[0]?.path).toContain(asked)
})
