import { expect, test } from 'vitest'
import { installHideOnClose } from './window-close'

test.each([
  { platform: 'darwin', quitting: false, closes: false, calls: ['hide', 'show'] },
  { platform: 'darwin', quitting: true, closes: true, calls: [] },
  { platform: 'linux', quitting: false, closes: true, calls: [] },
  { platform: 'win32', quitting: false, closes: true, calls: [] },
])('$platform, quitting: $quitting', async ({ platform, quitting, closes, calls }) => {
  const seen: string[] = []
  let close: () => boolean | Promise<boolean> = () => true
  const window = {
    onCloseRequest: (listener: typeof close) => {
      close = listener
      return () => undefined
    },
    hide: async () => void seen.push('hide'),
    show: async () => void seen.push('show'),
  }
  const { reopen } = installHideOnClose(window, platform, () => quitting)
  expect(reopen()).toBe(false)
  expect(await close()).toBe(closes)
  expect(reopen()).toBe(!closes)
  expect(seen).toEqual(calls)
})
