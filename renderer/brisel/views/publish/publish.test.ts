/*
 * Runs the sharing code against a faked API and checks which requests leave it when the list on
 * screen is out of date.
 */
import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'

const trial = tryApi()

test('what is shared with chosen people stays theirs when it is shared once more', async () => {
  const { loadPublishable, publishing, shareArtifact } = await import('./publish')
  const private_ = { path: '/a.html', title: 'A', publishedUrl: '' }
  const chosen = { path: '/b.html', publishedUrl: 'https://b', accessMode: 'restricted' }
  // At first both look unshared, so the client's own copy of `/b.html` is stale by the time it is
  // shared.
  let artifacts: readonly object[] = [private_, { ...chosen, publishedUrl: '' }]
  // The handler reads `artifacts` at each request, so the reassignment below changes what the next
  // GET returns.
  trial.answer(({ method }, response) =>
    response.end(
      JSON.stringify(method === 'GET' ? { publishReady: true, artifacts } : { url: 'https://x' }),
    ),
  )
  await loadPublishable()
  const [first, second] = publishing.get().list?.artifacts ?? []
  // Chosen in another window, after the list was read here.
  artifacts = [private_, chosen]
  await shareArtifact(second ?? {})
  await shareArtifact(first ?? {})
  const sent = trial.asked.filter(({ method }) => method === 'POST')
  // `/b.html` goes out without any `access`, which leaves its audience alone; `/a.html` is new and
  // is made public.
  expect(sent.map(({ path, body }) => `${path} ${body}`)).toEqual([
    '/api/v1/publish/update {"path":"/b.html"}',
    '/api/v1/publish {"path":"/a.html","access":{"mode":"public"}}',
  ])
  expect(publishing.get().told?.tone).toBe('success')
})
