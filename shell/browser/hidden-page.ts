import { startEngine } from './engine'
import type { Session } from './pipe'
import type { Size } from '../types'

/** A page that nobody sees, in a browser of its own that ends with this process. */
export interface HiddenPage {
  readonly session: Session
  /** Settles when the page has loaded, or could not be. */
  load(url: string): Promise<void>
}

export interface HiddenPageOptions {
  readonly userData: string
  readonly size: Size
  readonly browser?: string
  readonly onCrash: (why: { readonly reason: string; readonly exitCode: number }) => void
}

/** Opens the page, which may ask for nothing, open nothing and keep nothing. */
export async function openHiddenPage(options: HiddenPageOptions): Promise<HiddenPage> {
  const { userData, browser, size: windowSize, onCrash } = options
  const engine = await startEngine({ userData, browser, windowSize, headless: true, routes: [] })
  const { root } = engine.connection
  const { browserContextId } = await root.send('Target.createBrowserContext')
  root.tell('Browser.grantPermissions', { browserContextId, permissions: [] })
  const { targetId } = await root.send('Target.createTarget', {
    url: 'about:blank',
    browserContextId,
  })
  root.on('Target.targetCreated', ({ targetInfo: opened }) => {
    if (opened.openerId === targetId) root.tell('Target.closeTarget', { targetId: opened.targetId })
  })
  engine.onTargetCrashed(({ status, errorCode }) =>
    onCrash({ reason: status, exitCode: errorCode }),
  )
  const session = await engine.connection.attach(targetId)
  session.on('Page.javascriptDialogOpening', () =>
    session.tell('Page.handleJavaScriptDialog', { accept: false }),
  )
  await session.send('Page.enable')
  return {
    session,
    async load(url) {
      const loaded = new Promise<void>((resolve) => {
        session.on('Page.loadEventFired', () => resolve())
      })
      const { errorText } = await session.send('Page.navigate', { url })
      if (errorText === undefined) await loaded
    },
  }
}
