import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { isServerOnline } from '../../state/store/server'
import { useLoaded } from './use-loaded'

test('what was read stays when a later look fails, and goes with its subject', async () => {
  isServerOnline.set(true)
  const load = vi
    .fn<() => Promise<string>>()
    .mockRejectedValue(new Error('No'))
    .mockResolvedValueOnce('runs')
  const { result, rerender } = renderHook(({ subject, key }) => useLoaded(subject, key, load), {
    initialProps: { subject: 'one', key: '1' },
  })
  await waitFor(() => expect(result.current).toMatchObject({ value: 'runs', error: undefined }))
  rerender({ subject: 'one', key: '2' })
  await waitFor(() => expect(result.current.error).toBeDefined())
  expect(result.current.value).toBe('runs')
  rerender({ subject: 'two', key: '2' })
  await waitFor(() => expect(result.current.error).toBeDefined())
  expect(result.current.value).toBeUndefined()
})

test('whoever comes back to a subject sees at once what was read last', async () => {
  isServerOnline.set(true)
  const seen = new Map<string, string>()
  const load = vi.fn<() => Promise<string>>().mockResolvedValueOnce('old').mockResolvedValue('new')
  const show = () => renderHook(() => useLoaded('one', '1', load, seen))
  const first = show()
  await waitFor(() => expect(first.result.current.value).toBe('old'))
  first.unmount()
  const second = show()
  expect(second.result.current).toMatchObject({ value: 'old', isLoading: false })
  await waitFor(() => expect(second.result.current.value).toBe('new'))
})
