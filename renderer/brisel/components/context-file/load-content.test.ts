/*
 * Feeds raw bytes through a stubbed fetch into loadContent and checks that a table in a
 * single-byte encoding comes out as text, while the start of a zip archive comes out as binary.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { projectFileDownloadUrl } from '../../api/projects'
import { loadContent } from './load-content'

const texts = { title: '', goneText: '', emptyText: '', placeholder: '' }

afterEach(() => {
  vi.unstubAllGlobals()
})

test.each([
  ['Brötchen;0,90 \x80', { kind: 'text', text: 'Brötchen;0,90 €' }],
  ['PK\x03\x04\0\0', { kind: 'binary' }],
])('%j is shown as what it is', async (written, content) => {
  // One byte per character: ö becomes 0xF6 and \x80 stays 0x80, which together are not valid
  // UTF-8.
  const bytes = Uint8Array.from(written, (letter) => letter.charCodeAt(0))
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(bytes)))
  const url = projectFileDownloadUrl('Office', 'prices.csv')
  const file = {
    name: 'prices.csv',
    url,
    ...texts,

    canEdit: false,
    canDelete: false,
  }
  expect(await loadContent(file, new AbortController().signal)).toMatchObject(content)
})
