/*
 * Drives the update banner by writing to the shared stores and reading what the hook derives, with
 * the host's applyUpdate mocked. The stores and the flag against double applying belong to the
 * module, so they outlast a single step.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import {
  actOnUpdate,
  dismissShellUpdate,
  shellUpdate,
  updateStatus,
  useUpdateBanner,
} from './app-updates'

const OFFER = { phase: 'available', version: '2.1', serverUpdate: false } as const

test('a new page is fetched once, and can be tried again when that fails', async () => {
  const apply = vi.spyOn(host, 'applyUpdate')
  const { result } = renderHook(useUpdateBanner)
  act(() => updateStatus.set(OFFER))
  expect(result.current).toMatchObject({ kind: 'ota-ready', action: 'apply-ota' })

  apply.mockRejectedValueOnce(new Error('The disk is full'))
  await act(async () => {
    actOnUpdate('apply-ota')
    // The first call sets isApplying before it awaits the host, so this one returns without asking
    // the host again.
    actOnUpdate('apply-ota')
  })
  expect(apply).toHaveBeenCalledOnce()
  expect(result.current).toMatchObject({ kind: 'ota-error', title: 'Update failed (2.1)' })

  // The retry gets through only because the failed attempt cleared isApplying.
  apply.mockResolvedValueOnce(true)
  await act(async () => actOnUpdate('apply-ota'))
  // After a true outcome the status stays at downloading, as a new page is to take this one's
  // place.
  expect(updateStatus.get()).toEqual({ phase: 'downloading', version: '2.1' })
})

test('an installer that was put away gives way until there is a newer one', () => {
  const { result } = renderHook(useUpdateBanner)
  const offer = (version: string) => shellUpdate.set({ version, currentVersion: '2.0' })
  act(() => offer('2.2'))
  expect(result.current).toMatchObject({ kind: 'shell-manual', version: '2.2' })
  // This records 2.2 as put away, and the banner hides an installer only while its version equals
  // that one.
  act(dismissShellUpdate)
  expect(result.current).toBeNull()
  act(() => offer('2.3'))
  expect(result.current).toMatchObject({ kind: 'shell-manual', version: '2.3' })
})
