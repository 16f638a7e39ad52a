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
