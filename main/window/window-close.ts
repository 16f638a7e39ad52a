import type { AppWindow } from '../../shell/types'

export const shouldHideOnClose = (platform: string, quitting: boolean): boolean =>
  platform === 'darwin' && !quitting

export const shouldQuitWhenAllWindowsClosed = (platform: string): boolean => platform !== 'darwin'

/**
 * On a Mac, closing the window puts it into the Dock: tasks, terminals and the server go on.
 * `isQuitting` is asked at each close, since a quit begins long after the window was made.
 */
export function installHideOnClose(
  window: Pick<AppWindow, 'onCloseRequest' | 'minimise'>,
  platform: string,
  isQuitting: () => boolean,
): void {
  window.onCloseRequest(() => {
    if (!shouldHideOnClose(platform, isQuitting())) return true
    void window.minimise()
    return false
  })
}
