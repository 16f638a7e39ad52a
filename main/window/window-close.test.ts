import { expect, test } from 'vitest'
import { installHideOnClose } from './window-close'

test.each([
  { platform: 'darwin', quitting: false, closes: false },
  { platform: 'darwin', quitting: true, closes: true },
  { platform: 'linux', quitting: false, closes: true },
  { platform: 'win32', quitting: false, closes: true },
])('$platform, quitting: $quitting', async ({ platform, quitting, closes }) => {
  let hidden = false
  let close: () => boolean | Promise<boolean> = () => true
  const window = {
    onCloseRequest: (listener: typeof close) => {
      close = listener
      return () => undefined
    },
    // The flag is set before the promise returns, so it can be read although the listener doesn't
    // wait for minimising.
    minimise: async () => void (hidden = true),
  }
  installHideOnClose(window, platform, () => quitting)
  expect(await close()).toBe(closes)
  expect(hidden).toBe(!closes)
})
