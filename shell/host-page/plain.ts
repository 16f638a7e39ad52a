import type { Engine } from '../browser/engine'
import { createListeners } from '../listeners'
import { BLANK_APP_PAGE } from '../own-origin'
import type { Session } from '../browser/pipe'
import { MAIN_FRAME } from '../relay'
import type { ElementOptions, HostCalls, HostEvent, HostPage } from './calls'

/**
 * A window of a browser that can't embed views: it shows the main view alone. What the host page does
 * elsewhere is done here by the protocol, or, as menus, left to the browser.
 */
export async function openPlainPage(engine: Engine): Promise<HostPage> {
  await engine.openPlainWindow(BLANK_APP_PAGE)
  const { targetId } = await engine.waitForTarget(
    ({ type, url, attached }) => type === 'page' && url === BLANK_APP_PAGE && !attached,
  )
  const session = await engine.connection.attach(targetId)
  const events = createListeners<[HostEvent]>()
  let view = ''
  session.on('Page.javascriptDialogOpening', ({ type, message, defaultPrompt = '' }) => {
    if (type === 'beforeunload') return
    events.emit({ kind: 'dialog', requestId: 0, view, type, message, defaultText: defaultPrompt })
  })
  session.on('Page.frameNavigated', ({ frame: { unreachableUrl: url, parentId } }) => {
    if (url === undefined) return
    // The browser shows its page about a failure, and tells nobody its number.
    const failure = { code: -2, reason: 'ERR_FAILED', isMainFrame: parentId === undefined }
    events.emit({ kind: 'failed', view, url, ...failure })
  })
  refuseWindows(engine, targetId, (url) => events.emit({ kind: 'popup', requestId: -1, view, url }))
  await session.send('Page.enable')

  const moves = {
    back: () => session.send('Runtime.evaluate', { expression: 'history.back()' }),
    forward: () => session.send('Runtime.evaluate', { expression: 'history.forward()' }),
    reload: () => session.send('Page.reload'),
    stop: () => session.send('Page.stopLoading'),
  }
  const calls: Partial<HostCalls> = {
    async createView({ id, tag }) {
      view = id
      tagRequests(session, targetId, tag)
    },
    async moveView(_id, how) {
      await moves[how]()
    },
    focusView: () => session.tell('Page.bringToFront'),
    focusedView: () => view,
    zoomOf: async () => 1,
    answer(requestId, accept, promptText) {
      if (requestId === 0) session.tell('Page.handleJavaScriptDialog', { accept, promptText })
    },
  }
  const call: HostPage['call'] = async (name, ...args) => {
    const run = calls[name] as ((...args: unknown[]) => unknown) | undefined
    return (await run?.(...args)) as never
  }
  return {
    embedsViews: false,
    targetId,
    session,
    call,
    tell: (name, ...args) => void call(name, ...args).catch(() => undefined),
    onEvent: events.add,
  }
}

/** Marks the page's requests as an embedded view's are, at the price of holding each for a moment. */
function tagRequests(
  session: Session,
  mainFrameId: string,
  { header, secret, urls }: ElementOptions['tag'],
): void {
  session.on('Fetch.requestPaused', ({ requestId, request, frameId, resourceType }) => {
    const isOfMainFrame = frameId === mainFrameId || resourceType === 'Document'
    const value = `${secret}.${isOfMainFrame ? MAIN_FRAME : frameId}`
    const headers = Object.entries({ ...request.headers, [header]: value })
    session.tell('Fetch.continueRequest', {
      requestId,
      headers: headers.map(([name, text]) => ({ name, value: text })),
    })
  })
  session.tell('Fetch.enable', { patterns: urls.map((urlPattern) => ({ urlPattern })) })
}

/** The page's wish for a window is handed on; the window that the browser opened for it closes. */
function refuseWindows(engine: Engine, own: string, tell: (url: string) => void): void {
  const { root } = engine.connection
  const refused = new Set<string>()
  root.on('Target.targetInfoChanged', ({ targetInfo: { targetId, type, url } }) => {
    if (type !== 'page' || targetId === own || refused.has(targetId)) return
    if (!/^(https?|mailto):/.test(url) || url.startsWith(BLANK_APP_PAGE)) return
    refused.add(targetId)
    root.tell('Target.closeTarget', { targetId })
    tell(url)
  })
}
