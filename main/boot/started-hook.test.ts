/*
 * Runs a hook whose first step rejects, and expects the second step to be called once all the
 * same.
 */
import { expect, test, vi } from 'vitest'
import { composeStartedHook } from './started-hook'

test('a step that fails keeps none after it back', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const last = vi.fn(async () => {})
  await composeStartedHook(async () => {
    throw new Error('no answer')
  }, last)()
  expect(last).toHaveBeenCalledOnce()
})
