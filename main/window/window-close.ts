import type { AppWindow } from '../../shell/types'

export const shouldHideOnClose = (platform: string, quitting: boolean): boolean =>
  platform === 'darwin' && !quitting

export const shouldQuitWhenAllWindowsClosed = (platform: string): boolean => platform !== 'darwin'

export type ClosingWindow = Pick<AppWindow, 'onCloseRequest' | 'hide' | 'show'>

/**
 * On a Mac, closing the window hides it: tasks, terminals and the server go on. `isQuitting` is
 * asked at each close, since a quit begins long after the window was made.
 */
export function installHideOnClose(
  window: ClosingWindow,
  platform: string,
  isQuitting: () => boolean,
): { readonly reopen: () => boolean } {
  let hiddenByClose = false
  window.onCloseRequest(() => {
    if (!shouldHideOnClose(platform, isQuitting())) return true
    hiddenByClose = true
    void window.hide()
    return false
  })
  return {
    // False before the first close: the system also activates an app that has not painted yet.
    reopen() {
      if (!hiddenByClose) return false
      hiddenByClose = false
      void window.show()
      return true
    },
  }
}
