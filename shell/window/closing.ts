import type { Session } from '../browser/pipe'
import type { AppWindow } from '../types'

/**
 * The window's page asks before it is left, whatever the reason. Leaving it by a reload would end all
 * views, so that is never allowed; closing is for the listeners to decide.
 */
export function watchClosing(session: Session): {
  readonly onRequest: AppWindow['onCloseRequest']
} {
  const listeners = new Set<() => boolean | Promise<boolean>>()
  let isReload = false
  session.on('Page.frameStartedNavigating', () => {
    isReload = true
  })
  session.on('Page.javascriptDialogOpening', async ({ type }) => {
    if (type !== 'beforeunload') return
    const mayClose = !isReload && (await allAgree(listeners))
    isReload = false
    session.tell('Page.handleJavaScriptDialog', { accept: mayClose })
  })
  session.tell('Page.enable')
  return {
    onRequest(listener) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
  }
}

async function allAgree(
  listeners: ReadonlySet<() => boolean | Promise<boolean>>,
): Promise<boolean> {
  for (const listener of listeners) if (!(await listener())) return false
  return true
}
