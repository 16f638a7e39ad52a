/*
 * Runs the preview hook against a stubbed fetch and checks what it settles on: a proxied page, a
 * failure, plain text or an image. A helper takes an artifact and one canned answer, draws the
 * hook, polls until it has left the loading state and returns the result for a partial match.
 */
import { renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { useArtifactPreview } from './artifact-preview'

/** What is shown of an artifact, when the server answers each request so. */
async function shown(artifact: ArtifactRecord, answer: () => Response) {
  // The answer is made anew for each request, because the body of a Response can be read only
  // once.
  vi.stubGlobal('fetch', () => Promise.resolve(answer()))
  onTestFinished(() => void vi.unstubAllGlobals())
  const { result } = renderHook(() => useArtifactPreview(artifact, { version: '1' }))
  await expect.poll(() => result.current.kind).not.toBe('loading')
  return result.current
}

const PROXY = {
  kind: 'proxy',
  artifactDir: '/p/shop',
  backendRunning: true,
  proxyUrl: 'http://127.0.0.9:9000/shop/',
}

test.each([
  [{}, { kind: 'page', isApp: true, url: `http://${location.hostname}:9000/shop/?v=1` }],
  [{ backendRunning: false }, { kind: 'failed', reason: 'Backend failed to start' }],
  [{ proxyUrl: '' }, { kind: 'failed', reason: 'Preview proxy unavailable' }],
  // Where the app itself is, a page would have what the app has.
  [{ proxyUrl: location.href }, { kind: 'failed', reason: 'Preview proxy unavailable' }],
])('a page with a backend is shown where that runs: %j', async (change, expected) => {
  const answer = () => Response.json({ ...PROXY, ...change })
  expect(await shown({ path: '/p/shop/index.html' }, answer)).toMatchObject(expected)
})

test('a text without a path is read from its address', async () => {
  const artifact = { ext: '.txt', draftUrl: '/api/v1/artifacts/drafts/p/a/note.txt' }
  const preview = await shown(artifact, () => new Response('Rye and water'))
  expect(preview).toMatchObject({ kind: 'plain', text: 'Rye and water', note: '' })
})

// The second address has another origin than the API, so serveUrl takes its place.
test.each([
  ['/api/v1/artifacts/drafts/p/a/mill.png', '/api/v1/artifacts/drafts/p/a/mill.png'],
  ['https://files.example/mill.png', '/api/v1/serve/mill.png'],
])('a picture without a path comes from the API: %s', async (draftUrl, expected) => {
  const artifact = { ext: '.png', draftUrl, serveUrl: '/api/v1/serve/mill.png' }
  const preview = await shown(artifact, () => new Response())
  expect(preview).toMatchObject({ kind: 'image', url: `${location.origin}${expected}?v=1` })
})
