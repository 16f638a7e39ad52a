import type { Engine } from '../browser/engine'
import type { HostPage } from '../host-page/calls'
import { changeShownApps, type AppsRole } from '../os/mac-apps'
import type { Bounds, Size } from '../types'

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
  return {
    setState,
    async restore() {
      if ((await state()) === 'minimized') await setState('normal')
    },
    async toggleFullScreen() {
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
