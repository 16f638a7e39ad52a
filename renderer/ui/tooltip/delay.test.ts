/*
 * Checks how readTooltipDelay reads a delay from a style property, and when it keeps the result.
 */
import { beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => vi.resetModules())

/** The delay is read once for a window, so that each case starts one of its own. */
async function delayOf(written: string): Promise<number> {
  document.documentElement.style.setProperty('--tooltip-delay', written)
  // Imported only here, after the reset, as an import at the top would share one kept delay among
  // all cases.
  const { readTooltipDelay } = await import('./delay')
  return readTooltipDelay()
}

test.each([
  ['150ms', 150],
  ['0.15s', 150],
  ['.15s', 150],
  ['150', 150],
  ['0s', 0],
  ['soon', 0],
  ['', 0],
])('a tooltip delay written as "%s" is %i ms', async (written, expected) => {
  expect(await delayOf(written)).toBe(expected)
})

test('a delay that could not be read is read again, one that could is kept', async () => {
  expect(await delayOf('soon')).toBe(0)
  // No reset came in between, so this is the same module that just failed to read "soon".
  const { readTooltipDelay } = await import('./delay')
  document.documentElement.style.setProperty('--tooltip-delay', '200ms')
  expect(readTooltipDelay()).toBe(200)
  document.documentElement.style.setProperty('--tooltip-delay', '300ms')
  expect(readTooltipDelay()).toBe(200)
})
