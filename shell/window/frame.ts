import { setTimeout as pause } from 'node:timers/promises'
import type { Engine } from '../browser/engine'
import type { HostPage } from '../host-page/calls'
import { changeShownApps, type AppsRole } from '../os/mac-apps'
import type { Bounds, Size } from '../types'

const LEAVING_TRIES = 20
const LEAVING_PAUSE_MS = 100

export type WindowFrame = Awaited<ReturnType<typeof controlFrame>>

/** The window itself: its place, its size and its state on the desktop. */
export async function controlFrame({ connection, pid }: Engine, { targetId }: HostPage) {
  const { root } = connection
  const { windowId } = await root.send('Browser.getWindowForTarget', { targetId })
  const setState = async (windowState: 'normal' | 'minimized' | 'fullscreen') => {
    await root.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }
  const state = async () =>
    (await root.send('Browser.getWindowBounds', { windowId })).bounds.windowState
  /** Rises when the person or the app wants the window somewhere else than before. */
  let wishes = 0
  return {
    /**
     * No full-screen window can be put away. It leaves full screen first, which the system may animate,
     * and whoever asks for the window meanwhile keeps it.
     */
    async minimise() {
      wishes += 1
      const wish = wishes
      if ((await state()) !== 'fullscreen') return setState('minimized')
      await setState('normal')
      for (let tries = 0; tries < LEAVING_TRIES && wish === wishes; tries += 1) {
        const isAway = await setState('minimized').then(state, () => null)
        if (isAway === 'minimized') return
        await pause(LEAVING_PAUSE_MS)
      }
    },
    async restore() {
      wishes += 1
      if ((await state()) === 'minimized') await setState('normal')
    },
    async toggleFullScreen() {
      wishes += 1
      await setState((await state()) === 'fullscreen' ? 'normal' : 'fullscreen')
    },
    async setBounds({ x, y, width, height }: Bounds) {
      const bounds = { left: x, top: y, width, height }
      await root.send('Browser.setWindowBounds', { windowId, bounds })
    },
    showApps: (role: AppsRole) => changeShownApps(role, pid),
    /** The browser knows no smallest size, so a window that was drawn too small grows back. */
    keepAbove(min: Size | undefined, { width, height }: Size) {
      if (!min || (width >= min.width && height >= min.height)) return
      const bounds = { width: Math.max(width, min.width), height: Math.max(height, min.height) }
      root.tell('Browser.setWindowBounds', { windowId, bounds })
    },
  }
}
