import type { Engine } from '../browser/engine'
import { createListeners } from '../listeners'
import { HOST_PAGE_HOST } from '../own-origin'
import type { HostEvent, HostPage } from './calls'
import { openPlainPage } from './plain'

/** The app's identity in the browser. We choose it; its ending says that its files come from us. */
const APP_ID = `isolated-app://${'a'.repeat(52)}aaac`

/** What the browser gives a view only while the page around it has it too. */
const shared = ['microphone', 'camera', 'geolocation', 'clipboard-read']

/** Opens one more window with the page that holds views, or a plain one where there can be none. */
export async function openHostPage(engine: Engine): Promise<HostPage> {
  const { connection } = engine
  const { root } = connection
  // The page appears some time before the browser says that it has opened it.
  const appears = engine.waitForTarget(({ url, attached }) => url.startsWith(APP_ID) && !attached)
  const target = await Promise.race([appears, launch(engine).then(() => appears)]).catch(() => null)
  if (!target) return openPlainPage(engine)
  const { targetId } = target
  const session = await connection.attach(targetId)
  // A page is white until it has painted.
  session.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0 } })
  for (const name of shared)
    root.tell('Browser.setPermission', { origin: APP_ID, permission: { name }, setting: 'granted' })
  const events = createListeners<[HostEvent]>()
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === 'hostEvent') events.emit(JSON.parse(payload) as HostEvent)
  })
  session.tell('Runtime.enable')
  session.tell('Runtime.addBinding', { name: 'hostEvent' })
  const evaluate = async (expression: string): Promise<unknown> => {
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      // The browser asks before it closes a page only where a person has touched it.
      userGesture: true,
    })
    if (exceptionDetails)
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }
  await new Promise<void>((resolve, reject) => {
    events.add(({ kind }) => kind === 'ready' && resolve())
    connection.onClosed(() => reject(new Error('The browser closed before its window opened')))
    // The page may have loaded before we listened; otherwise it tells by itself.
    session.tell('Runtime.evaluate', { expression: 'globalThis.host?.tellReady()' })
  })
  const call: HostPage['call'] = (name, ...args) =>
    evaluate(`host.${name}(...${JSON.stringify(args)})`) as Promise<never>
  return {
    embedsViews: true,
    targetId,
    session,
    call,
    tell(name, ...args) {
      call(name, ...args).catch(() => undefined)
    },
    onEvent: (listener) => events.add(listener),
  }
}

/** The first time the page must be installed; a browser that can't embed views refuses that. */
async function launch({ connection: { root }, hasRoom }: Engine): Promise<void> {
  const open = () => root.send('PWA.launch', { manifestId: `${APP_ID}/` })
  await open().catch(async (error: unknown) => {
    if (!hasRoom()) throw error
    await root.send('PWA.install', {
      manifestId: APP_ID,
      installUrlOrBundleUrl: `http://${HOST_PAGE_HOST}`,
    })
    await open()
  })
}
