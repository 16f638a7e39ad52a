/*
 * Runs the icon code against a pretend X11 display with two windows, and follows one icon through
 * being set, overwritten from outside and given back.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startDisplay } from './testing'
import { createWindowIcon } from './window-icon'

/**
 * Each number is both a process and its one window.
 */
const [OTHER, MINE] = [40, 41]

test.runIf(process.platform === 'linux')(
  'an icon stays on the app’s own windows whatever the browser does, until it is taken back',
  async () => {
    const display = await startDisplay(() => [OTHER, MINE])
    vi.stubEnv('DISPLAY', display.name)
    onTestFinished(() => {
      vi.unstubAllEnvs()
      display.end()
    })
    const show = createWindowIcon(MINE)
    await show([1, 1, 5], false)
    await expect.poll(() => display.icon(MINE)).toEqual([1, 1, 5])
    display.setIcon(MINE, [1, 1, 9])
    await expect.poll(() => display.icon(MINE)).toEqual([1, 1, 5])
    // Needs no polling: with `true` the promise waits for the display's answer.
    await show([1, 1, 9], true)
    expect([display.icon(MINE), display.icon(OTHER)]).toEqual([[1, 1, 9], undefined])
  },
)
