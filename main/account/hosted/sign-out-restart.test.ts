/*
 * Drives the restart with stub steps and checks that requests are held during it and released
 * after it fails.
 */
import { expect, test, vi } from 'vitest'
import { untilServerStartSettles } from '../../server/request-hold'
import { startSignOutSidecarFlush } from './sign-out-restart'

vi.spyOn(console, 'warn').mockImplementation(() => {})

test('what the page sends during the restart waits for the new server', async () => {
  let isHeld = false
  await startSignOutSidecarFlush({
    isServerUp: () => true,
    async stopServer() {
      // Read inside the stop step, because the hold is already gone when the flush resolves.
      isHeld = untilServerStartSettles() !== null
      throw new Error('It hangs.')
    },
    startServer: async () => {},
    isConfigured: async () => null,
  })
  expect(isHeld).toBe(true)
  expect(untilServerStartSettles()).toBeNull()
})
