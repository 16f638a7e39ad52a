import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { useArtifactPreview } from './artifact-preview'

const MINUTE = 60_000

vi.mock('./hosted-page-source', async (original) => ({
  ...(await original<object>()),
  hostedPageSource: vi.fn(async () => ({
    url: `https://draft/${Date.now()}`,
    lastsMs: 30 * MINUTE,
  })),
}))
vi.mock('../../state/artifacts/page-memory', () => ({ openPageMemory: async () => null }))

afterEach(() => vi.restoreAllMocks())

test('a link that has run out is renewed once the page is shown again, and never while it is', async () => {
  vi.spyOn(host, 'isWeb', 'get').mockReturnValue(true)
  const clock = vi.spyOn(Date, 'now').mockReturnValue(0)
  const artifact = { id: 'a', path: 'index.html', draftUrl: '/draft/index.html' }
  const { result, rerender } = renderHook(
    ({ isShown }) => useArtifactPreview(artifact, { version: '1' }, isShown),
    { initialProps: { isShown: true } },
  )
  const showsLinkOf = (time: number) =>
    waitFor(() => expect(result.current).toMatchObject({ url: `https://draft/${time}` }))
  await showsLinkOf(0)
  for (const isShown of [false, true]) rerender({ isShown })
  clock.mockReturnValue(31 * MINUTE)
  rerender({ isShown: true })
  await showsLinkOf(0)
  rerender({ isShown: false })
  rerender({ isShown: true })
  expect(result.current).toEqual({ kind: 'loading' })
  await showsLinkOf(31 * MINUTE)
})
